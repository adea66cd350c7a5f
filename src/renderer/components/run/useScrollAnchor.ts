import { onScopeDispose, type Ref, watch } from 'vue'

/**
 * Keeps an element at its place in the window while something above it changes its height, as long as the focus is
 * in the element. Browsers do this only on a page that is scrolled far enough.
 */
export function useScrollAnchor(
  element: Readonly<Ref<HTMLElement | null>>,
  above: Readonly<Ref<HTMLElement | null>>,
) {
  let top = 0
  const remember = () => (top = element.value?.getBoundingClientRect().top ?? 0)

  const observer = new ResizeObserver(() => {
    const before = top
    if (element.value?.contains(document.activeElement))
      window.scrollBy({ top: remember() - before, behavior: 'instant' })
    remember()
  })
  watch(
    above,
    (now, former) => {
      if (former) observer.unobserve(former)
      if (now) observer.observe(now)
    },
    { immediate: true },
  )
  window.addEventListener('scroll', remember, { passive: true })
  window.addEventListener('focusin', remember)
  onScopeDispose(() => {
    observer.disconnect()
    window.removeEventListener('scroll', remember)
    window.removeEventListener('focusin', remember)
  })
}
