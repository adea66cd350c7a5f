import { refuse } from '../body'
import type { Sidecar } from '../Sidecar'
import { isUnfinished } from '../state/UserState'
import { Run } from './Run'
import { RunBrowser } from './RunBrowser'
import type { Work } from './runWork'

/**
 * The one run at a time from before the scheduler. Review runs still go this way, and every run does when the
 * window finds no scheduler. Its events carry no task id.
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

  /** Refused while anything else needs the browser, waiting tasks included. */
  requireFree(): void {
    if (this.#sidecar.browserUse || this.#sidecar.user.tasks.some(isUnfinished))
      throw refuse(409, 'run_active')
  }

  start(work: Work): void {
    this.requireFree()
    const { user, events, pace, windows } = this.#sidecar
    this.#sidecar.browserUse = 'run'
    let progress = 0
    // Stored as a failure until the run ends, so that a restart in between leaves a result.
    const keepResult = () => {
      user.lastResult = work.result('error')
      this.#sidecar.save()
    }
    keepResult()
    const run = new Run(
      work.program,
      {
        onBeat: (beat) => {
          progress = beat.progress
          keepResult()
          events.send({
            type: 'progress',
            state: 'running',
            message: beat.message,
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
    // The window learns of the run from the answer to its start, so the first event comes after it.
    setTimeout(() => run.step())
  }

  cancel(): void {
    this.#run?.cancel()
  }
}
