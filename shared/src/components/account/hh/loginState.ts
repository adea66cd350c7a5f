import type { HhLoginAnswer, HhSocialProvider } from '@shared/api'
import { LOGIN_ERROR_FALLBACK } from './loginTexts'

/** The wizard's steps. Each has a screen; some share one (see `SCREENS` in `LoginForm`). */
export type HhLoginStep =
  | 'idle'
  | 'starting'
  | 'choose_method'
  | 'identifier'
  | 'password_identifier'
  | 'password'
  | 'otp'
  | 'social_login'
  | 'social_password'
  | 'social_code'
  | 'submitting'
  | 'captcha_manual'
  | 'captcha_auto'
  | 'captcha_failed'

export type HhLoginMethod = 'hh_email' | 'hh_phone' | 'hh_password' | HhSocialProvider

interface LoginProblem {
  /** Russian source text, or the server's message. */
  message: string
  code: string
  /** With `account_already_linked`: lets the user move the data of the Telegram profile that has the HH account. */
  transferToken: string
}

export interface HhLoginState {
  step: HhLoginStep
  /** The text of the current step's field. The identifier and the HH password are kept elsewhere. */
  input: string
  problem: LoginProblem | null
  /** The method that a retry chooses again; null for codes, where the retry sends `lastIdentifier` again. */
  method: 'hh_password' | HhSocialProvider | null
  /** The QR code to scan, as the base64 text of a PNG. */
  qrImage: string | null
  /** The text of the waiting screen; empty for the default one. */
  waitingFor: string
  codeHint: string
  otpHint: string
  /** The e-mail address that the server accepted for a sign-in by password. */
  passwordEmail: string
  /** The e-mail address, phone number or provider id that the sign-in was started with, or that was sent last. */
  lastIdentifier: string | null
  /** The id of the linked account that is being signed in again; null for a new account. */
  reauthSessionId: number | null
  cancelling: boolean
  vkSmsBusy: boolean
}

export const freshLoginState = (): HhLoginState => ({
  step: 'idle',
  input: '',
  problem: null,
  method: null,
  qrImage: null,
  waitingFor: '',
  codeHint: '',
  otpHint: '',
  passwordEmail: '',
  lastIdentifier: null,
  reauthSessionId: null,
  cancelling: false,
  vkSmsBusy: false,
})

/** Shows a message that doesn't come from the server, in place of the previous one. */
export function say(state: HhLoginState, message: string, code = ''): void {
  state.problem = { message, code, transferToken: '' }
}

/** Shows the message of a refusal. */
export function sayRefusal(
  state: HhLoginState,
  { message, error, transfer_token: token }: HhLoginAnswer,
): void {
  state.problem = {
    message: message || error || LOGIN_ERROR_FALLBACK,
    code: error ?? '',
    transferToken: token ?? '',
  }
}
