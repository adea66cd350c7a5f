/**
 * Callers that come while `start` is still running share its promise; the next one after that starts anew.
 * `forget` lets the next caller start anew at once, without cancelling anything.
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
