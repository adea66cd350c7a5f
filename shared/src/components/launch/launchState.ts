import { onScopeDispose, reactive } from 'vue'
import { useToast } from '@shared/composables/useToast'
import { onServerStateEvent } from '@shared/lib/serverStateBus'

/** Long enough for two sentences. */
const TOAST_MS = 10_000

/** What every part of the launch page reads and writes. */
export interface LaunchState {
  /** The page's message about a failure, in Russian; empty without one. */
  error: string
  /** Raised by every full load of the page. What was begun before it no longer counts. */
  generation: number
  /** A run on the server is followed: its card takes the place of the form. */
  taskActive: boolean
  /** A start is under way, from the form or from a saved query. */
  starting: boolean
  /** The user has gone to another page, or has signed out. A start goes on. */
  left: boolean
}

export function createLaunchState(): LaunchState {
  const page = reactive({ error: '', generation: 0, taskActive: false, starting: false, left: false })
  const leave = () => (page.left = true)
  const stopListening = onServerStateEvent((event) => void (event === 'session-reset' && leave()))
  onScopeDispose(() => {
    leave()
    stopListening()
  })
  return page
}

/** Says why something failed: on the page, or wherever its user is by now. */
export function tellFailure(page: LaunchState, message: string): void {
  if (page.left) useToast().error(message, { duration: TOAST_MS })
  else page.error = message
}
