import { watch } from 'vue'
import { api, type HhSocialProvider } from '@shared/api'
import { useSerialPoll } from '@shared/composables/useSerialPoll'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { say } from './loginState'
import { LOGIN_ERROR_FALLBACK, providerLabel } from './loginTexts'
import type { LoginFlow } from './useLoginFlow'

const QR_POLL = { intervalMs: 3000, immediate: false, deadlineMs: 600_000, errorThreshold: 6 }

/** The steps of a sign-in through VK, Mail.ru or OK.ru: with login and password, or by scanning a QR code. */
export function useProviderSteps(flow: LoginFlow) {
  const { state, exchange } = flow

  const qrPoll = useSerialPoll(checkQr, {
    ...QR_POLL,
    onStop(reason) {
      if (reason !== 'deadline' && reason !== 'failed') return
      say(state, 'QR не подтверждён. Обнови код или войди по почте.')
      state.step = 'choose_method'
    },
  })
  // The poll runs while the QR code is shown. `sync` stops it before an answer on its way could be handled.
  watch(
    () => state.step === 'social_login' && !state.cancelling && state.qrImage !== null,
    (shown) => (shown ? qrPoll.start() : qrPoll.stop()),
    { flush: 'sync' },
  )

  async function checkQr(signal: AbortSignal): Promise<void> {
    const answer = await api.hhLoginSocialQrCheck({ signal })
    if (signal.aborted) return
    const { error, step, done } = answer
    if (error) {
      if (!(await flow.restartAtLimit(answer))) flow.refuse(answer, 'choose_method', { no_session: 'idle' })
    } else if (step === 'social_code' || step === 'social_password') {
      const codeHint = answer.code_hint || 'Введите код из приложения VK'
      Object.assign(state, { problem: null, input: '', qrImage: null, codeHint, step })
    } else if (done) flow.finish(answer)
  }

  function openProvider(provider: HhSocialProvider): Promise<void> {
    Object.assign(state, { method: provider, qrImage: null })
    return exchange({
      screen: 'choose_method',
      opensWith: '',
      waitingFor: `${t('Открываем {p0}', { p0: providerLabel(provider) })}...`,
      send: () => api.hhLoginSocialStart(provider),
      accepted({ qr_image: qrImage = null }) {
        Object.assign(state, { input: '', qrImage, step: 'social_login' })
      },
    })
  }

  async function submitSocialLogin() {
    const login = state.input.trim()
    if (!login) return
    await exchange({
      screen: 'social_login',
      screens: { session_rejected: 'choose_method' },
      last: true,
      send: () => api.hhLoginSocialLogin(login),
      accepted: (answer) => flow.goOn(answer, 'social_login', ['social_password', 'social_code']),
    })
  }

  async function submitSocialPassword() {
    const password = state.input.trim()
    if (!password) return
    await exchange({
      screen: 'social_password',
      screens: { session_rejected: 'choose_method' },
      long: true,
      last: true,
      send: () => api.hhLoginSocialPassword(password),
      accepted: (answer) => flow.goOn(answer, 'social_password', ['social_code']),
    })
  }

  async function submitSocialCode() {
    const code = state.input.trim()
    if (!code) return
    const lost = state.method === 'vk' ? 'idle' : 'social_code'
    await exchange({
      screen: 'social_code',
      screens: {
        session_rejected: 'choose_method',
        no_session: lost,
        no_provider: lost,
        browser_error: lost,
      },
      long: true,
      last: true,
      send: () => api.hhLoginSocialCode(code),
      accepted: (answer) => flow.goOn(answer, 'social_code'),
    })
  }

  /** Asks VK to send a code by SMS instead of asking for the password. */
  async function requestVkSms() {
    if (state.vkSmsBusy) return
    const isCurrent = flow.latest.capture()
    // The user may have sent the password in the meantime.
    const isAsked = () => isCurrent() && state.step === 'social_password'
    Object.assign(state, { vkSmsBusy: true, problem: null })
    try {
      const answer = await api.hhLoginSocialVkSms()
      if (!isAsked()) return
      if (answer.ok) Object.assign(state, { input: '', step: 'social_code' })
      else flow.refuse(answer, 'social_password', { browser_error: 'choose_method' })
    } catch (error) {
      if (isAsked()) say(state, failureText(error, LOGIN_ERROR_FALLBACK))
    } finally {
      if (isCurrent()) state.vkSmsBusy = false
    }
  }

  return { openProvider, submitSocialLogin, submitSocialPassword, submitSocialCode, requestVkSms }
}
