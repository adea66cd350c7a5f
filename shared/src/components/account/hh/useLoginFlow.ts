import { onScopeDispose, reactive } from 'vue'
import { api, type HhLoginAnswer, type HhLoginStepAnswer } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import { isPhoneInput } from '@shared/composables/usePhoneMask'
import { useResendCountdown } from '@shared/composables/useResendCountdown'
import { failureText } from '@shared/lib/failureText'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { endHhLogin, lastHhLoginEnded } from './endHhLogin'
import { freshLoginState, type HhLoginStep, say, sayRefusal } from './loginState'
import { isProviderId, LOGIN_ERROR_FALLBACK } from './loginTexts'
import { useBoardCaptcha } from './useBoardCaptcha'
import { useIdentifierField } from './useIdentifierField'

export interface HhLoginSuccess {
  /** After a repeated sign-in: why the account could not be taken for the same one and now stands apart. */
  reauthMismatch?: string
}

export interface HhLoginEvents {
  success: (result: HhLoginSuccess) => void
  cancel: () => void
}

export type LoginFlow = ReturnType<typeof useLoginFlow>

type StepsByCode = Partial<Record<string, HhLoginStep>>

/** One request of the sign-in, and where each kind of answer leads. */
interface Exchange<Answer extends HhLoginAnswer> {
  /** Shows refusals and failures, … */
  screen: HhLoginStep
  /** … except these refusals, by their codes. */
  screens?: StepsByCode
  send: () => Promise<Answer>
  accepted: (answer: Answer) => void
  /** The wizard is back on a screen with a message. */
  turnedBack?: () => void
  /** The board may ask for a captcha meanwhile. */
  long?: boolean
  /** The answer may finish the sign-in. */
  last?: boolean
  /** The request can open a sign-in that the service has given up: with this address or number, or without one. */
  opensWith?: string
  waitingFor?: string
  fallback?: string | undefined
}

/** Refusals after which the service has no open sign-in to go on with. */
const ENDED = new Set([
  'no_session',
  'browser_error',
  'otp_not_sent',
  'phone_session_rejected',
  'session_rejected',
  'max_accounts',
])

/**
 * How a sign-in begins, goes on from request to request, and ends. Every start, every cancel and the end of the
 * component overtake what still waits: a late answer then moves nothing.
 */
export function useLoginFlow(events: HhLoginEvents) {
  const latest = useLatest()
  const state = reactive(freshLoginState())
  const identifier = useIdentifierField()
  const resend = useResendCountdown()
  const board = useBoardCaptcha(state, latest)
  let ended = false

  function overtake(): () => boolean {
    const isCurrent = latest.begin()
    board.reset()
    resend.stop()
    identifier.clear()
    state.input = ''
    return isCurrent
  }

  /**
   * With an address or a number, the board sends a code at once. Otherwise the start ends with the choice of a method,
   * and gives true.
   */
  async function startLogin(prefill?: string | null, reauthSessionId?: number | null): Promise<boolean> {
    const isCurrent = overtake()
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
    } finally {
      if (request.long && isCurrent()) board.stop()
    }
  }

  function refuse(answer: HhLoginAnswer, screen: HhLoginStep, screens: StepsByCode = {}) {
    const code = answer.error ?? ''
    if (ENDED.has(code)) ended = true
    sayRefusal(state, answer)
    const next = screens[code] ?? screen
    // What was typed, a password maybe, doesn't outlive its screen.
    if (next !== screen) state.input = ''
    state.step = next
  }

  /**
   * A repeated sign-in that reached yet another account, for which there is no room, begins anew, so that the right one
   * can still be chosen. True when it did.
   */
  async function restartAtLimit({ error, message }: HhLoginAnswer): Promise<boolean> {
    if (state.reauthSessionId === null || error !== 'max_accounts') return false
    if (await startLogin(null, state.reauthSessionId)) say(state, message || LOGIN_ERROR_FALLBACK, error)
    return true
  }

  /** Follows an answer that finishes the sign-in or names the next of `steps`. */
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
    notifyServerStateEvent('hh-session-switched')
    events.success(mismatch ? { reauthMismatch: reason || 'unverified' } : {})
  }

  async function cancelLogin() {
    if (state.cancelling) return
    const isCurrent = overtake()
    state.cancelling = true
    await endHhLogin()
    if (!isCurrent()) return
    Object.assign(state, freshLoginState())
    events.cancel()
  }

  onScopeDispose(() => {
    if (state.step !== 'idle') void endHhLogin()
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
