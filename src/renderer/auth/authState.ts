import { shallowReactive } from 'vue'
import { decodeJwtPayload, jwtStatus, logout as resetSession } from '@shared/lib/session'

/** The window event that sends the user to the sign-in page. */
export const AUTH_REQUIRED_EVENT = 'desktop-auth-required'

/**
 * The window's copy of the sign-in token. The host keeps the stored one, the sidecar the one that it works with
 * and may renew.
 */
export const authState = shallowReactive({
  token: null as string | null,
  /** The token is no longer accepted: only a new sign-in helps. */
  requiresLogin: false,
  /** Raised by every change of the session; whoever waited under an older one drops the result. */
  generation: 0,
})

export function takeToken(token: string | null): void {
  authState.token = token
  authState.requiresLogin = false
}

/** A token whose payload can't be read counts: the server decides about it. */
export function isAuthenticated(): boolean {
  const { token, requiresLogin } = authState
  return token !== null && !requiresLogin && jwtStatus(token) !== 'expired'
}

/** The whole `Authorization` value, or empty text. */
export function getAuthHeader(): string {
  return isAuthenticated() ? `Bearer ${authState.token}` : ''
}

/** Names the owner of data that the window keeps per account, an expired session's too. */
export function getAuthenticatedAccountId(): string | null {
  return accountIdOf(authState.token)
}

export function accountIdOf(token: string | null): string | null {
  const id = token === null ? undefined : decodeJwtPayload(token)?.sub
  return typeof id === 'string' && /^[1-9]\d*$/.test(id) ? id : null
}

/** Asks for a new sign-in, unless the session has changed since the caller looked at it. */
export function requireLogin(expected: string, generation: number): void {
  if (authState.generation !== generation || authState.token !== expected || authState.requiresLogin) return
  authState.requiresLogin = true
  resetSession()
  window.dispatchEvent(new Event(AUTH_REQUIRED_EVENT))
}
