import { setTimeout as pause } from 'node:timers/promises'

/** Time limit of one request. The start must not wait for a service that doesn't respond. */
const TRY_TIMEOUT_MS = 5000

const PAUSES_MS = [300, 800]

/** Returns the account id in a response of `GET /api/auth/me`, or null if there is no valid one. */
export function accountIdFromAuthMe(value: unknown): string | null {
  if (typeof value !== 'object' || value === null || !('user_id' in value)) return null
  const { user_id: id } = value
  return typeof id === 'number' && Number.isSafeInteger(id) && id > 0 ? String(id) : null
}

export type TokenOwnerValidator = (token: string) => Promise<string | null>

interface ValidatorOptions {
  attempts?: number
  sleep?: (ms: number) => Promise<unknown>
}

/**
 * Returns a function that asks the server which account a token belongs to. If the server rejects the token, the
 * result is null; a failed request is repeated. Redirects count as failures, since they could send the token to
 * another server.
 */
export function createTokenOwnerValidator(
  apiOrigin: string,
  fetcher: typeof fetch,
  { attempts = 3, sleep = pause }: ValidatorOptions = {},
): TokenOwnerValidator {
  return async (token) => {
    for (let attempt = 0; attempt < attempts; attempt++) {
      if (attempt > 0) await sleep(PAUSES_MS[attempt - 1] ?? PAUSES_MS.at(-1) ?? 0)
      try {
        const response = await fetcher(new URL('/api/auth/me', apiOrigin), {
          headers: { Authorization: `Bearer ${token}`, 'X-Client-Platform': 'desktop' },
          redirect: 'error',
          signal: AbortSignal.timeout(TRY_TIMEOUT_MS),
        })
        return response.ok ? accountIdFromAuthMe(await response.json()) : null
      } catch {
        // the next attempt may succeed
      }
    }
    return null
  }
}
