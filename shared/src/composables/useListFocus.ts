import { type Ref, watch } from 'vue'
import { focusableWithin } from './useFocusTrap'

/**
 * For lists whose entries can be removed: when the focused control disappears with its entry, or is disabled, the control
 * that takes its place gets the focus, or else the last one. `entries` returns what the list shows.
 */
export function useListFocus(list: Readonly<Ref<HTMLElement | null>>, entries: () => unknown): void {
  let index = -1
  const controls = () => focusableWithin(list.value)

  // Runs before the page changes, …
  watch(entries, () => {
    index = controls().findIndex((control) => control === document.activeElement)
  })
  // … and this afterwards.
  watch(
    entries,
    () => {
      // A control that has just been disabled keeps the focus a little longer, but not for good.
      if (index < 0 || !document.activeElement?.matches('body, :disabled')) return
      ;(controls()[index] ?? controls().at(-1))?.focus({ preventScroll: true })
    },
    { flush: 'post' },
  )
}
