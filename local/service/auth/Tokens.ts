/*
 * Issues and checks JWTs signed with HMAC-SHA256. A token carries its own user and expiry, so
 * nothing is stored for it when it is issued. Only the ids of revoked tokens are kept, in memory,
 * and a new instance starts without them.
 */
import { createHmac, randomUUID, timingSafeEqual } from 'node:crypto'
import type { Clock } from '../clock'

const DAY_SECONDS = 24 * 60 * 60
/**
 * Runs while the module loads, which works because `encode` is a hoisted function declaration; as
 * a `const` further down it would throw here.
 */
const HEADER = encode({ alg: 'HS256', typ: 'JWT' })

interface Payload {
  sub: string
  iat: number
  exp: number
  jti: string
}

type Verdict = { personId: number } | { refused: 'token_expired' | 'token_revoked' | 'token_invalid' }

/** Sign-in tokens. They are signed, valid for a day, and can be revoked one by one. */
export class Tokens {
  readonly #key: Buffer
  readonly #clock: Clock
  readonly #revoked = new Set<string>()

  constructor(key: Buffer, clock: Clock) {
    this.#key = key
    this.#clock = clock
  }

  issue(personId: number, lifeSeconds = DAY_SECONDS): string {
    const iat = Math.floor(this.#clock.now() / 1000)
    const payload: Payload = { sub: String(personId), iat, exp: iat + lifeSeconds, jti: randomUUID() }
    const signed = `${HEADER}.${encode(payload)}`
    return `${signed}.${this.#sign(signed)}`
  }

  check(token: string): Verdict {
    const payload = this.#read(token)
    if (!payload) return { refused: 'token_invalid' }
    // `exp` is in seconds and the clock in milliseconds. A token is refused from the very moment
    // of its expiry.
    if (payload.exp * 1000 <= this.#clock.now()) return { refused: 'token_expired' }
    if (this.#revoked.has(payload.jti)) return { refused: 'token_revoked' }
    return { personId: Number(payload.sub) }
  }

  revoke(token: string): void {
    const payload = this.#read(token)
    if (payload) this.#revoked.add(payload.jti)
  }

  #read(token: string): Payload | null {
    const [header, payload, signature, ...rest] = token.split('.')
    if (!header || !payload || !signature || rest.length) return null
    const expected = Buffer.from(this.#sign(`${header}.${payload}`))
    const given = Buffer.from(signature)
    // `timingSafeEqual` throws on buffers of different lengths, so the lengths are compared first.
    // The payload is parsed only after the signature matches.
    if (given.length !== expected.length || !timingSafeEqual(given, expected)) return null
    return JSON.parse(Buffer.from(payload, 'base64url').toString()) as Payload
  }

  #sign(text: string): string {
    return createHmac('sha256', this.#key).update(text).digest('base64url')
  }
}

function encode(value: object): string {
  return Buffer.from(JSON.stringify(value)).toString('base64url')
}
