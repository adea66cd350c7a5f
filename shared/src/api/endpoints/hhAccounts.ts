import { timeoutFor } from '@shared/api/timeouts'
import { announceHhSwitch } from '@shared/lib/activeHhAccount'
import { type CallContext, type Envelope, exchange, get, getItems, path, send } from './call'

/** The pause after an HH account has reached the job board's own limit. */
export interface HhApplyLimit {
  is_paused: boolean
  paused_until?: string | null
  detected_at?: string | null
  recovered_at?: string | null
}

/** How many applications the service allows an HH account in a rolling window. */
export interface HhApplyBudget {
  used: number
  limit: number
  remaining: number
  window_hours: number
  reset_at?: string | null
}

/** An HH account that is connected on the server. */
export interface HhSession {
  id: number
  label?: string | null
  /** An email, a phone number's digits, or an id with the provider's prefix; may be empty. */
  hh_email?: string | null
  display_name?: string | null
  is_active: boolean
  is_valid?: boolean
  /** Set when the same HH account is connected twice. */
  duplicate_of?: number | null
  apply_limit?: HhApplyLimit | null
  apply_budget?: HhApplyBudget | null
}

/** The server signs in with its own browser, step by step; this is its answer to a step. */
export interface HhLoginAnswer extends Envelope {
  /** With the error "account_already_linked": a token for moving the other profile's data here. */
  transfer_token?: string | null
}

/** The answer to a step that may be the last one. */
export interface HhLoginStepAnswer extends HhLoginAnswer {
  /** Set when the sign-in has succeeded. */
  session_id?: number | null
  /** The next step: "otp", "social_password" or "social_code". */
  step?: string | null
  code_hint?: string | null
  reauth_target_mismatch?: boolean | null
  reauth_mismatch_reason?: string | null
}

interface HhLoginIdentifierAnswer extends HhLoginAnswer {
  /** Where the code was sent, in parts separated by "|". */
  otp_hint?: string | null
  resend_after_seconds?: number | null
}

export type HhSocialProvider = 'vk' | 'mail' | 'ok'

export const hhAccountEndpoints = {
  getHhSessions: () => getItems<HhSession>('/hh/sessions'),
  activateHhSession: async (id: number) => {
    await send('PUT', path`/hh/sessions/${id}/activate`)
    announceHhSwitch(id)
  },
  updateHhSessionLabel: (id: number, label: string) => send('PUT', path`/hh/sessions/${id}/label`, { label }),
  /** If it was the active account, the server may activate another one. */
  deleteHhSession: async (id: number) => {
    await send('DELETE', path`/hh/sessions/${id}`)
    announceHhSwitch()
  },

  /** Starts signing in. To renew an account that is already connected, pass its email and id. */
  hhLoginStart: (reauthEmail?: string | null, reauthSessionId?: number | null) =>
    exchange<HhLoginAnswer>('POST', '/hh/login/start', {
      reauth_email: reauthEmail || undefined,
      reauth_session_id: reauthSessionId,
    }),
  hhLoginIdentifier: (login: string) =>
    exchange<HhLoginIdentifierAnswer>(
      'POST',
      '/hh/login/identifier',
      { login },
      { timeoutMs: timeoutFor('/hh/login/identifier') },
    ),
  hhLoginPasswordIdentifier: (login: string) =>
    exchange<HhLoginAnswer>('POST', '/hh/login/password/identifier', { login }),
  hhLoginPassword: (password: string) =>
    exchange<HhLoginStepAnswer>(
      'POST',
      '/hh/login/password',
      { password },
      { timeoutMs: timeoutFor('/hh/login/password') },
    ),
  hhLoginOtp: (code: string) =>
    exchange<HhLoginStepAnswer>(
      'POST',
      '/hh/login/otp',
      { code },
      { timeoutMs: timeoutFor('/hh/login/otp') },
    ),
  hhLoginCancel: () => send('POST', '/hh/login/cancel'),

  hhLoginSocialStart: (provider: HhSocialProvider) =>
    exchange<HhLoginAnswer & { qr_image?: string | null }>('POST', '/hh/login/social/start', { provider }),
  hhLoginSocialLogin: (login: string) =>
    exchange<HhLoginStepAnswer>('POST', '/hh/login/social/login', { login }),
  hhLoginSocialPassword: (password: string) =>
    exchange<HhLoginStepAnswer>(
      'POST',
      '/hh/login/social/password',
      { password },
      { timeoutMs: timeoutFor('/hh/login/social/password') },
    ),
  hhLoginSocialCode: (code: string) =>
    exchange<HhLoginStepAnswer>(
      'POST',
      '/hh/login/social/code',
      { code },
      { timeoutMs: timeoutFor('/hh/login/social/code') },
    ),
  /** Asks the provider to send its code by SMS instead. */
  hhLoginSocialVkSms: () => exchange<HhLoginAnswer>('POST', '/hh/login/social/vk-sms'),
  hhLoginSocialQrCheck: (context?: CallContext) =>
    exchange<HhLoginStepAnswer & { done?: boolean }>('POST', '/hh/login/social/qr-check', undefined, context),
  hhLoginCaptchaScreenshot: (context?: CallContext) =>
    get<{ has_captcha?: boolean; image_base64?: string | null }>('/hh/login/captcha', context),
  hhLoginCaptchaSubmit: (answer: string) => send('POST', '/hh/login/captcha', { answer }),
}
