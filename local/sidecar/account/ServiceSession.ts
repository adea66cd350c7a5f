import { Refusal } from '../../shared/http'
import type { EventStream } from '../eventStream'
import { callService } from './serviceApi'

const RENEW_BEFORE_MS = 10 * 60_000
const WATCH_MS = 30_000
/** Short, because the window waits, and most of it works without the service. */
const CHECK_TIMEOUT_MS = 1000
const START_TIMEOUT_MS = 3000

interface Signed {
  jwt: string
  userId: number
}

/**
 * The service's sign-in token. It is never stored: the application sends it after each start, and the session renews it
 * before it expires.
 */
export class ServiceSession {
  readonly #origin: string
  readonly #events: EventStream
  /** Whether a task or run of the user is unfinished. The account can't be changed until then. */
  readonly #isWorking: () => boolean
  #signed: Signed | null = null
  /** The user whose session has expired, until the next sign-in or sign-out. */
  #expired: number | null = null

  constructor(origin: string, events: EventStream, isWorking: () => boolean) {
    this.#origin = origin
    this.#events = events
    this.#isWorking = isWorking
    setInterval(() => void this.keepFresh(), WATCH_MS).unref()
  }

  get userId(): number | null {
    return this.#signed?.userId ?? null
  }

  /** Like `userId`, but also after the session has expired. */
  get ownerId(): number | null {
    return this.userId ?? this.#expired
  }

  get answer() {
    return { has_token: this.#signed !== null, user_id: this.userId, jwt: this.#signed?.jwt ?? null }
  }

  /** Takes a token unless the service rejects it. While the service is down or busy, the token is taken unchecked. */
  async signIn(jwt: string): Promise<void> {
    const me = await this.#call('/auth/me', jwt, CHECK_TIMEOUT_MS)
    const isRejected = me?.status === 401 || me?.status === 403
    const userId = isRejected ? null : (userIdOf(me?.body) ?? ownerOf(jwt))
    if (!userId) throw new Refusal(401, { detail: 'token_rejected' })
    if (this.#signed && this.#signed.userId !== userId) this.#requireRest()
    this.#signed = { jwt, userId }
    this.#expired = null
  }

  signOut(): void {
    this.#requireRest()
    this.#signed = this.#expired = null
  }

  /** Returns the token, or throws a 401 without one. */
  token(): string {
    if (!this.#signed) throw new Refusal(401, { detail: 'auth_required' })
    return this.#signed.jwt
  }

  /** Throws a 409 unless the service confirms the sign-in. */
  async confirm(): Promise<void> {
    const me = await this.#call('/auth/me', this.token(), START_TIMEOUT_MS)
    if (me?.status === 401) {
      this.lose()
      throw new Refusal(409, { detail: 'auth_required' })
    }
    if (me?.status !== 200) throw new Refusal(409, { detail: 'server_error' })
  }

  /** Renews the token when it expires soon, or always when `now` is true. */
  async keepFresh(now = false): Promise<void> {
    const signed = this.#signed
    if (!signed || (!now && expiryOf(signed.jwt) - Date.now() > RENEW_BEFORE_MS)) return
    const answer = await this.#call('/auth/refresh', signed.jwt, CHECK_TIMEOUT_MS, 'POST')
    if (this.#signed !== signed || !answer) return
    const { token } = (answer.body ?? {}) as { token?: unknown }
    if (answer.status === 200 && typeof token === 'string') {
      this.#signed = { ...signed, jwt: token }
      this.#events.send({ type: 'jwt_refreshed' })
    } else if (answer.status === 401) {
      this.lose()
    }
  }

  /** Drops an invalid token. The window then asks the user to sign in again. */
  lose(): void {
    this.#expired = this.ownerId
    this.#signed = null
    this.#events.send({ type: 'auth_required' })
  }

  #requireRest(): void {
    if (this.#isWorking()) throw new Refusal(409, { detail: 'tasks_unfinished' })
  }

  #call(path: string, token: string, timeoutMs: number, method: 'GET' | 'POST' = 'GET') {
    return callService(this.#origin, path, { token, method, timeoutMs })
  }
}

function userIdOf(me: unknown): number | null {
  const id = (me as { user_id?: unknown } | undefined)?.user_id
  return Number.isSafeInteger(id) && (id as number) > 0 ? (id as number) : null
}

function payloadOf(jwt: string): Record<string, unknown> {
  try {
    return JSON.parse(Buffer.from(jwt.split('.')[1] ?? '', 'base64url').toString()) as Record<string, unknown>
  } catch {
    return {}
  }
}

const ownerOf = (jwt: string) => userIdOf({ user_id: Number(payloadOf(jwt).sub) })

const expiryOf = (jwt: string) => Number(payloadOf(jwt).exp ?? Infinity) * 1000
