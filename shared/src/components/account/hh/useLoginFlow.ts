import { onScopeDispose, reactive } from 'vue'
import { api, type HhLoginAnswer, type HhLoginStepAnswer } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import { isPhoneInput } from '@shared/composables/usePhoneMask'
import { useResendCountdown } from '@shared/composables/useResendCountdown'
import { announceHhSwitch } from '@shared/lib/activeHhAccount'
import { failureText } from '@shared/lib/failureText'
import { lookForHhSwitch } from '@shared/lib/requireHhAccount'
import { waitAtMost } from '@shared/utils/waitAtMost'
import { endHhLogin, lastHhLoginEnded } from './endHhLogin'
import { freshLoginState, type HhLoginStep, say, sayRefusal } from './loginState'
import { isProviderId, LOGIN_ERROR_FALLBACK } from './loginTexts'
import { useBoardCaptcha } from './useBoardCaptcha'
import { useIdentifierField } from './useIdentifierField'

export interface HhLoginSuccess {
  /** Set when signing an account in again added a separate account instead: `other_account` or `unverified`. */
  reauthMismatch?: string
}

export interface HhLoginEvents {
  success: (result: HhLoginSuccess) => void
  cancel: () => void
  /** A step failed, but the server may have finished the sign-in. Call `close` when the list of accounts shows that. */
  unclear: (close: () => void) => void
}

export type LoginFlow = ReturnType<typeof useLoginFlow>

type StepsByCode = Partial<Record<string, HhLoginStep>>

/** A request of the sign-in, and the step that follows each kind of answer. */
interface Exchange<Answer extends HhLoginAnswer> {
  /** The step that shows the message of a refusal or failure. */
  screen: HhLoginStep
  /** Other steps for certain refusals, by error code. */
  screens?: StepsByCode
  send: () => Promise<Answer>
  accepted: (answer: Answer) => void
  /** Called when the wizard shows a message after a refusal or failure. */
  turnedBack?: () => void
  /** hh.ru may ask for a captcha while the request is running. */
  long?: boolean
  /** A successful answer can finish the sign-in. */
  last?: boolean
  /**
   * When the service has ended the sign-in, a new one is opened before the request: with this e-mail address or phone
   * number, or without one when empty. Leave it out for requests that only make sense within the old sign-in.
   */
  opensWith?: string
  waitingFor?: string
  fallback?: string | undefined
}

/** "Отмена" doesn't wait longer for the server. */
const CANCEL_TIMEOUT_MS = 5000

/** Error codes after which the service has no open sign-in any more. */
const ENDED = new Set([
  'no_session',
  'browser_error',
  'otp_not_sent',
  'phone_session_rejected',
  'session_rejected',
  'max_accounts',
])

/**
 * The course of a sign-in: start, requests, success and cancel. A new start, a cancel and unmounting make the answers
 * of earlier requests ineffective.
 */
export function useLoginFlow(events: HhLoginEvents) {
  const latest = useLatest()
  const state = reactive(freshLoginState())
  const identifier = useIdentifierField()
  const resend = useResendCountdown()
  const board = useBoardCaptcha(state, latest)
  /** The service has no open sign-in. */
  let ended = false

  /** Drops what is running and typed. Returns a check that stays true until the next call. */
  function restart(): () => boolean {
    const isCurrent = latest.begin()
    board.reset()
    resend.stop()
    identifier.clear()
    state.input = ''
    return isCurrent
  }

  /**
   * Starts a sign-in. With an e-mail address or phone number a code is sent at once; otherwise the wizard goes to the
   * choice of a method and the promise resolves to true.
   */
  async function startLogin(prefill?: string | null, reauthSessionId?: number | null): Promise<boolean> {
    const isCurrent = restart()
    const known = prefill?.trim() ?? ''
    const sendsCode = Boolean(known) && !isProviderId(known)
    identifier.destination = isPhoneInput(known) ? 'phone' : 'email'
    ended = true
    Object.assign(state, {
      ...freshLoginState(),
      step: 'starting',
      lastIdentifier: known || null,
      reauthSessionId: reauthSessionId ?? null,
    })
    const fallback = 'Ошибка запуска'
    try {
      await lastHhLoginEnded()
      if (!isCurrent()) return false
      const answer = await open(known, isCurrent)
      if (!isCurrent()) return false
      if (!answer.ok) {
        refuse(answer, 'idle')
        return false
      }
    } catch (error) {
      if (!isCurrent()) return false
      say(state, failureText(error, fallback))
      if (sendsCode) identifier.fill(known)
      state.step = sendsCode ? 'identifier' : 'idle'
      return false
    }
    if (sendsCode) await sendIdentifier(known, { fallback, turnedBack: () => identifier.fill(known) })
    else state.step = 'choose_method'
    return !sendsCode
  }

  async function open(known: string, isCurrent: () => boolean): Promise<HhLoginAnswer> {
    const answer = await api.hhLoginStart(known, state.reauthSessionId ?? undefined)
    if (answer.ok && isCurrent()) ended = false
    return answer
  }

  function sendIdentifier(login: string, back: { fallback?: string; turnedBack?: () => void } = {}) {
    state.lastIdentifier = login
    return exchange({
      screen: 'identifier',
      opensWith: login,
      long: true,
      ...back,
      send: () => api.hhLoginIdentifier(login),
      accepted(answer) {
        identifier.clear()
        Object.assign(state, { codeHint: '', otpHint: answer.otp_hint ?? '', step: 'otp' })
        resend.start(answer.resend_after_seconds)
      },
    })
  }

  async function exchange<Answer extends HhLoginAnswer>(request: Exchange<Answer>): Promise<void> {
    const { screen, screens = {}, opensWith } = request
    const isCurrent = latest.capture()
    Object.assign(state, { waitingFor: request.waitingFor ?? '', problem: null, step: 'submitting' })
    if (request.long) board.watch()
    try {
      if (ended && opensWith !== undefined) {
        const opened = await open(opensWith, isCurrent)
        if (!isCurrent()) return
        if (!opened.ok) return refuse(opened, screen)
      }
      const answer = await request.send()
      if (!isCurrent()) return
      if (answer.ok) request.accepted(answer)
      else if (answer.error === 'captcha' && !screens.captcha)
        Object.assign(state, { input: '', step: 'captcha_failed' })
      else if (!request.last || !(await restartAtLimit(answer))) {
        refuse(answer, screen, screens)
        request.turnedBack?.()
      }
    } catch (error) {
      if (!isCurrent()) return
      say(state, failureText(error, request.fallback ?? LOGIN_ERROR_FALLBACK))
      state.step = screen
      request.turnedBack?.()
      if (request.last) reportUnclear()
    } finally {
      if (request.long && isCurrent()) board.stop()
    }
  }

  function refuse(answer: HhLoginAnswer, screen: HhLoginStep, screens: StepsByCode = {}) {
    const code = answer.error ?? ''
    if (ENDED.has(code)) ended = true
    sayRefusal(state, answer)
    const next = screens[code] ?? screen
    // The text may be a password: no other step may show it.
    if (next !== screen) state.input = ''
    state.step = next
    // The sign-in may be gone because it was finished by a request whose answer was lost.
    if (code === 'no_session') reportUnclear()
  }

  function reportUnclear() {
    const isCurrent = latest.capture()
    events.unclear(() => {
      if (!isCurrent()) return
      restart()
      Object.assign(state, freshLoginState())
    })
  }

  /**
   * When an account is signed in again but the user chose another one, the limit of accounts can refuse it. The wizard
   * then starts again, so that the user can choose the right one. Returns whether it did.
   */
  async function restartAtLimit({ error, message }: HhLoginAnswer): Promise<boolean> {
    if (state.reauthSessionId === null || error !== 'max_accounts') return false
    if (await startLogin(null, state.reauthSessionId)) say(state, message || LOGIN_ERROR_FALLBACK, error)
    return true
  }

  /** Handles an answer that either finishes the sign-in or names the next step, one of `steps`. */
  function goOn(answer: HhLoginStepAnswer, screen: HhLoginStep, steps: readonly HhLoginStep[] = []) {
    if (answer.session_id) return finish(answer)
    const next = steps.find((step) => step === answer.step)
    if (!next) say(state, LOGIN_ERROR_FALLBACK)
    const codeHint = answer.code_hint || 'Введи код подтверждения'
    Object.assign(state, { input: '', codeHint, step: next ?? screen })
  }

  function finish({ reauth_target_mismatch: mismatch, reauth_mismatch_reason: reason }: HhLoginStepAnswer) {
    resend.stop()
    Object.assign(state, freshLoginState())
    announceHhSwitch()
    events.success(mismatch ? { reauthMismatch: reason || 'unverified' } : {})
  }

  async function cancelLogin() {
    if (state.cancelling) return
    const isCurrent = restart()
    state.cancelling = true
    await waitAtMost(CANCEL_TIMEOUT_MS, endHhLogin())
    if (!isCurrent()) return
    Object.assign(state, freshLoginState())
    events.cancel()
  }

  onScopeDispose(() => {
    if (state.step !== 'idle') void endHhLogin().then(lookForHhSwitch)
  })

  return {
    latest,
    state,
    identifier,
    resend,
    board,
    startLogin,
    cancelLogin,
    sendIdentifier,
    exchange,
    refuse,
    restartAtLimit,
    goOn,
    finish,
  }
}
