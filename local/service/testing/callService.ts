/*
 * Starts a real service for a test and returns it with two helpers that talk to it over HTTP. The
 * token is fetched once at the start, and call() sends it with each request, while control()
 * reaches the control paths without it.
 */
import { createService, type RunningService } from '../createService'

export interface Answer {
  status: number
  headers: Headers
  // Each test checks the fields that it expects.
  body: Record<string, unknown>
}

export type TestService = Awaited<ReturnType<typeof startTestService>>

/** Starts a service for a test, and calls it as the application's window does. */
export async function startTestService(scenario?: string) {
  const service: RunningService = await createService({ scenario })
  const origin = `http://127.0.0.1:${service.port}`
  const { token } = (await (await fetch(`${origin}/__control/token`)).json()) as { token: string }

  // The caller's headers are spread last and so replace the defaults. A test that sends
  // URLSearchParams has to pass its own 'Content-Type', or the JSON one stays.
  async function call(
    address: string,
    body?: unknown,
    headers: Record<string, string> = {},
  ): Promise<Answer> {
    // Takes "GET /skill-tests" apart at the space, so a path must have its own spaces encoded.
    const [method, path] = address.split(' ')
    const response = await fetch(`${origin}${path}`, {
      method,
      redirect: 'manual',
      headers: {
        'Content-Type': 'application/json',
        'X-Client-Platform': 'desktop',
        'X-Client-Version': '1.1.24',
        Authorization: `Bearer ${token}`,
        ...headers,
      },
      body: body === undefined ? undefined : body instanceof URLSearchParams ? body : JSON.stringify(body),
    })
    // Read as text first, because a body can be read only once; an answer that is not JSON then
    // arrives as { text }.
    const text = await response.text()
    const json = response.headers.get('content-type')?.startsWith('application/json')
    return {
      status: response.status,
      headers: response.headers,
      body: (json ? JSON.parse(text) : { text }) as Record<string, unknown>,
    }
  }
  /** Sends one of the commands that `control.ts` lists. */
  async function control(path: string, body?: unknown): Promise<Record<string, unknown>> {
    // Without a body this is a GET, and JSON.stringify(undefined) sends nothing. Pass {} to POST
    // without data.
    const response = await fetch(`${origin}/__control${path}`, {
      method: body === undefined ? 'GET' : 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    })
    return (await response.json()) as Record<string, unknown>
  }
  return { ...service, origin, token, call, control }
}
