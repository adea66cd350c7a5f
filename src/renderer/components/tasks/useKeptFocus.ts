import { type Ref, watch, type WatchSource } from 'vue'

/**
 * Keeps the focus in a list whose entries move and change: a moved entry drops it, and a pressed button often goes
 * with the state that it changed. The focus then stays with the entry, which must be able to take it.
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
