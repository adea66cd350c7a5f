import { request, type RequestOptions } from 'node:http'
import { proxyFetch } from '../../../src/main/shell/proxyFetch'
import { readBytes } from '../../shared/http'

/** An answer of the service. */
interface ServiceAnswer {
  status: number
  body: unknown
}

interface CallOptions {
  token?: string
  method?: 'GET' | 'POST'
  body?: unknown
  timeoutMs: number
}

/** Calls the service's API. Returns null when no JSON answer arrives in time. Redirects are not followed. */
export async function callService(
  origin: string,
  path: string,
  { token, method = 'GET', body, timeoutMs }: CallOptions,
): Promise<ServiceAnswer | null> {
  const url = `${origin}/api${path}`
  const init = {
    method,
    headers: {
      'X-Client-Platform': 'desktop',
      ...(token ? { Authorization: `Bearer ${token}` } : {}),
      ...(body === undefined ? {} : { 'Content-Type': 'application/json' }),
    },
    body: body === undefined ? undefined : JSON.stringify(body),
    signal: AbortSignal.timeout(timeoutMs),
  }
  try {
    if (origin.startsWith('http://127.0.0.1:')) return await callLocally(url, init)
    const answer = await proxyFetch(url, { ...init, redirect: 'error' })
    return { status: answer.status, body: await answer.json() }
  } catch {
    return null
  }
}

/** Avoids `fetch`, whose first call takes long to load, while the starting window waits for an answer. */
function callLocally(
  url: string,
  { body, ...options }: RequestOptions & { body?: string },
): Promise<ServiceAnswer> {
  return new Promise((resolve, reject) => {
    request(url, options, (answer) => {
      const read = async () => ({
        status: answer.statusCode ?? 0,
        body: JSON.parse((await readBytes(answer)).toString()) as unknown,
      })
      read().then(resolve, reject)
    })
      .on('error', reject)
      .end(body)
  })
}
