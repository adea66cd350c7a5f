import { API_ORIGIN } from './apiOrigin'

/** The page has only one button, so it can't wait forever. */
const TIMEOUT_MS = 30_000

/**
 * Exchanges the one-time code of a sign-in through the browser for a token. It doesn't go through the service's client,
 * for which a refused code would be the end of the user's session.
 */
export async function exchangeCode(code: string): Promise<{ token: string }> {
  const answer = await fetch(`${API_ORIGIN}/api/auth/exchange-code`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ code }),
    signal: AbortSignal.timeout(TIMEOUT_MS),
  })
  if (!answer.ok) throw new Error(`the code was refused with ${answer.status}`)
  return (await answer.json()) as { token: string }
}
