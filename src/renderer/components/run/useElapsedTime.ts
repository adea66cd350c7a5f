/*
 * Keeps a clock that ticks once a second until the owning scope ends, and derives the elapsed text
 * from it.
 */
import { computed, onScopeDispose, ref } from 'vue'

/** Returns the time since the start as "05:12", or "1:05:12" after the first hour. */
export function useElapsedTime(startedAtMs: () => number | null) {
  const nowMs = ref(Date.now())
  const timer = setInterval(() => (nowMs.value = Date.now()), 1000)
  onScopeDispose(() => clearInterval(timer))

  return computed(() => {
    const start = startedAtMs()
    if (start === null) return ''
    // The clock may lag behind a start by up to a tick, which would give negative seconds.
    const seconds = Math.max(0, Math.floor((nowMs.value - start) / 1000))
    // The remainder by 60 serves minutes and seconds alike: 3912 seconds are 65 minutes, shown as
    // "05", and 12 seconds, so "1:05:12".
    const twoDigits = (value: number) => String(value % 60).padStart(2, '0')
    const short = `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds)}`
    return seconds < 3600 ? short : `${Math.floor(seconds / 3600)}:${short}`
  })
}
