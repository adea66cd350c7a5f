import { type Ref, watch, type WatchSource } from 'vue'

/**
 * Restores the focus in a list whose entries move and change. Moving an entry drops the focus, and a clicked button
 * often disappears with the state that it changed. The focus then goes to the entry, which needs a `tabindex`.
 */
export function useKeptFocus(list: Ref<HTMLElement | null>, entry: string, changes: WatchSource): void {
  let focused: HTMLElement | null = null
  let place: HTMLElement | null = null

  watch(changes, () => {
    const { activeElement } = document
    focused =
      activeElement instanceof HTMLElement && list.value?.contains(activeElement) ? activeElement : null
    place = focused?.closest<HTMLElement>(entry) ?? null
  })
  watch(
    changes,
    () => {
      if (document.activeElement !== document.body) return
      const target = focused?.isConnected ? focused : place
      target?.focus({ preventScroll: true })
    },
    { flush: 'post' },
  )
}
