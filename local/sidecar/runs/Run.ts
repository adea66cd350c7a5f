import type { Pace } from './Pace'
import type { RunBrowser } from './RunBrowser'

/** What a run needs the user for, in the browser window. */
export type Need = 'captcha' | 'manual_submit'

/** What came of it: the user did it, or closed the window. */
export type Outcome = 'done' | 'closed'

/** One moment of a run: what the user reads, how far it is, and how long it then works in silence. */
export interface Beat {
  message: string
  progress: number
  workMs: number
  /** Goes on only when the user has done this. */
  needs?: Need
}

/** The work itself, moment by moment; it ends with the reason why it stopped. */
export type Program = Generator<Beat, string, Outcome | undefined>

/** A beat's progress in per cent; only the end of the run is all of it. */
export const progressAt = (done: number, total: number) =>
  Math.min(99, Math.round((done / Math.max(1, total)) * 100))

export interface RunReporter {
  onBeat(beat: Beat): void
  onNeed(need: Need, message: string): void
  onEnd(stopReason: string): void
}

const CANCEL_MS = 500

/** Carries a program through time. */
export class Run {
  readonly #program: Program
  readonly #reporter: RunReporter
  readonly #pace: Pace
  readonly #browser: RunBrowser
  #callOff = () => {}
  #takeAway = () => {}
  #need: Need | null = null
  #ended = false

  constructor(program: Program, reporter: RunReporter, pace: Pace, browser: RunBrowser) {
    this.#program = program
    this.#reporter = reporter
    this.#pace = pace
    this.#browser = browser
  }

  showBrowser(visible: boolean): void {
    this.#browser.show(visible, this)
  }

  /** Does the next piece of work at once; while the user is needed, nothing happens. */
  step(): void {
    if (!this.#need) this.#advance()
  }

  /** Interrupts the work until the user has helped. */
  ask(need: Need, message: string): void {
    if (this.#ended) return
    this.#callOff()
    this.#need = need
    this.#reporter.onNeed(need, message)
    this.#takeAway = this.#browser.ask(need, this)
  }

  /** The user has helped, or closed the window. */
  settle(outcome: Outcome): void {
    if (!this.#need) return
    this.#need = null
    this.#takeAway()
    if (outcome === 'closed') this.stop('browser_closed')
    else this.#advance(outcome)
  }

  /** Ends soon, as a browser that is asked to stop does. */
  cancel(): void {
    this.#callOff()
    setTimeout(() => this.stop('cancelled'), CANCEL_MS)
  }

  stop(reason: string): void {
    if (this.#ended) return
    this.#ended = true
    this.#callOff()
    this.#need = null
    this.#takeAway()
    this.showBrowser(false)
    this.#reporter.onEnd(reason)
  }

  #advance(outcome?: Outcome): void {
    if (this.#ended) return
    this.#callOff()
    const { done, value } = this.#program.next(outcome)
    if (done) return this.stop(value)
    if (value.needs) return this.ask(value.needs, value.message)
    this.#browser.write(value.message)
    this.#reporter.onBeat(value)
    this.#callOff = this.#pace.after(value.workMs, () => this.#advance())
  }
}
