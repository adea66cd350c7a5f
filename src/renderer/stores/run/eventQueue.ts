/** How often a burst reaches the interface, and how much of a frame it may take. */
const INTERVAL_MS = 16
const BUDGET_MS = 8

/**
 * Applies events one by one and in order. A single event is applied at once. Those of a burst are gathered, so
 * that the interface is drawn once for many of them and stays usable meanwhile.
 */
export function createEventQueue<T>(apply: (event: T) => void) {
  let waiting: T[] = []
  let timer: ReturnType<typeof setTimeout> | undefined
  let lastRun = -Infinity

  function applyFor(budget: number): void {
    clearTimeout(timer)
    timer = undefined
    const events = waiting
    const began = performance.now()
    let applied = 0
    for (const event of events) {
      apply(event)
      applied++
      if (performance.now() - began >= budget) break
    }
    // An event may have led to a reset, which has dropped the rest.
    if (waiting === events) waiting = events.slice(applied)
    lastRun = performance.now()
    if (waiting.length > 0) timer = setTimeout(applyFor, INTERVAL_MS, BUDGET_MS)
  }

  return {
    push(event: T): void {
      waiting.push(event)
      const rest = lastRun + INTERVAL_MS - performance.now()
      // A hidden window draws nothing, and its timers are slow.
      if (document.hidden) applyFor(Infinity)
      else if (timer === undefined && rest <= 0) applyFor(BUDGET_MS)
      else timer ??= setTimeout(applyFor, rest, BUDGET_MS)
    },
    /** Applies whatever still waits. */
    flush(): void {
      applyFor(Infinity)
    },
    /** Drops whatever still waits. */
    clear(): void {
      clearTimeout(timer)
      timer = undefined
      waiting = []
      lastRun = -Infinity
    },
  }
}
