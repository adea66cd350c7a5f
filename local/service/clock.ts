import { setTimeout as sleep } from 'node:timers/promises'

const LOOK_AGAIN_MS = 50

/** The system's time plus an offset that tests can set. */
export class Clock {
  offsetMs = 0

  now(): number {
    return Date.now() + this.offsetMs
  }

  /** Resolves after `ms` on this clock, or as soon as `until` returns true. Moving the clock forward ends the pause. */
  async pause(ms: number, until: () => boolean = () => false): Promise<void> {
    const end = this.now() + ms
    while (this.now() < end && !until()) await sleep(Math.min(LOOK_AGAIN_MS, end - this.now()))
  }
}
