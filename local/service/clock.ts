import { setTimeout as sleep } from 'node:timers/promises'

const LOOK_AGAIN_MS = 50

/** The service's time: the machine's, moved by an offset that tests set. */
export class Clock {
  offsetMs = 0

  now(): number {
    return Date.now() + this.offsetMs
  }

  /** Ends after `ms` of this clock, so that a moved clock ends it at once, or as soon as `until` holds. */
  async pause(ms: number, until: () => boolean = () => false): Promise<void> {
    const end = this.now() + ms
    while (this.now() < end && !until()) await sleep(Math.min(LOOK_AGAIN_MS, end - this.now()))
  }
}
