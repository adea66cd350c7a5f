import { computed, onScopeDispose, ref } from 'vue'

/**
 * A flag that turns itself off after `durationMs`, for "saved", "copied" and the like. It is also off while `isOutdated`
 * returns true: a form is no longer "saved" once the user goes on editing.
 */
export function useFlash(durationMs: number, isOutdated = () => false) {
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
  return { on: computed(() => on.value && !isOutdated()), start, stop }
}
