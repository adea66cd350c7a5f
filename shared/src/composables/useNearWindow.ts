import { onBeforeUnmount, onMounted, type Ref } from 'vue'

/** So far from the window an element counts as near. Sideways too: a drawer slides in from there, with its rows. */
const MARGIN_PX = 1000

const listeners = new WeakMap<Element, (entry: IntersectionObserverEntry) => void>()
let observer: IntersectionObserver | undefined

/** Calls `listen` when an element comes near the visible part of the page, and when it is far again. */
export function useNearWindow(
  element: Readonly<Ref<HTMLElement | null>>,
  listen: (entry: IntersectionObserverEntry) => void,
): void {
  // One for all: hundreds of observers would slow down scrolling.
  observer ??= new IntersectionObserver(
    (entries) => entries.forEach((entry) => listeners.get(entry.target)?.(entry)),
    // The second is for elements in a scrolling layer.
    { rootMargin: `${MARGIN_PX}px`, scrollMargin: `${MARGIN_PX}px 0px` },
  )
  onMounted(() => {
    if (!element.value) return
    listeners.set(element.value, listen)
    observer?.observe(element.value)
  })
  onBeforeUnmount(() => {
    if (element.value) observer?.unobserve(element.value)
  })
}
