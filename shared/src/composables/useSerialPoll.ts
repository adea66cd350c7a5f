import { getCurrentScope, onScopeDispose, readonly, ref } from 'vue'
import { isCancellation } from '@shared/lib/isCancellation'

export const DEFAULT_ERROR_THRESHOLD = 5
export const DEFAULT_BACKOFF_BASE_MS = 1000
export const DEFAULT_BACKOFF_MAX_MS = 30_000

/** Why polling stopped. The caller of `stop` may pass a reason of its own. */
export type PollStopReason = 'done' | 'deadline' | 'failed' | 'manual' | 'disposed' | (string & {})

export interface SerialPollOptions {
  /** Pause between the end of a successful poll and the start of the next. */
  intervalMs: number
  /** Whether the first poll starts at once, or after `intervalMs`. */
  immediate?: boolean
  /** No new poll starts later than this after `start`. A poll under way may still finish. */
  deadlineMs?: number
  /** Polling stops after this many failures in a row; `Infinity` is allowed. */
  errorThreshold?: number
  backoffBaseMs?: number
  backoffMaxMs?: number
  onError?: (error: unknown, failures: number) => void
  onStop?: (reason: PollStopReason) => void
  /** Replaces `Math.random` in tests. It varies the delay after a failure. */
  random?: () => number
}

/**
 * Polls at intervals, with only one request at a time. After a failure the delay grows. `tick` returns true to stop, and
 * should pass its signal to the request.
 */
export function useSerialPoll(tick: (signal: AbortSignal) => Promise<unknown>, options: SerialPollOptions) {
  const {
    intervalMs,
    immediate = true,
    deadlineMs = Infinity,
    errorThreshold = DEFAULT_ERROR_THRESHOLD,
    backoffBaseMs = DEFAULT_BACKOFF_BASE_MS,
    backoffMaxMs = DEFAULT_BACKOFF_MAX_MS,
    random = Math.random,
  } = options

  const active = ref(false)
  const consecutiveErrors = ref(0)
  const stopReason = ref<PollStopReason>()
  let timer: ReturnType<typeof setTimeout> | undefined
  let request: AbortController | undefined
  let deadline = Infinity
  /** Goes up at every start and stop, so that a poll can tell whether its loop still runs. */
  let generation = 0

  function start(): void {
    if (active.value) return
    active.value = true
    stopReason.value = undefined
    consecutiveErrors.value = 0
    generation++
    deadline = Date.now() + deadlineMs
    schedule(immediate ? 0 : intervalMs)
  }

  function stop(reason: PollStopReason = 'manual'): void {
    if (!active.value) return
    active.value = false
    stopReason.value = reason
    generation++
    clearTimeout(timer)
    request?.abort()
    request = undefined
    options.onStop?.(reason)
  }

  function schedule(delay: number): void {
    clearTimeout(timer)
    const current = generation
    timer = setTimeout(() => void poll(current), Math.max(0, delay))
  }

  async function poll(current: number): Promise<void> {
    const { signal } = (request = new AbortController())
    let nextDelay = intervalMs
    try {
      const done = (await tick(signal)) === true
      if (current !== generation) return
      consecutiveErrors.value = 0
      if (done) return stop('done')
    } catch (error) {
      if (current !== generation || signal.aborted || isCancellation(error)) return
      const failures = ++consecutiveErrors.value
      options.onError?.(error, failures)
      // The callback may have stopped the loop.
      if (current !== generation) return
      if (failures >= errorThreshold) return stop('failed')
      nextDelay = failureDelay(failures)
    }
    if (Date.now() >= deadline) stop('deadline')
    else schedule(nextDelay)
  }

  function failureDelay(failures: number): number {
    const step = Math.min(backoffBaseMs * 2 ** (failures - 1), backoffMaxMs)
    return Math.round(step * (0.5 + 0.5 * random()))
  }

  if (getCurrentScope()) onScopeDispose(() => stop('disposed'))

  return {
    active: readonly(active),
    consecutiveErrors: readonly(consecutiveErrors),
    stopReason: readonly(stopReason),
    start,
    stop,
  }
}
