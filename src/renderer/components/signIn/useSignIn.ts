import { onMounted, onScopeDispose, readonly, ref } from 'vue'
import { useRouter } from 'vue-router'
import { initAuth, isAuthenticated } from '@/auth'
import { CONFIRMATION_PAGE } from '@/lib/apiOrigin'
import { offeredByDesktop } from '@/lib/desktopBridge'
import { resetRunStore, useRunStore } from '@/stores/run'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { openInBrowser } from '@shared/lib/openInBrowser'
import type { DeviceLoginEvent } from '../../../bridge/channels'
import { SignInError, type SignInFailure, signInThroughBrowser } from './browserSignIn'
import { useCountdown } from './useCountdown'

/** What the host counts on when the service doesn't say how long a code is good. */
const WAIT_SECONDS = 600

/** `opening` the browser, waiting for the user `inBrowser`, or for a `code` to be confirmed there. */
export type SignInStep = 'idle' | 'opening' | 'inBrowser' | 'code'

const FAILURES: Record<SignInFailure, () => string> = {
  'not-opened': () => t('Не удалось открыть окно входа. Проверь подключение и попробуй снова.'),
  'timed-out': () => t('Время ожидания входа истекло — попробуй ещё раз.'),
  declined: () => t('Не удалось войти через Яндекс. Попробуй ещё раз.'),
  'tasks-unfinished': () => t('Сначала заверши или отмени задачи.'),
  'not-finished': () => t('Не удалось завершить вход. Попробуй ещё раз.'),
}

/**
 * Signing in, which always happens in the system browser: with a code that the host follows up, or, where the service
 * knows no codes, through the sidecar.
 */
export function useSignIn() {
  const router = useRouter()
  const store = useRunStore()
  const toast = useToast()

  const step = ref<SignInStep>('idle')
  const userCode = ref('')
  /** It only informs: whether the code has expired, the host decides. */
  const countdown = useCountdown()
  let verificationUrl = ''
  let entering = false
  const left = new AbortController()

  async function start() {
    if (step.value !== 'idle') return
    step.value = 'opening'
    try {
      const answer = await offeredByDesktop().startDeviceLogin?.()
      if (left.signal.aborted) return
      if (answer?.mode !== 'device') return await goThroughBrowser()
      userCode.value = answer.userCode
      verificationUrl = answer.verificationUrl
      countdown.start(WAIT_SECONDS)
      step.value = 'code'
    } catch {
      fail(FAILURES['not-opened']())
    }
  }

  async function goThroughBrowser() {
    try {
      await signInThroughBrowser({
        signal: left.signal,
        onLeave: () => (step.value = 'inBrowser'),
        onReturn: () => (step.value = 'opening'),
      })
      await enter()
    } catch (error) {
      if (left.signal.aborted) return
      fail(FAILURES[error instanceof SignInError ? error.failure : 'not-finished']())
    }
  }

  async function onDeviceOutcome(outcome: DeviceLoginEvent) {
    // The host may tell of one success twice: as it happens, and to the page that asks.
    if (entering) return
    if (outcome.phase === 'expired') return fail(t('Время ожидания входа истекло — начни вход заново.'))
    if (outcome.phase === 'error') return fail(t(outcome.message))
    countdown.stop()
    entering = true
    try {
      await initAuth({ freshLogin: true })
      await enter()
    } catch {
      fail(FAILURES['not-finished']())
    } finally {
      entering = false
    }
  }

  /** The token is in place everywhere; the window starts anew with its user. */
  async function enter() {
    if (!isAuthenticated()) throw new SignInError('not-finished')
    resetRunStore()
    await store.init()
    await router.replace('/')
  }

  function fail(message: string) {
    reset()
    toast.error(message)
  }

  function reset() {
    countdown.stop()
    step.value = 'idle'
    userCode.value = verificationUrl = ''
  }

  function cancel() {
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
    // The host keeps its last word for a window that was away. What arrives here must not be heard again later.
    const takeKept = async () => desktop.takeDeviceLoginEvent?.().catch(() => null)
    const stopListening = desktop.onDeviceLoginEvent?.((outcome) => {
      void takeKept().then(() => onDeviceOutcome(outcome))
    })
    left.signal.addEventListener('abort', () => stopListening?.())
    const missed = await takeKept()
    if (missed) await onDeviceOutcome(missed)
  })
  onScopeDispose(() => left.abort())

  const { timeLeft } = countdown
  return { step: readonly(step), userCode: readonly(userCode), timeLeft, start, cancel, reopenPage }
}
