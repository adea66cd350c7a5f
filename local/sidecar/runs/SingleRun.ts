import { refuse } from '../body'
import type { Sidecar } from '../Sidecar'
import { isUnfinished } from '../state/UserState'
import { Run } from './Run'
import { RunBrowser } from './RunBrowser'
import type { Work } from './runWork'

/**
 * A run outside the scheduler, one at a time. Review runs use it, and all runs of windows that don't know the scheduler.
 * Its events have no `task_id`.
 */
export class SingleRun {
  readonly #sidecar: Sidecar
  readonly #onFree: () => void
  #run: Run | null = null

  constructor(sidecar: Sidecar, onFree: () => void) {
    this.#sidecar = sidecar
    this.#onFree = onFree
  }

  get current(): Run | null {
    return this.#run
  }

  /** Throws a 409 while anything uses the browser or waits for it. */
  requireFree(): void {
    if (this.#sidecar.browserUse || this.#sidecar.user.tasks.some(isUnfinished))
      throw refuse(409, 'run_active')
  }

  start(work: Work): void {
    this.requireFree()
    const { user, events, pace, windows } = this.#sidecar
    this.#sidecar.browserUse = 'run'
    let progress = 0
    // Stored as a failure until the run ends: this is the result if the sidecar ends before.
    const keepResult = () => {
      user.lastResult = work.result('error')
      this.#sidecar.save()
    }
    keepResult()
    const run = new Run(
      work.program,
      {
        onStep: (step) => {
          progress = step.progress
          keepResult()
          events.send({
            type: 'progress',
            state: 'running',
            message: step.message,
            progress,
            stats: work.stats(),
          })
        },
        onNeed: (need, message) => {
          if (need === 'captcha') {
            events.send({ type: 'progress', state: need, message, progress, stats: work.stats() })
          }
          events.send({ type: need, message })
        },
        onEnd: (stopReason) => {
          this.#run = null
          this.#sidecar.browserUse = null
          user.lastResult = work.result(stopReason)
          if (stopReason !== 'cancelled') progress = 100
          const fields = { state: 'done', progress, stats: work.stats(), result: user.lastResult }
          events.send({ type: 'run_finished', ...fields })
          this.#sidecar.save()
          this.#onFree()
        },
      },
      pace,
      new RunBrowser(windows, 'Отклики'),
    )
    this.#run = run
    run.showBrowser(user.runSettings.show_browser)
    // The answer to the start must reach the window before the first event.
    setTimeout(() => run.step())
  }

  cancel(): void {
    this.#run?.cancel()
  }
}
