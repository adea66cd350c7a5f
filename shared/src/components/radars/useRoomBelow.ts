import { onScopeDispose, onUpdated, type Ref, watch } from 'vue'

/**
 * Sets `--room` on an element: the height from its upper edge to the window's lower edge. A panel that stays in sight
 * while the page scrolls can then be as high as that, so that its buttons are always visible.
 */
export function useRoomBelow(element: Readonly<Ref<HTMLElement | null>>): void {
  function measure() {
    const place = element.value
    if (!place) return
    const top = Math.max(place.getBoundingClientRect().top, 0)
    place.style.setProperty('--room', `${window.innerHeight - top}px`)
  }

  watch(element, measure, { flush: 'post' })
  // Something above it may have come or gone.
  onUpdated(measure)
  for (const event of ['scroll', 'resize']) {
    window.addEventListener(event, measure, { passive: true })
    onScopeDispose(() => window.removeEventListener(event, measure))
  }
}
