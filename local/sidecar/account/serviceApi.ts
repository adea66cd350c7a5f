import { proxyFetch } from '../../../src/main/shell/proxyFetch'

/** An answer of the service, or null when there was none in time. */
export interface ServiceAnswer {
  status: number
  body: unknown
}

/** One call to the service's API, as the sidecar makes it: bounded, and never following a redirect. */
export async function callService(
  origin: string,
  path: string,
  options: { token: string; method?: 'GET' | 'POST'; body?: unknown; timeoutMs: number },
): Promise<ServiceAnswer | null> {
  const { token, method = 'GET', body, timeoutMs } = options
  try {
    const answer = await proxyFetch(`${origin}/api${path}`, {
      method,
      redirect: 'error',
      headers: {
        Authorization: `Bearer ${token}`,
        'X-Client-Platform': 'desktop',
        ...(body === undefined ? {} : { 'Content-Type': 'application/json' }),
      },
      body: body === undefined ? undefined : JSON.stringify(body),
      signal: AbortSignal.timeout(timeoutMs),
    })
    return { status: answer.status, body: await answer.json() }
  } catch {
    return null
  }
}
