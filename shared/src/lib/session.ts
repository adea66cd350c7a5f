import { apiBase, authHeader } from '@shared/api/config'
import { clearRetainedOperationIds } from '@shared/api/retainedOperations'
import { isRecord } from '@shared/utils/isRecord'
import { quietly } from '@shared/utils/quietly'
import { clearHhAccountTransferToken } from './hhAccountTransfer'
import { notifyServerStateEvent } from './serverStateBus'

const CLOCK_OFFSET_KEY = 'zv_clock_offset_ms'
/** Smaller differences aren't worth a correction. */
const LEAST_OFFSET_MS = 5 * 60_000
const EXPIRY_GRACE_MS = 60_000

/** Local storage keys of user data that don't contain the user's id. */
const USER_LOCAL_KEYS = [
  'yvo_onboarded',
  'yvo_onboarding_skipped_at',
  'yvo_onb_checklist',
  'yvo_next_steps_dismissed',
]
const USER_LOCAL_PREFIXES = ['resumeAnalysis:v2:', 'roastResume:v2:']

interface JwtPayload {
  /** When the token was issued, in seconds. */
  iat?: unknown
  /** When it expires, in seconds. */
  exp?: unknown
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

/** Whether a token has expired by the corrected clock. One that can't be read hasn't: only the server can tell. */
export function isJwtExpired(token: string | null): boolean {
  const expires = decodeJwtPayload(token)?.exp
  return typeof expires === 'number' && expires * 1000 + EXPIRY_GRACE_MS < serverNow()
}

/** The time by the server's clock, as far as it is known. */
function serverNow(): number {
  const offset = Number(quietly(() => localStorage.getItem(CLOCK_OFFSET_KEY)))
  return Date.now() - (Number.isFinite(offset) ? offset : 0)
}

/**
 * Corrects the computer's clock by a token that was issued just now, or that the server has just accepted although it
 * looks expired. The server's clock can't be further back than the moment when the token was issued.
 */
export function correctClock(token: string | null): void {
  const issued = decodeJwtPayload(token)?.iat
  if (typeof issued !== 'number') return
  const offset = Date.now() - issued * 1000
  quietly(() => {
    if (Math.abs(offset) < LEAST_OFFSET_MS) localStorage.removeItem(CLOCK_OFFSET_KEY)
    else localStorage.setItem(CLOCK_OFFSET_KEY, String(offset))
  })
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
