import { apiBase, authHeader } from '@shared/api/config'
import { clearRetainedOperationIds } from '@shared/api/retainedOperations'
import { isRecord } from '@shared/utils/isRecord'
import { quietly } from '@shared/utils/quietly'
import { clearHhAccountTransferToken } from './hhAccountTransfer'
import { notifyServerStateEvent } from './serverStateBus'

/** Local storage keys of user data that don't contain the user's id. */
const USER_LOCAL_KEYS = [
  'yvo_onboarded',
  'yvo_onboarding_skipped_at',
  'yvo_onb_checklist',
  'yvo_next_steps_dismissed',
]
const USER_LOCAL_PREFIXES = ['resumeAnalysis:v2:', 'roastResume:v2:']

interface JwtPayload {
  /** The account id. */
  sub?: unknown
}

/** Reads the token's payload without checking its signature. Returns undefined when it can't be read. */
export function decodeJwtPayload(token: string | null | undefined): JwtPayload | undefined {
  const parts = token?.split('.') ?? []
  if (parts.length !== 3) return undefined
  try {
    const binary = atob((parts[1] ?? '').replace(/-/g, '+').replace(/_/g, '/'))
    const bytes = Uint8Array.from(binary, (char) => char.charCodeAt(0))
    const payload: unknown = JSON.parse(new TextDecoder().decode(bytes))
    return isRecord(payload) ? payload : undefined
  } catch {
    return undefined
  }
}

/** Whether there is a token. Whether it is still valid is for the server to say: the computer's clock may be wrong. */
export function isAuthenticated(): boolean {
  return authHeader().startsWith('Bearer ')
}

export function purgeUnscopedUserStorage(): void {
  quietly(() => {
    for (const key of USER_LOCAL_KEYS) localStorage.removeItem(key)
  })
}

/** Removes all of the user's data from local storage when they sign out. */
export function purgeUserStorage(): void {
  purgeUnscopedUserStorage()
  quietly(() => {
    for (const key of Object.keys(localStorage)) {
      if (USER_LOCAL_PREFIXES.some((prefix) => key.startsWith(prefix))) localStorage.removeItem(key)
    }
  })
}

/** Clears the session in this window, after a sign-out or an expired token. */
export function logout(): void {
  clearRetainedOperationIds()
  purgeUnscopedUserStorage()
  // With this token the next user could take over another profile's data.
  clearHhAccountTransferToken()
  notifyServerStateEvent('session-reset')
}

/** Revokes the token on the server. Not awaited, because signing out must also work offline. */
export function serverLogout(): void {
  const auth = authHeader()
  if (!auth.startsWith('Bearer ')) return
  fetch(`${apiBase()}/auth/logout`, {
    method: 'POST',
    headers: { Authorization: auth },
    keepalive: true,
  }).catch(() => {})
}

/** The user signs out. The token is revoked first, because that request needs it. */
export function userLogout(): void {
  serverLogout()
  purgeUserStorage()
  logout()
}
