import { onScopeDispose, watch } from 'vue'
import { useMinuteClock } from './useMinuteClock'

/**
 * Calls `refetch` when the user returns to the window after a while, and when a new day has begun: what was "today" isn't
 * any more. It should load in the background, as `refresh` of `useLoad` does, and must not replace anything that the user
 * may be editing.
 */
export function useRefetchOnReturn(
  refetch: () => unknown,
  { minHiddenMs = 15_000, cooldownMs = 5000 }: { minHiddenMs?: number; cooldownMs?: number } = {},
): void {
  let hiddenAt: number | undefined
  let lastCall = 0

  const onVisibilityChange = () => {
    const now = Date.now()
    if (document.visibilityState === 'hidden') {
      hiddenAt ??= now
      return
    }
    if (hiddenAt === undefined) return
    const absence = now - hiddenAt
    hiddenAt = undefined
    if (absence < minHiddenMs || now - lastCall < cooldownMs) return
    lastCall = now
    refetch()
  }
  document.addEventListener('visibilitychange', onVisibilityChange)
  onScopeDispose(() => document.removeEventListener('visibilitychange', onVisibilityChange))
  const clock = useMinuteClock()
  watch(() => new Date(clock.value).getDate(), refetch)
}
