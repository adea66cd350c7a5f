import { getCurrentScope, onScopeDispose, readonly, ref } from 'vue'
import { isCancellation } from '@shared/lib/isCancellation'

export const DEFAULT_ERROR_THRESHOLD = 5
export const DEFAULT_BACKOFF_BASE_MS = 1000
export const DEFAULT_BACKOFF_MAX_MS = 30_000

/** Why a loop ended: by itself, by its owner (who may give a reason of his own), or with its scope. */
export type PollStopReason = 'done' | 'deadline' | 'failed' | 'manual' | 'disposed' | (string & {})

export interface SerialPollOptions {
  /** Pause between the end of a successful poll and the start of the next. */
  intervalMs: number
  /** Whether the first poll follows `start` at once; else it waits for `intervalMs`. */
  immediate?: boolean
  /** Time after `start` past which no further poll is scheduled. An answer that comes late still counts. */
  deadlineMs?: number
  /** Failures in a row that end the loop; may be infinite. */
  errorThreshold?: number
  backoffBaseMs?: number
  backoffMaxMs?: number
  onError?: (error: unknown, failures: number) => void
  onStop?: (reason: PollStopReason) => void
  /** Uniform numbers in [0, 1), which spread the polls after a failure. */
  random?: () => number
}

/**
 * Polls without ever overlapping two requests: the next poll is scheduled when the previous has ended, after a
 * growing delay when it failed. `tick` answers true when the work is finished, and passes its signal to its request.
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
  /** Tells a poll whether the loop that began it still runs. */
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
