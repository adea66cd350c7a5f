import { setTimeout as pause } from 'node:timers/promises'

/** How long one question to the server may take; a silent service must not hold up the start. */
const TRY_TIMEOUT_MS = 5000

const PAUSES_MS = [300, 800]

/** The account that an answer of `GET /api/auth/me` names; null for anything but a proper user id. */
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
 * Asks the server whose token it is. A refusal is a verdict; silence or a broken answer is tried again. The token
 * follows no redirect, which could lead to another server.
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
        const answer = await fetcher(new URL('/api/auth/me', apiOrigin), {
          headers: { Authorization: `Bearer ${token}`, 'X-Client-Platform': 'desktop' },
          redirect: 'error',
          signal: AbortSignal.timeout(TRY_TIMEOUT_MS),
        })
        return answer.ok ? accountIdFromAuthMe(await answer.json()) : null
      } catch {
        // the next try may get through
      }
    }
    return null
  }
}
