/** How often the page is asked for a sign of life, and how many missed ones make it hang. */
const INTERVAL = 5000
const MISSED = 3

/**
 * Notices a page that no longer answers. It counts its own ticks rather than the time, so that a computer that slept
 * doesn't make the page look hung. After the notice it starts counting again.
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

  /** While a question is open, silence means nothing. Answers how to go on. */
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
      const answered = () => {
        this.waiting = false
        this.missed = 0
      }
      this.ping().then(answered, answered)
      return
    }
    if (++this.missed < MISSED) return
    this.missed = 0
    this.onHang()
  }
}
