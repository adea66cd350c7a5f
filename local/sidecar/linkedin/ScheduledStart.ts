/*
 * Compares the local clock with the user's schedule every few seconds and hands the stored
 * parameters to the scheduler when weekday and minute match. The timer and `pretendNow` share
 * `check`, and `#lastMinute` keeps repeated checks within one minute from starting a second run.
 */
import type { Scheduler } from '../runs/Scheduler'
import type { Sidecar } from '../Sidecar'

const CHECK_MS = 5000

/** Starts the scheduled LinkedIn run. A start that was missed while the sidecar was off is skipped. */
export class ScheduledStart {
  readonly #sidecar: Sidecar
  readonly #scheduler: Scheduler
  #lastMinute = ''
  /** Set by tests. */
  #offsetMs = 0

  constructor(sidecar: Sidecar, scheduler: Scheduler) {
    this.#sidecar = sidecar
    this.#scheduler = scheduler
    setInterval(() => this.check(), CHECK_MS).unref()
  }

  pretendNow(now: number): void {
    this.#offsetMs = now - Date.now()
    this.check()
  }

  check(): void {
    const user = this.#sidecar.userOrNull
    const { enabled, time, days, params } = user?.schedule ?? {}
    const now = new Date(Date.now() + this.#offsetMs)
    const clock = [now.getHours(), now.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':')
    // `getDay` counts from Sunday, the schedule from Monday: Sunday becomes (0 + 6) % 7 = 6.
    const weekday = (now.getDay() + 6) % 7
    const minute = `${now.toDateString()} ${clock}`
    if (!enabled || !params || time !== clock || !days?.includes(weekday) || minute === this.#lastMinute)
      return
    // Noted before the session check, so a skipped start is not tried again within the same
    // minute.
    this.#lastMinute = minute
    if (!user?.sessions.includes('linkedin') || user.paused.includes('linkedin')) {
      console.error('the scheduled LinkedIn run was skipped: no session, or a pause')
      return
    }
    this.#scheduler.create('apply', 'linkedin', params)
  }
}
