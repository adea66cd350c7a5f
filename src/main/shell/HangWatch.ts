/** How often to check that the page responds, and after how many failed checks it counts as hanging. */
const INTERVAL = 5000
const MISSED = 3

/**
 * Detects a page that no longer responds. It counts timer ticks instead of comparing times, so there is no false
 * alarm when the computer wakes from sleep. After an alarm it starts counting again.
 */
export class HangWatch {
  private timer: NodeJS.Timeout | undefined
  private waiting = false
  private missed = 0
  private pauses = 0

  constructor(
    private readonly ping: () => Promise<unknown>,
    private readonly onHang: () => void,
  ) {}

  start(): void {
    this.timer ??= setInterval(() => this.tick(), INTERVAL).unref()
  }

  stop(): void {
    clearInterval(this.timer)
    this.timer = undefined
  }

  /** Stops counting, for example while a dialog blocks the page. Returns a function that resumes it. */
  pause(): () => void {
    this.pauses++
    return () => {
      this.pauses--
      this.missed = 0
    }
  }

  private tick(): void {
    if (this.pauses > 0) return
    if (!this.waiting) {
      this.waiting = true
      this.missed = 0
      const onResponse = () => {
        this.waiting = false
        this.missed = 0
      }
      this.ping().then(onResponse, onResponse)
      return
    }
    if (++this.missed < MISSED) return
    this.missed = 0
    this.onHang()
  }
}
