import type { Pace } from './Pace'
import type { RunBrowser } from './RunBrowser'

/** What a run needs the user's help for. */
export type Need = 'captcha' | 'manual_submit'

/** Whether the user has helped, or closed the window instead. */
export type Outcome = 'done' | 'closed'

/** One step of a run. `message` and `progress` are shown while the step takes its time, `workMs`. */
export interface Step {
  message: string
  progress: number
  workMs: number
  /** The run waits until the user has done this. */
  needs?: Need
}

/** Yields the steps of a run and returns its stop reason. */
export type Program = Generator<Step, string, Outcome | undefined>

/** Progress in per cent. 100 is only for finished runs. */
export const progressAt = (done: number, total: number) =>
  Math.min(99, Math.round((done / Math.max(1, total)) * 100))

interface RunReporter {
  onStep(step: Step): void
  onNeed(need: Need, message: string): void
  onEnd(stopReason: string): void
}

const CANCEL_MS = 500

/** Carries out a program step by step. */
export class Run {
  readonly #program: Program
  readonly #reporter: RunReporter
  readonly #pace: Pace
  readonly #browser: RunBrowser
  #cancelTimer = () => {}
  #closeWindow = () => {}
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

  /** Starts the next step at once, unless the run waits for the user. */
  step(): void {
    if (!this.#need) this.#advance()
  }

  /** Interrupts the run until the user has helped. */
  ask(need: Need, message: string): void {
    if (this.#ended) return
    this.#cancelTimer()
    this.#need = need
    this.#reporter.onNeed(need, message)
    this.#closeWindow = this.#browser.ask(need, this)
  }

  /** Continues after the user has helped, or stops if they have closed the window. */
  settle(outcome: Outcome): void {
    if (!this.#need) return
    this.#need = null
    this.#closeWindow()
    if (outcome === 'closed') this.stop('browser_closed')
    else this.#advance(outcome)
  }

  /** Stops after a short delay, as a real browser does. */
  cancel(): void {
    this.#cancelTimer()
    setTimeout(() => this.stop('cancelled'), CANCEL_MS)
  }

  stop(reason: string): void {
    if (this.#ended) return
    this.#ended = true
    this.#cancelTimer()
    this.#need = null
    this.#closeWindow()
    this.showBrowser(false)
    this.#reporter.onEnd(reason)
  }

  #advance(outcome?: Outcome): void {
    if (this.#ended) return
    this.#cancelTimer()
    const { done, value } = this.#program.next(outcome)
    if (done) return this.stop(value)
    if (value.needs) return this.ask(value.needs, value.message)
    this.#browser.write(value.message)
    this.#reporter.onStep(value)
    this.#cancelTimer = this.#pace.after(value.workMs, () => this.#advance())
  }
}
