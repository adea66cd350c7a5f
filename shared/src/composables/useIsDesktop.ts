import { onScopeDispose, readonly, type Ref, ref } from 'vue'

/** From this width on, a list has what is opened from it beside it. */
export const SPLIT_MIN_WIDTH = 1100

/** True while the window has at least this width. */
export function useIsDesktop(breakpointPx = 769): Readonly<Ref<boolean>> {
  if (typeof window.matchMedia !== 'function') return readonly(ref(false))
  const query = window.matchMedia(`(min-width: ${breakpointPx}px)`)
  const matches = ref(query.matches)
  const update = () => {
    matches.value = query.matches
  }
  query.addEventListener('change', update)
  onScopeDispose(() => query.removeEventListener('change', update))
  return readonly(matches)
}
