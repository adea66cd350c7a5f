import { onScopeDispose, reactive } from 'vue'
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
  /** The last attempt to start a run that failed, and when. */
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

/**
 * Tells the user that the run did not start: on this page, or in a toast if they have left it. `reason` is empty if it
 * isn't known.
 */
export function tellStartFailure(page: LaunchState, reason: string): void {
  page.failed = { reason, at: Date.now() }
  if (!page.left) page.error = reason || t('Ошибка запуска')
  else useToast().error(`${t('Ошибка запуска автоотклика.')} ${t(reason)}`.trim(), { duration: TOAST_MS })
}
