import { vi } from 'vitest'
import type { DesktopBridge, SidecarEvent, SidecarInfo } from '../../src/bridge/channels'
import type { RawTask, SidecarStreamEvent } from '../../src/renderer/lib/SidecarClient'
import { fakeService, json, type RecordedCall } from './fakeService'

type Reply = (call: RecordedCall) => Response | object | Promise<Response | object>

export const refusal = (status: number, detail?: string) => json(detail ? { detail } : {}, status)

/** Makes a sign-in token of an account, valid for a day. Different `mark`s give different tokens. */
export function jwtOf(account: string, mark = '', exp = 4e9): string {
  const payload = btoa(JSON.stringify({ sub: account, iat: exp - 86_400, exp, mark }))
  return `head.${payload}.sign`
}

/**
 * Replaces the host's bridge and the sidecar with its event stream. `on` has the answers by "METHOD /path", without the
 * query. All other requests get an empty object.
 */
class FakeSidecar {
  /** The host's sign-in token. The sidecar's is `jwt`. */
  hostToken: string | null
  jwt: string | null
  tasks: RawTask[] = []

  readonly on: Record<string, Reply> = {
    'GET /health': () => ({ ok: true, running: false }),
    'POST /auth/refresh': () => ({ has_token: this.jwt !== null, user_id: ownerOf(this.jwt), jwt: this.jwt }),
    'POST /auth/token': ({ body }) => {
      this.jwt = (body as { jwt: string }).jwt
      return {}
    },
    'GET /tasks': () => ({ ok: true, tasks: this.tasks, max_parallel: 2 }),
    'GET /filters': () => json(null),
    'GET /run/settings': () => json(null),
    'GET /events': ({ path, init }) => {
      const body = new ReadableStream<Uint8Array>({
        start: (stream) => {
          this.#streams.set(path, stream)
          init.signal?.addEventListener('abort', () => this.#streams.delete(path))
        },
      })
      return new Response(body)
    },
  }
  readonly calls = fakeService((call) => {
    const reply = this.on[`${call.method} ${call.path.replace(/\?.*/, '')}`]
    return reply ? reply(call) : {}
  })

  readonly bridge: { -readonly [K in keyof DesktopBridge]?: DesktopBridge[K] } = {
    getSidecar: () => (this.#info ? Promise.resolve(this.#info) : Promise.reject(new Error('not ready'))),
    getToken: () => Promise.resolve(this.hostToken),
    setToken: (jwt, expected) => {
      if (expected !== undefined && expected !== this.hostToken) {
        return Promise.reject(new Error('auth_session_changed'))
      }
      this.hostToken = jwt
      return Promise.resolve()
    },
    clearToken: () => {
      this.hostToken = null
      return Promise.resolve()
    },
    getResume: () => Promise.resolve(null),
    clearResume: () => Promise.resolve(null),
    onSidecarEvent: (listener) => {
      this.#listeners.add(listener)
      return () => void this.#listeners.delete(listener)
    },
  }
  readonly #listeners = new Set<(event: SidecarEvent) => void>()
  readonly #streams = new Map<string, ReadableStreamDefaultController<Uint8Array>>()
  #info: SidecarInfo | null = { port: 4801, token: 'first' }

  constructor(token: string | null) {
    this.hostToken = this.jwt = token
  }

  get info(): SidecarInfo {
    if (!this.#info) throw new Error('The sidecar is stopped.')
    return this.#info
  }

  /** The paths of the open event streams. */
  get streams(): string[] {
    return [...this.#streams.keys()]
  }

  emit(...events: SidecarStreamEvent[]): void {
    const text = events.map((event) => `data: ${JSON.stringify(event)}\n\n`).join('')
    for (const stream of this.#streams.values()) stream.enqueue(new TextEncoder().encode(text))
  }

  /** Ends the sidecar: its event streams break, and the host has no sidecar. */
  stop(): void {
    this.#info = null
    for (const stream of this.#streams.values()) stream.error(new Error('broken'))
    this.#streams.clear()
  }

  /** Starts it again, with a new port and a new token. */
  start(): void {
    this.#info = { port: 4802, token: 'second' }
    for (const listener of this.#listeners) listener({ state: 'ready', reason: 'ready', info: this.#info })
  }

  /** The bodies of all requests to "METHOD /path?query". */
  sent(address: string): unknown[] {
    return this.calls.filter(({ method, path }) => `${method} ${path}` === address).map(({ body }) => body)
  }
}

const ownerOf = (jwt: string | null) =>
  jwt && (JSON.parse(atob(jwt.split('.')[1] ?? '')) as { sub: string }).sub

export function fakeSidecar(token: string | null = jwtOf('42')): FakeSidecar {
  const sidecar = new FakeSidecar(token)
  vi.stubGlobal('desktop', sidecar.bridge)
  return sidecar
}
