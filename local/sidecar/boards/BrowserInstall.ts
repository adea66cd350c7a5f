import type { Sidecar } from '../Sidecar'

const TOTAL_MB = 169.6
const STEP_MS = 300
const STEP_PERCENT = 3

/** Simulates the download of the browser that works on the job boards. */
export class BrowserInstall {
  readonly #sidecar: Sidecar
  #percent: number | null = null
  #failed = false
  /** Set by tests: the current or next download fails. */
  willFail = false

  constructor(sidecar: Sidecar) {
    this.#sidecar = sidecar
  }

  get chromium(): string {
    return this.#percent === null ? this.#sidecar.state.data.chromium : 'installing'
  }

  /** Starts the download. Returns false when the browser is installed or already being downloaded. */
  start(): boolean {
    if (this.chromium !== 'missing') return false
    this.#percent = 0
    this.#failed = false
    this.#sidecar.pace.after(STEP_MS, () => this.#advance())
    return true
  }

  get status() {
    const { chromium } = this
    if (this.#percent !== null) {
      return { state: 'running', progress: { percent: this.#percent, total_mb: TOTAL_MB }, chromium }
    }
    return { state: this.#failed ? 'error' : chromium === 'installed' ? 'done' : 'idle', chromium }
  }

  #advance(): void {
    const percent = (this.#percent ?? 0) + STEP_PERCENT
    if (percent < 100 && !this.willFail) {
      this.#percent = percent
      this.#sidecar.pace.after(STEP_MS, () => this.#advance())
      return
    }
    this.#percent = null
    this.#failed = this.willFail
    this.willFail = false
    if (!this.#failed) this.#sidecar.state.data.chromium = 'installed'
    this.#sidecar.save()
  }
}
