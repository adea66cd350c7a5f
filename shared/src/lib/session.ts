import { apiBase, authHeader } from '@shared/api/config'
import { clearRetainedOperationIds } from '@shared/api/retainedOperations'
import { isRecord } from '@shared/utils/isRecord'
import { quietly } from '@shared/utils/quietly'
import { clearHhAccountTransferToken } from './hhAccountTransfer'
import { notifyServerStateEvent } from './serverStateBus'

const CLOCK_OFFSET_KEY = 'zv_clock_offset_ms'
/** Smaller differences between the clocks are left to the grace below. */
const MIN_TRACKED_OFFSET_MS = 5 * 60_000
const EXPIRY_GRACE_MS = 60_000

/** The user's data in local storage whose keys name no owner. */
const USER_LOCAL_KEYS = [
  'yvo_onboarded',
  'yvo_onboarding_skipped_at',
  'yvo_onb_checklist',
  'yvo_next_steps_dismissed',
]
const USER_LOCAL_PREFIXES = ['resumeAnalysis:v2:', 'roastResume:v2:']

export interface JwtPayload {
  /** Issued at, in seconds. */
  iat?: unknown
  /** Expires at, in seconds. */
  exp?: unknown
  /** The account id. */
  sub?: unknown
}

/** "malformed" is left to the server to judge: only a token that certainly expired may be thrown away. */
export type JwtStatus = 'valid' | 'expired' | 'malformed'

/** Reads the token's payload without checking its signature; gives nothing when it can't be read. */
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

export function jwtStatus(token: string | null | undefined, now: number = serverNow()): JwtStatus {
  const payload = decodeJwtPayload(token)
  if (!payload) return 'malformed'
  return typeof payload.exp === 'number' && payload.exp * 1000 + EXPIRY_GRACE_MS < now ? 'expired' : 'valid'
}

export function isJwtExpired(token: string | null | undefined, now?: number): boolean {
  return jwtStatus(token, now) === 'expired'
}

/**
 * Measures the device's clock against a token that the server has just issued. With a clock a day fast,
 * every fresh token would otherwise look expired, and signing in would never end.
 */
export function rememberServerClock(token: string | null | undefined, now: number = Date.now()): void {
  const issuedAt = decodeJwtPayload(token)?.iat
  if (typeof issuedAt !== 'number') return
  const offset = now - issuedAt * 1000
  quietly(() => {
    if (Math.abs(offset) < MIN_TRACKED_OFFSET_MS) localStorage.removeItem(CLOCK_OFFSET_KEY)
    else localStorage.setItem(CLOCK_OFFSET_KEY, String(Math.round(offset)))
  })
}

/** The server's present, as far as this device knows it. */
export function serverNow(): number {
  const offset = Number(quietly(() => localStorage.getItem(CLOCK_OFFSET_KEY)))
  return Date.now() - (Number.isFinite(offset) ? offset : 0)
}

/** Whether the server client holds a token that has not expired. */
export function isAuthenticated(): boolean {
  const auth = authHeader()
  return auth.startsWith('Bearer ') && !isJwtExpired(auth.slice('Bearer '.length))
}

export function purgeUnscopedUserStorage(): void {
  quietly(() => {
    for (const key of USER_LOCAL_KEYS) localStorage.removeItem(key)
  })
}

/** Removes all that the user left in this window; for an explicit sign-out. */
export function purgeUserStorage(): void {
  purgeUnscopedUserStorage()
  quietly(() => {
    for (const key of Object.keys(localStorage)) {
      if (USER_LOCAL_PREFIXES.some((prefix) => key.startsWith(prefix))) localStorage.removeItem(key)
    }
  })
}

/** Ends the session in this window, whatever ended it. */
export function logout(): void {
  clearRetainedOperationIds()
  purgeUnscopedUserStorage()
  // A secret that moves another profile's data: the next user must not send it.
  clearHhAccountTransferToken()
  notifyServerStateEvent('session-reset')
}

/** Asks the server to revoke the token. Nobody waits: signing out must not depend on the network. */
export function serverLogout(): void {
  const auth = authHeader()
  if (!auth.startsWith('Bearer ')) return
  fetch(`${apiBase()}/auth/logout`, {
    method: 'POST',
    headers: { Authorization: auth },
    keepalive: true,
  }).catch(() => {})
}

/** An explicit sign-out. The revocation leaves first, while the token is there to authenticate it. */
export function userLogout(): void {
  serverLogout()
  purgeUserStorage()
  logout()
}
