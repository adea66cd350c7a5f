import type { Sidecar } from '../Sidecar'

const TOTAL_MB = 169.6
const STEP_MS = 300
const STEP_PERCENT = 3

/** The download of the browser that drives the job boards. */
export class BrowserInstall {
  readonly #sidecar: Sidecar
  #percent: number | null = null
  #failed = false
  /** Set by a test: the running download, or the next one, breaks off. */
  willFail = false

  constructor(sidecar: Sidecar) {
    this.#sidecar = sidecar
  }

  get chromium(): string {
    return this.#percent === null ? this.#sidecar.state.data.chromium : 'installing'
  }

  /** False when there is nothing to start: the browser is here, or on its way. */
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
