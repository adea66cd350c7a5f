import { onScopeDispose } from 'vue'

/**
 * Saves a value that changes quickly, once it rests for `pauseMs`. One save runs at a time, and after it the latest
 * value, so an older one never arrives last. `send` must not fail. The end of the component sends what still waits.
 */
export function useLatestSave<T>(send: (value: T) => Promise<void>, pauseMs: number) {
  let waiting: { value: T } | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  let running = false

  async function flush(): Promise<void> {
    clearTimeout(timer)
    timer = undefined
    if (running || !waiting) return
    const { value } = waiting
    waiting = null
    running = true
    await send(value)
    running = false
    if (!timer) await flush()
  }

  onScopeDispose(() => void flush())
  return {
    save(value: T): void {
      waiting = { value }
      clearTimeout(timer)
      timer = setTimeout(() => void flush(), pauseMs)
    },
    /** A value waits, or is on its way. */
    get unsaved(): boolean {
      return running || waiting !== null
    },
  }
}
