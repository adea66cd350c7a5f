import { randomBytes, randomInt } from 'node:crypto'
import type { Clock } from '../clock'

export const DEVICE_POLL_SECONDS = 2
export const DEVICE_LIFE_SECONDS = 600

/** Without characters that look alike, such as 0 and O. */
const ALPHABET = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'

interface DeviceCode {
  userCode: string
  until: number
  polledAt: number
  state: 'waiting' | 'approved' | 'declined'
  personId: number | null
}

type DevicePoll =
  | { status: 'pending' }
  | { status: 'slow_down' }
  | { status: 'expired' }
  | { status: 'approved'; personId: number }

/** Device sign-ins. Each has a device code, with which the application polls, and a user code, which the user confirms. */
export class DeviceCodes {
  readonly #clock: Clock
  readonly #open = new Map<string, DeviceCode>()

  constructor(clock: Clock) {
    this.#clock = clock
  }

  start(): { deviceCode: string; userCode: string } {
    const deviceCode = randomBytes(32).toString('base64url')
    const userCode = Array.from({ length: 6 }, () => ALPHABET[randomInt(ALPHABET.length)]).join('')
    const until = this.#clock.now() + DEVICE_LIFE_SECONDS * 1000
    this.#open.set(deviceCode, { userCode, until, polledAt: 0, state: 'waiting', personId: null })
    return { deviceCode, userCode }
  }

  /** Returns an approval only once. Unknown codes count as expired. */
  poll(deviceCode: string): DevicePoll {
    const code = this.#open.get(deviceCode)
    const now = this.#clock.now()
    if (!code || code.until <= now || code.state === 'declined') {
      this.#open.delete(deviceCode)
      return { status: 'expired' }
    }
    if (code.personId !== null) {
      this.#open.delete(deviceCode)
      return { status: 'approved', personId: code.personId }
    }
    const tooSoon = now - code.polledAt < DEVICE_POLL_SECONDS * 500
    code.polledAt = now
    return { status: tooSoon ? 'slow_down' : 'pending' }
  }

  /** The newest user code that is not confirmed yet. */
  get newestUserCode(): string | null {
    return [...this.#open.values()].filter((code) => this.#waits(code)).at(-1)?.userCode ?? null
  }

  /** Approves a code for a user, or declines it when `personId` is null. Returns false when no such code is waiting. */
  decide(userCode: string, personId: number | null): boolean {
    const typed = userCode.replaceAll(/[\s-]/g, '').toUpperCase()
    const code = [...this.#open.values()].find((open) => open.userCode === typed && this.#waits(open))
    if (!code) return false
    code.state = personId === null ? 'declined' : 'approved'
    code.personId = personId
    return true
  }

  #waits(code: DeviceCode): boolean {
    return code.state === 'waiting' && code.until > this.#clock.now()
  }
}
