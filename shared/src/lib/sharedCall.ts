/**
 * Calls `start` only once at a time: while it runs, all callers get the same promise. After `forget` the next call
 * starts anew, and the one under way goes on.
 */
export function sharedCall<T>(start: () => Promise<T>) {
  let running: Promise<T> | undefined

  function call(): Promise<T> {
    if (running) return running
    const own = start().finally(() => {
      if (running === own) running = undefined
    })
    return (running = own)
  }
  return { call, forget: () => (running = undefined) }
}
