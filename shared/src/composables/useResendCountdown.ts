import { computed, getCurrentScope, onScopeDispose, readonly, ref } from 'vue'

const isDelay = (seconds: unknown): seconds is number => Number.isFinite(seconds) && Number(seconds) >= 0

/** Counts the seconds until the user may request another code. */
export function useResendCountdown(seconds = 60) {
  const remaining = ref(0)
  let timer: ReturnType<typeof setInterval> | undefined

  /** Starts with `duration` seconds, or with the usual number when the server sent no valid one. */
  function start(duration?: number | null): void {
    stop()
    const delayMs = (isDelay(duration) ? duration : seconds) * 1000
    // Uses the clock, because timers run less often in a window behind others.
    const deadline = Date.now() + delayMs
    const update = () => {
      remaining.value = Math.max(0, Math.ceil((deadline - Date.now()) / 1000))
      if (remaining.value === 0) clearInterval(timer)
    }
    timer = setInterval(update, 1000)
    update()
  }

  function stop(): void {
    clearInterval(timer)
    remaining.value = 0
  }

  if (getCurrentScope()) onScopeDispose(stop)
  return { remaining: readonly(remaining), isReady: computed(() => remaining.value <= 0), start, stop }
}
