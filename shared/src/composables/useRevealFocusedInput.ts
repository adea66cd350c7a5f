/*
 * Keeps a `ResizeObserver` on the scrolling area while `enabled` holds, and on the next frame
 * after a size change lets `revealWithin` bring the focused field into view.
 */
import { type MaybeRefOrGetter, onScopeDispose, toValue, watch } from 'vue'
import { revealWithin } from '@shared/utils/revealWithin'

/** Keeps the focused field visible when its scrolling area shrinks, for example for an on-screen keyboard. */
export function useRevealFocusedInput(
  scroller: MaybeRefOrGetter<HTMLElement | null | undefined>,
  enabled: MaybeRefOrGetter<boolean>,
  margin = 16,
): void {
  let frame = 0

  const reveal = (area: HTMLElement) => {
    const field = document.activeElement
    if (!field?.matches('input, textarea, select') || !area.contains(field)) return
    revealWithin(area, field, margin)
  }

  watch(
    () => (toValue(enabled) ? toValue(scroller) : undefined),
    (area, _previous, onCleanup) => {
      if (!area || typeof ResizeObserver === 'undefined') return
      const observer = new ResizeObserver(() => {
        // Several resizes before the next frame end in one reveal, because each cancels the frame
        // that the last one asked for.
        cancelAnimationFrame(frame)
        frame = requestAnimationFrame(() => reveal(area))
      })
      observer.observe(area)
      onCleanup(() => observer.disconnect())
    },
    { immediate: true, flush: 'post' },
  )
  onScopeDispose(() => cancelAnimationFrame(frame))
}
