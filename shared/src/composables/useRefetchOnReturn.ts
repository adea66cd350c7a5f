import { onScopeDispose } from 'vue'

/**
 * Refreshes in the background when the user comes back after a long absence. The callback shows no loader over what
 * is on screen, leaves the page's error alone and reads nothing again that the user may be editing.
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
}
