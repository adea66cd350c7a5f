import { onScopeDispose, readonly, ref } from 'vue'

/** A flag that turns itself off after `durationMs`, for "saved", "copied" and the like. */
export function useFlash(durationMs: number) {
  const on = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined

  function stop(): void {
    clearTimeout(timer)
    on.value = false
  }

  function start(): void {
    stop()
    on.value = true
    timer = setTimeout(stop, durationMs)
  }

  onScopeDispose(stop)
  return { on: readonly(on), start, stop }
}
