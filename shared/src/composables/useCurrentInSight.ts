import { type MaybeRefOrGetter, toValue, watch } from 'vue'
import { revealWithin } from '@shared/utils/revealWithin'

/**
 * For a list of links or tabs that scrolls without a scroll bar: keeps the current one visible, and the one that has the
 * focus. `current` is whatever changes with it.
 */
export function useCurrentInSight(
  list: MaybeRefOrGetter<HTMLElement | null | undefined>,
  current: () => unknown,
  margin = 12,
): void {
  watch(
    [() => toValue(list), current],
    ([area]) => {
      const entry = area?.querySelector('[aria-current], [aria-selected="true"]')
      if (area && entry) revealWithin(area, entry, margin)
    },
    { flush: 'post' },
  )
  watch(
    () => toValue(list),
    (area, _previous, onCleanup) => {
      const reveal = ({ target }: FocusEvent) => {
        // Not after a press of the mouse: what moves away below the pointer isn't clicked.
        if (area && target instanceof Element && target.matches(':focus-visible'))
          revealWithin(area, target, margin)
      }
      area?.addEventListener('focusin', reveal)
      onCleanup(() => area?.removeEventListener('focusin', reveal))
    },
    { flush: 'post' },
  )
}
