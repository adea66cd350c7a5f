import { type MaybeRefOrGetter, readonly, ref, toValue, watch } from 'vue'

/** Pixels between the field and its list. */
const GAP = 4
const TALLEST = 240

function clippingAncestors(element: HTMLElement): HTMLElement[] {
  const found: HTMLElement[] = []
  for (let node = element.parentElement; node; node = node.parentElement) {
    if (/auto|scroll|hidden|clip/.test(getComputedStyle(node).overflowY)) found.push(node)
  }
  return found
}

/** Returns the part of the window in which a list is visible. */
function visibleBand(clips: readonly HTMLElement[]): { top: number; bottom: number } {
  const viewport = window.visualViewport
  let top = viewport?.offsetTop ?? 0
  let bottom = top + (viewport?.height ?? window.innerHeight)
  for (const clip of clips) {
    const inner = clip.getBoundingClientRect().top + clip.clientTop
    top = Math.max(top, inner)
    bottom = Math.min(bottom, inner + clip.clientHeight)
  }
  return { top, bottom }
}

/**
 * Places a list below its field, or above it when there is more room. Follows scrolling and resizing. `popup` must exist
 * only while the list is open.
 */
export function usePopupPlacement(
  box: MaybeRefOrGetter<HTMLElement | null>,
  popup: MaybeRefOrGetter<HTMLElement | null>,
  onPlaced: () => void = () => {},
) {
  const opensUp = ref(false)
  const maxHeight = ref(TALLEST)

  function place() {
    const anchor = toValue(box)
    const list = toValue(popup)
    if (!anchor || !list) return
    const { top, bottom } = anchor.getBoundingClientRect()
    const band = visibleBand(clippingAncestors(anchor))
    const below = Math.max(0, band.bottom - bottom - GAP)
    const above = Math.max(0, top - band.top - GAP)
    // `scrollHeight` doesn't include the border.
    const preferred = Math.min(TALLEST, list.scrollHeight + 2)
    opensUp.value = below < preferred && above > below
    maxHeight.value = Math.min(TALLEST, Math.floor(opensUp.value ? above : below))
    onPlaced()
  }

  watch(
    [() => toValue(box), () => toValue(popup)],
    ([anchor, list], _before, onCleanup) => {
      if (!anchor || !list) return
      const observer = new ResizeObserver(place)
      for (const element of [list, anchor, ...clippingAncestors(anchor)]) observer.observe(element)
      const stop = new AbortController()
      const options = { capture: true, passive: true, signal: stop.signal }
      for (const target of [window, window.visualViewport]) {
        target?.addEventListener('scroll', place, options)
        target?.addEventListener('resize', place, options)
      }
      onCleanup(() => {
        observer.disconnect()
        stop.abort()
      })
      place()
    },
    { flush: 'post' },
  )

  return { opensUp: readonly(opensUp), maxHeight: readonly(maxHeight), place }
}
