interface Wait {
  ms: number
  act: () => void
  timer?: NodeJS.Timeout
}

/** Timers for simulated work. `speed` makes all of them faster or slower; 0 stops them. */
export class Pace {
  readonly #waits = new Set<Wait>()
  #speed: number

  constructor(speed: number) {
    this.#speed = speed
  }

  get speed(): number {
    return this.#speed
  }

  set speed(speed: number) {
    this.#speed = speed
    for (const wait of this.#waits) this.#arm(wait)
  }

  /** Calls `act` after `ms` at normal speed. Returns a function that cancels it. */
  after(ms: number, act: () => void): () => void {
    const wait: Wait = { ms, act }
    this.#waits.add(wait)
    this.#arm(wait)
    return () => {
      clearTimeout(wait.timer)
      this.#waits.delete(wait)
    }
  }

  #arm(wait: Wait): void {
    clearTimeout(wait.timer)
    if (this.#speed <= 0) return
    wait.timer = setTimeout(() => {
      this.#waits.delete(wait)
      wait.act()
    }, wait.ms / this.#speed)
  }
}
