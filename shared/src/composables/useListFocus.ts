import { nextTick, type Ref, watch } from 'vue'
import { FOCUSABLE_SELECTOR, focusableWithin } from './useFocusTrap'

const ROWS = 'li, article, [role="listitem"]'

/**
 * For lists whose entries can be removed: when the focused control disappears with its entry, or is disabled, the focus
 * stays at that place. `entries` returns what the list shows.
 *
 * If the control was in a row, the row's name gets the focus, or the name of the next row once that has moved up: with the
 * focus on its delete button, one more press of Enter would delete it, too. The name is the element with `data-name`, or a
 * control in it, and without one the whole row. Elsewhere the next control gets the focus, or else the last one. If
 * nothing is left, the list itself gets it.
 */
export function useListFocus(list: Readonly<Ref<HTMLElement | null>>, entries: () => unknown): void {
  let focused: HTMLElement | null = null
  let place = -1
  let row: HTMLElement | null = null
  let rowPlace = -1
  const controls = () => focusableWithin(list.value)
  const rowOf = (element: Element) => element.closest<HTMLElement>(ROWS)
  /** Without those that are fading out. */
  const rows = () => [...new Set(controls().map(rowOf))].filter((each) => each !== null && !each.inert)

  // Runs before the page changes, …
  watch(entries, () => {
    const { activeElement } = document
    focused =
      activeElement instanceof HTMLElement && list.value?.contains(activeElement) ? activeElement : null
    place = focused ? controls().indexOf(focused) : -1
    row = focused && rowOf(focused)
    rowPlace = row ? rows().indexOf(row) : -1
  })
  // … and this afterwards.
  watch(
    entries,
    () => {
      // A control that has just been disabled keeps the focus a little longer, but not for good.
      if (!focused || !document.activeElement?.matches('body, :disabled')) return
      const isThere = row?.isConnected && !row.inert
      const nextRow = isThere ? row : (rows()[rowPlace] ?? rows().at(-1))
      const control = row ? nextRow && nameOf(nextRow) : (controls()[place] ?? controls().at(-1))
      const target = control ?? list.value
      if (target) focusOn(target)
    },
    { flush: 'post' },
  )
}

/**
 * For a button below a list. Runs `load`, which adds rows or, with `replaces`, shows the next ones instead. Then the name
 * of the first new row gets the focus, unless the user has moved it meanwhile. `list` returns the element around the rows.
 */
export async function focusNewRow(
  list: () => HTMLElement | null | undefined,
  load: () => unknown,
  { replaces = false } = {},
): Promise<void> {
  const pressed = document.activeElement
  const rows = () => [...(list()?.querySelectorAll<HTMLElement>(ROWS) ?? [])]
  let last: HTMLElement | undefined
  let frame = 0
  // Again and again, because `LazyRows` renders the last rows only when the user has come to the button.
  const findLast = () => {
    last = rows().at(-1)
    frame = requestAnimationFrame(findLast)
  }
  findLast()
  try {
    await load()
  } finally {
    cancelAnimationFrame(frame)
  }
  await nextTick()
  // `LazyRows` adds further rows in the next frame.
  await new Promise(requestAnimationFrame)
  const { activeElement } = document
  const isLost = activeElement === document.body || activeElement === list()
  if (activeElement !== pressed && !isLost) return
  const all = rows()
  const place = last && !replaces ? all.indexOf(last) + 1 : 0
  // After a failure, the button may have given way to a message.
  const row = all[place] ?? (isLost ? all.at(-1) : undefined)
  if (row) focusOn(nameOf(row))
}

function focusOn(element: HTMLElement): void {
  if (!element.matches(FOCUSABLE_SELECTOR)) element.setAttribute('tabindex', '-1')
  element.focus({ preventScroll: true })
}

function nameOf(row: HTMLElement): HTMLElement {
  const name = row.querySelector<HTMLElement>('[data-name]')
  return name ? (focusableWithin(name)[0] ?? name) : row
}
