import { onScopeDispose, reactive, watch } from 'vue'
import { ApiError } from '@shared/api'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { onServerStateEvent } from '@shared/lib/serverStateBus'

/** Long enough to read two sentences. */
const TOAST_MS = 10_000
/** If the session has expired, a start fails shortly before the window signs the user out. */
const SIGN_OUT_MS = 10_000

/** The state that all parts of the launch page share. */
export interface LaunchState {
  /** The error message at the top of the page, in Russian; empty if there is none. */
  error: string
  /** Increases whenever the whole page is reloaded. Answers to requests from before that are ignored. */
  generation: number
  /** A run is going on the server. Its card is shown in place of the launch form. */
  taskActive: boolean
  /** A run is being started, from the form or from a saved query. */
  starting: boolean
  /** The user has left the page or signed out. A run that is being started isn't stopped by that. */
  left: boolean
  /** The last attempt to start a run that failed, and when. Without an answer, a run may be going all the same. */
  failed: { reason: string; at: number; mayBeGoing: boolean } | null
}

export function createLaunchState(): LaunchState {
  const page = reactive<LaunchState>({
    error: '',
    generation: 0,
    taskActive: false,
    starting: false,
    left: false,
    failed: null,
  })
  watch(
    () => page.taskActive,
    (active) => {
      const { error, failed } = page
      if (active && failed?.mayBeGoing && error === startError(failed.reason)) page.error = ''
    },
  )
  const stopListening = onServerStateEvent((event) => {
    if (event !== 'session-reset') return
    page.left = true
    if (page.failed && Date.now() - page.failed.at < SIGN_OUT_MS) tellStartFailure(page, page.failed.reason)
  })
  onScopeDispose(() => {
    page.left = true
    stopListening()
  })
  return page
}

const startError = (reason: string) => reason || t('Ошибка запуска')

/**
 * Tells the user that the run did not start: on this page, or in a toast if they have left it. `reason` is empty if it
 * isn't known. `failure` is what a request was rejected with, if one was.
 */
export function tellStartFailure(page: LaunchState, reason: string, failure?: unknown): void {
  // Also if nothing was sent this time: the attempt before may have arrived.
  const mayBeGoing = failure instanceof ApiError && (failure.status === 0 || failure.status >= 500)
  if (mayBeGoing && page.taskActive) return
  page.failed = { reason, at: Date.now(), mayBeGoing }
  if (!page.left) page.error = startError(reason)
  else useToast().error(`${t('Ошибка запуска автоотклика.')} ${t(reason)}`.trim(), { duration: TOAST_MS })
}
