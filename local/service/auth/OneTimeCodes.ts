import { randomBytes } from 'node:crypto'
import type { Clock } from '../clock'

const LIFE_MS = 5 * 60 * 1000

/** Codes that the browser brings back from a finished sign-in. Each can be exchanged for a token once. */
export class OneTimeCodes {
  readonly #clock: Clock
  readonly #open = new Map<string, { personId: number; until: number }>()

  constructor(clock: Clock) {
    this.#clock = clock
  }

  make(personId: number): string {
    const code = randomBytes(24).toString('base64url')
    this.#open.set(code, { personId, until: this.#clock.now() + LIFE_MS })
    return code
  }

  take(code: string): number | null {
    const found = this.#open.get(code)
    this.#open.delete(code)
    return found && found.until > this.#clock.now() ? found.personId : null
  }
}
