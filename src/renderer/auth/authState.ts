import { computed, shallowReactive } from 'vue'
import { decodeJwtPayload, logout as resetSession } from '@shared/lib/session'

/** The window event that announces the end of the session: a new sign-in is needed. */
export const AUTH_REQUIRED_EVENT = 'desktop-auth-required'

/** The window's copy of the sign-in token. The host stores the token; the sidecar has a copy too, and can renew it. */
export const authState = shallowReactive({
  token: null as string | null,
  /** The token is no longer accepted. Only a new sign-in resets this. */
  requiresLogin: false,
  /** Grows with every change of the session. Code that waits compares it and drops an outdated result. */
  generation: 0,
})

export function takeToken(token: string | null): void {
  authState.token = token
  authState.requiresLogin = false
}

/**
 * Doesn't look at the token's age, because the computer's clock may have jumped: `checkTokenAge` does when a page opens.
 */
export function isAuthenticated(): boolean {
  return authState.token !== null && !authState.requiresLogin
}

/** Returns the value of the `Authorization` header, or an empty string. */
export function getAuthHeader(): string {
  return isAuthenticated() ? `Bearer ${authState.token}` : ''
}

const accountId = computed(() => accountIdOf(authState.token))

/** Returns the user's id, to name data that the window stores per user. Also works after the session has ended. */
export const getAuthenticatedAccountId = (): string | null => accountId.value

export function accountIdOf(token: string | null): string | null {
  const id = token === null ? undefined : decodeJwtPayload(token)?.sub
  return typeof id === 'string' && /^[1-9]\d*$/.test(id) ? id : null
}

/** Ends the session and announces it, unless the session has changed since the caller read `expected` and `generation`. */
export function requireLogin(expected: string, generation: number): void {
  if (authState.generation !== generation || authState.token !== expected || authState.requiresLogin) return
  authState.requiresLogin = true
  resetSession()
  window.dispatchEvent(new Event(AUTH_REQUIRED_EVENT))
}
