export type AbortCause = 'aborted' | 'timeout'

export interface LinkedAbort {
  signal: AbortSignal
  /** Why the call was stopped; none when it failed by itself. */
  cause(): AbortCause | undefined
  /** Stops only the clock; the caller can still cancel. */
  stopTimer(): void
  /** Stops the clock and lets go of the caller's signal, which may outlive thousands of calls. */
  release(): void
}

/** Joins the caller's cancellation and a time limit into the one signal of a call; 0 means no limit. */
export function linkAbort(callerSignal: AbortSignal | null | undefined, timeoutMs: number): LinkedAbort {
  const controller = new AbortController()
  let timedOut = false
  const timer =
    timeoutMs > 0
      ? setTimeout(() => {
          timedOut = true
          controller.abort()
        }, timeoutMs)
      : undefined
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
    stopTimer: () => clearTimeout(timer),
    release() {
      clearTimeout(timer)
      callerSignal?.removeEventListener('abort', abort)
    },
  }
}
