/*
 * Builds the ARIA attributes of tabs and finds the tabs again by them in the DOM, so `onKeydown`
 * must be bound to the element around them.
 */
import { type MaybeRefOrGetter, toValue } from 'vue'

const STEPS: Record<string, (index: number, count: number) => number> = {
  ArrowRight: (index, count) => (index + 1) % count,
  // Adding `count` avoids a negative remainder: from 0 of 3 tabs, (0 - 1 + 3) % 3 gives 2.
  ArrowLeft: (index, count) => (index - 1 + count) % count,
  Home: () => 0,
  End: (_index, count) => count - 1,
}

/** Keyboard control for a row of tabs: arrows, Home and End move the focus, Enter or a click chooses a tab. */
export function useTabList<T>(options: { active: MaybeRefOrGetter<T> }) {
  function tabAttrs(value: T) {
    const selected = value === toValue(options.active)
    return { role: 'tab', 'aria-selected': selected, tabindex: selected ? 0 : -1 } as const
  }

  function onKeydown(event: KeyboardEvent) {
    const step = STEPS[event.key]
    const row = event.currentTarget as HTMLElement
    const tabs = [...row.querySelectorAll<HTMLElement>('[role="tab"]:not(:disabled)')]
    if (!step || tabs.length < 2) return
    const focused = tabs.findIndex((tab) => tab === document.activeElement)
    const selected = tabs.findIndex((tab) => tab.getAttribute('aria-selected') === 'true')
    // With no tab focused, the step starts at the selected one, or at the first if `findIndex`
    // gives -1.
    const from = focused >= 0 ? focused : Math.max(selected, 0)
    const next = tabs[step(from, tabs.length)]
    next?.focus()
    if (next === document.activeElement) event.preventDefault()
  }

  return { tabAttrs, onKeydown }
}
