import { onScopeDispose, reactive } from 'vue'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { onServerStateEvent } from '@shared/lib/serverStateBus'

/** Long enough for two sentences. */
const TOAST_MS = 10_000
/** A start that has met an expired session fails some moments before the window signs out. */
const SIGN_OUT_MS = 10_000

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
  /** The last start that failed. */
  failed: { reason: string; at: number } | null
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

/** Says that no run has started, on the page or wherever its user is by now. `reason` is empty if it isn't known. */
export function tellStartFailure(page: LaunchState, reason: string): void {
  page.failed = { reason, at: Date.now() }
  if (!page.left) page.error = reason || t('Ошибка запуска')
  else useToast().error(`${t('Ошибка запуска автоотклика.')} ${t(reason)}`.trim(), { duration: TOAST_MS })
}
