import { vi } from 'vitest'

export interface RecordedCall {
  method: string
  /** Path and query, without the origin. */
  path: string
  headers: Headers
  /** Parsed, if it was JSON. */
  body: unknown
  init: RequestInit
}

type Answer = Response | object | Promise<Response | object>

/**
 * Replaces `fetch`, and returns a list of all calls. `answer` returns a response, or an object for a JSON answer. With
 * `HUNG` the call never ends, unless the caller aborts it.
 */
export function fakeService(answer: (call: RecordedCall) => Answer = () => ({})): RecordedCall[] {
  const calls: RecordedCall[] = []
  vi.stubGlobal('fetch', async (url: string, init: RequestInit = {}) => {
    const call: RecordedCall = {
      method: init.method ?? 'GET',
      path: url.replace(/^https?:\/\/[^/]+/, ''),
      headers: new Headers(init.headers),
      body: typeof init.body === 'string' ? (JSON.parse(init.body) as unknown) : init.body,
      init,
    }
    calls.push(call)
    const result = await Promise.race([answer(call), cancellation(init.signal)])
    return result instanceof Response ? result : json(result)
  })
  return calls
}

export function json(body: unknown, status = 200, headers: Record<string, string> = {}): Response {
  return new Response(JSON.stringify(body), {
    status,
    headers: { 'Content-Type': 'application/json', ...headers },
  })
}

export const HUNG = new Promise<never>(() => {})

function cancellation(signal: AbortSignal | null | undefined): Promise<never> {
  return new Promise((_, reject) => {
    const stop = () => reject(new DOMException('This operation was aborted', 'AbortError'))
    if (signal?.aborted) stop()
    else signal?.addEventListener('abort', stop, { once: true })
  })
}
