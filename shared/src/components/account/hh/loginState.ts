import type { HhLoginAnswer, HhSocialProvider } from '@shared/api'
import { LOGIN_ERROR_FALLBACK } from './loginTexts'

/** What the wizard shows; several requests lead through the same ones. */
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
  /** Russian source text or the server's words. */
  message: string
  code: string
  /** Moves the data of the Telegram profile that the HH account belongs to. */
  transferToken: string
}

export interface HhLoginState {
  step: HhLoginStep
  /** What is typed on the current step; the identifier and the HH password have fields of their own. */
  input: string
  problem: LoginProblem | null
  /** What a retry repeats; none for a code, which its address repeats. */
  method: 'hh_password' | HhSocialProvider | null
  /** Base64 of a PNG, to be scanned. */
  qrImage: string | null
  /** What the wizard waits for, when that isn't the board's sign-in itself. */
  waitingFor: string
  codeHint: string
  otpHint: string
  /** The e-mail that was accepted for a sign-in by password. */
  passwordEmail: string
  /** What this flow began with or sent last. */
  lastIdentifier: string | null
  /** The linked account that is signed in again. */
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

/** A message of the window's own; it takes the place of whatever was said before. */
export function say(state: HhLoginState, message: string, code = ''): void {
  state.problem = { message, code, transferToken: '' }
}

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
