import { type CallContext, get, path, query, send } from './call'

export interface AccountIdentity {
  user_id: number
  username?: string | null
  email?: string | null
  /** Set when Telegram is linked. */
  telegram_id?: number | string | null
}

export interface SignInProvider {
  id: string
  name: string
  enabled: boolean
}

export interface LinkedProvider {
  provider: string
}

interface TelegramLinkStatus {
  /** "linked", "transferred", "confirm_required", "expired", "error", or anything else while waiting. */
  status?: string
  message?: string | null
}

/** The signed-in user, the sign-in providers linked to the account, and Telegram. */
export const identityEndpoints = {
  authMe: (context?: CallContext) => get<AccountIdentity>('/auth/me', context),
  authProviders: () => get<{ providers?: SignInProvider[] }>('/auth/providers'),
  linkedProviders: () => get<{ linked?: LinkedProvider[] }>('/auth/linked-providers'),
  oauthLinkStart: (provider: string) =>
    send<{ auth_url?: string }>('POST', path`/auth/${provider}/link/start`),
  getAccount: () => get<{ telegram_linked?: boolean }>('/account'),

  telegramLinkStart: (transferToken?: string | null) =>
    send<{ link_url: string; token: string }>('POST', '/auth/telegram-link', {
      transfer_token: transferToken || undefined,
    }),
  telegramLinkStatus: (token: string, context?: CallContext) =>
    get<TelegramLinkStatus>(`/auth/telegram-link/status${query({ token })}`, context),
  /** If `kept` is "telegram", the data stays with Telegram and this window belongs to another account. */
  telegramUnlink: () => send<{ kept?: string }>('POST', '/auth/telegram-unlink'),
}
