export type AbortCause = 'aborted' | 'timeout'

interface LinkedAbort {
  signal: AbortSignal
  /** Why the request was stopped; undefined if it wasn't. */
  cause(): AbortCause | undefined
  /** Begins the time limit again, for an answer that is still arriving. */
  restartTimer(): void
  /** Ends the time limit. The caller can still cancel. */
  stopTimer(): void
  /** Ends the time limit and removes the listener from the caller's signal, which may exist much longer. */
  release(): void
}

/** Combines the caller's signal and a time limit. 0 means no limit. */
export function linkAbort(callerSignal: AbortSignal | null | undefined, timeoutMs: number): LinkedAbort {
  const controller = new AbortController()
  let timedOut = false
  let timer: ReturnType<typeof setTimeout> | undefined
  const restartTimer = () => {
    clearTimeout(timer)
    if (timeoutMs <= 0) return
    timer = setTimeout(() => {
      timedOut = true
      controller.abort()
    }, timeoutMs)
  }
  restartTimer()
  const abort = () => controller.abort()
  if (callerSignal?.aborted) abort()
  else callerSignal?.addEventListener('abort', abort, { once: true })

  return {
    signal: controller.signal,
    cause() {
      if (callerSignal?.aborted) return 'aborted'
      if (timedOut) return 'timeout'
      return controller.signal.aborted ? 'aborted' : undefined
    },
    restartTimer,
    stopTimer: () => clearTimeout(timer),
    release() {
      clearTimeout(timer)
      callerSignal?.removeEventListener('abort', abort)
    },
  }
}
