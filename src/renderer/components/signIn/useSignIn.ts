import { onMounted, onScopeDispose, readonly, ref } from 'vue'
import { useRouter } from 'vue-router'
import { getAuthenticatedAccountId, initAuth, isAuthenticated } from '@/auth'
import { CONFIRMATION_PAGE } from '@/lib/apiOrigin'
import { offeredByDesktop } from '@/lib/desktopBridge'
import { resetRunStore, useRunStore } from '@/stores/run'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { openInBrowser } from '@shared/lib/openInBrowser'
import { settingsQuery } from '@shared/lib/serverQueries'
import { waitAtMost } from '@shared/utils/waitAtMost'
import type { DeviceLoginEvent } from '../../../bridge/channels'
import { SignInError, type SignInFailure, signInThroughBrowser } from './browserSignIn'
import { useCountdown } from './useCountdown'

/** A code's usual lifetime. */
const WAIT_SECONDS = 600
/** After a sign-in, the home page opens without the sidecar when that doesn't answer in time. */
const LOAD_TIMEOUT_MS = 5000
/** There is much else to look at after a sign-in. */
const NOTE_MS = 8000

/** `inBrowser`: the user signs in in the browser. `code`: the user confirms a code there. */
type SignInStep = 'idle' | 'opening' | 'inBrowser' | 'code'

const FAILURES: Record<SignInFailure, () => string> = {
  'not-opened': () => t('Не удалось открыть окно входа. Проверь подключение и попробуй снова.'),
  'timed-out': () => t('Время ожидания входа истекло — попробуй ещё раз.'),
  declined: () => t('Не удалось войти через Яндекс. Попробуй ещё раз.'),
  'tasks-unfinished': () => t('Сначала заверши или отмени задачи.'),
  'not-finished': () => t('Не удалось завершить вход. Попробуй ещё раз.'),
}

/**
 * The sign-in, which always happens in the system browser. Usually the user confirms a code there, and the host reports
 * the outcome. When the service doesn't support codes, the browser reports to the sidecar.
 */
export function useSignIn() {
  const router = useRouter()
  const store = useRunStore()
  const toast = useToast()

  const step = ref<SignInStep>('idle')
  const userCode = ref('')
  /** Only for display: the host reports when the code has expired. */
  const countdown = useCountdown()
  /** The user has signed in in the browser; the rest can't be cancelled. */
  const entering = ref(false)
  /** The user whose session has expired; null after a sign-out. */
  const formerUser = getAuthenticatedAccountId()
  let verificationUrl = ''
  /** Aborts the running attempt. */
  let attempt = new AbortController()
  let stopListening: (() => void) | undefined

  async function start() {
    if (step.value !== 'idle') return
    step.value = 'opening'
    attempt = new AbortController()
    const { signal } = attempt
    try {
      const answer = await offeredByDesktop().startDeviceLogin?.()
      if (signal.aborted) return
      if (answer?.mode !== 'device') return await goThroughBrowser(signal)
      userCode.value = answer.userCode
      verificationUrl = answer.verificationUrl
      countdown.start(WAIT_SECONDS)
      step.value = 'code'
    } catch {
      if (!signal.aborted) fail(FAILURES['not-opened']())
    }
  }

  async function goThroughBrowser(signal: AbortSignal) {
    try {
      await signInThroughBrowser({
        signal,
        onLeave: () => (step.value = 'inBrowser'),
        onReturn: () => (entering.value = true),
      })
      await enter()
    } catch (error) {
      if (signal.aborted) return
      fail(FAILURES[error instanceof SignInError ? error.failure : 'not-finished']())
    }
  }

  async function onDeviceOutcome(outcome: DeviceLoginEvent) {
    // A page that has just opened can get the same success twice: as an event and from `takeDeviceLoginEvent`.
    if (entering.value) return
    if (outcome.phase === 'expired') return fail(t('Время ожидания входа истекло — начни вход заново.'))
    if (outcome.phase === 'error') return fail(t(outcome.message))
    countdown.stop()
    entering.value = true
    try {
      await initAuth({ isNew: true })
      await enter()
    } catch {
      fail(FAILURES['not-finished']())
    }
  }

  /** Opens the home page. The settings are loaded before that because they contain the user's language. */
  async function enter() {
    if (!isAuthenticated()) throw new SignInError('not-finished')
    entering.value = true
    resetRunStore({ keepDrafts: formerUser !== null && formerUser === getAuthenticatedAccountId() })
    await waitAtMost(LOAD_TIMEOUT_MS, Promise.allSettled([store.init(), settingsQuery.ensure()]))
    await router.replace('/')
    const desktop = offeredByDesktop()
    const isSignInKept = await desktop.tokenLasts?.().catch(() => true)
    if (isSignInKept === false) {
      toast.info(t('Этот компьютер не хранит вход: после закрытия приложения войди ещё раз.'), {
        duration: NOTE_MS,
      })
    }
  }

  function fail(message: string) {
    reset()
    toast.error(message)
  }

  function reset() {
    countdown.stop()
    step.value = 'idle'
    entering.value = false
    userCode.value = verificationUrl = ''
  }

  function cancel() {
    attempt.abort()
    reset()
    offeredByDesktop()
      .cancelDeviceLogin?.()
      .catch(() => {})
  }

  async function reopenPage() {
    if (verificationUrl) await openInBrowser(verificationUrl, CONFIRMATION_PAGE)
  }

  onMounted(async () => {
    const desktop = offeredByDesktop()
    // The host also keeps the last outcome, for a window that was closed or reloading. Taking it deletes it.
    const takeKept = async () => desktop.takeDeviceLoginEvent?.().catch(() => null)
    stopListening = desktop.onDeviceLoginEvent?.((outcome) => {
      void takeKept().then(() => onDeviceOutcome(outcome))
    })
    const missed = await takeKept()
    if (missed) await onDeviceOutcome(missed)
  })
  onScopeDispose(() => {
    attempt.abort()
    stopListening?.()
  })

  return {
    step: readonly(step),
    entering: readonly(entering),
    userCode: readonly(userCode),
    timeLeft: countdown.timeLeft,
    start,
    cancel,
    reopenPage,
  }
}
