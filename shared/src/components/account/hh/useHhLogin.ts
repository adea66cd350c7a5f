import { computed, inject, type InjectionKey, provide, reactive, toRefs } from 'vue'
import { api } from '@shared/api'
import type { HhLoginMethod } from './loginState'
import { isProviderId } from './loginTexts'
import { isEmail } from './useIdentifierField'
import { type HhLoginEvents, useLoginFlow } from './useLoginFlow'
import { useProviderSteps } from './useProviderSteps'

export type HhLogin = ReturnType<typeof createHhLogin>

const HH_LOGIN: InjectionKey<HhLogin> = Symbol('HH sign-in')

/** Creates the state of a sign-in and provides it to the components below. */
export function useHhLogin(events: HhLoginEvents): HhLogin {
  const login = createHhLogin(events)
  provide(HH_LOGIN, login)
  return login
}

/** Returns the sign-in provided by `LoginForm`. */
export function useCurrentHhLogin(): HhLogin {
  const login = inject(HH_LOGIN)
  if (!login) throw new Error('There is no sign-in above this component.')
  return login
}

/**
 * The sign-in to an HH account. The service signs in on hh.ru with a browser of its own; the wizard asks the user for
 * what hh.ru wants next and sends it to the service.
 */
function createHhLogin(events: HhLoginEvents) {
  const flow = useLoginFlow(events)
  const { state, identifier, resend, board, exchange, startLogin } = flow
  const { openProvider, ...providerSteps } = useProviderSteps(flow)

  /** The e-mail address or phone number that another code can be sent to, or null. */
  const codeIdentifier = computed(() =>
    state.lastIdentifier && !isProviderId(state.lastIdentifier) ? state.lastIdentifier : null,
  )

  async function chooseMethod(method: HhLoginMethod) {
    const blank = { problem: null, input: '', passwordEmail: '' }
    if (method === 'hh_email' || method === 'hh_phone') {
      identifier.aimAt(method === 'hh_email' ? 'email' : 'phone')
      Object.assign(state, { ...blank, method: null, step: 'identifier' })
    } else if (method === 'hh_password') {
      Object.assign(state, { ...blank, method, step: 'password_identifier' })
    } else await openProvider(method)
  }

  async function submitIdentifier() {
    if (identifier.isValid) await flow.sendIdentifier(identifier.value)
  }

  async function submitPasswordEmail() {
    const email = state.input.trim()
    if (!isEmail(email)) return
    await exchange({
      screen: 'password_identifier',
      screens: {
        no_session: 'idle',
        password_login_unavailable: 'idle',
        captcha: 'password_identifier',
      },
      opensWith: '',
      send: () => api.hhLoginPasswordIdentifier(email),
      accepted: () => Object.assign(state, { passwordEmail: email, input: '', step: 'password' }),
    })
  }

  /** Sends the password exactly as typed. It is not kept in the state. */
  async function submitPassword(password: string) {
    if (!password) return
    await exchange({
      screen: 'password',
      screens: {
        no_session: 'idle',
        browser_error: 'idle',
        session_rejected: 'idle',
        account_already_linked: 'idle',
        too_many_attempts: 'idle',
        password_login_unavailable: 'idle',
      },
      long: true,
      last: true,
      send: () => api.hhLoginPassword(password),
      accepted: (answer) => flow.goOn(answer, 'password', ['otp']),
    })
  }

  async function submitOtp() {
    const code = state.input.trim()
    if (!code) return
    await exchange({
      screen: 'otp',
      screens: {
        phone_session_rejected: 'identifier',
        session_rejected: 'identifier',
        no_session: 'identifier',
        browser_error: 'identifier',
      },
      long: true,
      last: true,
      send: () => api.hhLoginOtp(code),
      accepted: flow.finish,
      turnedBack() {
        if (state.step !== 'identifier') return
        resend.stop()
        identifier.clear()
      },
    })
  }

  /** Starts again with the same e-mail address or phone number, so that another code is sent. */
  async function resendOtp() {
    if (resend.isReady.value && codeIdentifier.value) {
      await startLogin(codeIdentifier.value, state.reauthSessionId)
    }
  }

  async function retryAfterCaptcha() {
    const { method } = state
    if (!method) await startLogin(state.lastIdentifier, state.reauthSessionId)
    else if (await startLogin(null, state.reauthSessionId)) await chooseMethod(method)
  }

  return reactive({
    ...toRefs(state),
    identifier,
    captcha: board.captcha,
    resendIn: resend.remaining,
    codeIdentifier,
    startLogin,
    cancelLogin: flow.cancelLogin,
    chooseMethod,
    submitIdentifier,
    submitPasswordEmail,
    submitPassword,
    submitOtp,
    submitCaptchaAnswer: board.send,
    ...providerSteps,
    resendOtp,
    /** Starts again at the choice of a method, for the same account. */
    startOver: () => startLogin(null, state.reauthSessionId),
    retryAfterCaptcha,
  })
}
