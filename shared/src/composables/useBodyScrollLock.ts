import { type MaybeRefOrGetter, onScopeDispose, toValue, watch } from 'vue'

let locks = 0
let savedOverflow = ''
let savedPadding = ''

function lock(): void {
  if (locks === 0) {
    const { style } = document.body
    savedOverflow = style.overflow
    savedPadding = style.paddingRight
    // The scroll bar disappears. Padding of the same width keeps the page from moving.
    const bar = window.innerWidth - document.documentElement.clientWidth
    if (bar > 0) style.paddingRight = `${bar}px`
    style.overflow = 'hidden'
  }
  locks++
}

function unlock(): void {
  if (--locks > 0) return
  document.body.style.overflow = savedOverflow
  document.body.style.paddingRight = savedPadding
}

/** Keeps the page from scrolling while `active` is true for at least one open dialog. */
export function useBodyScrollLock(active: MaybeRefOrGetter<boolean>): void {
  let held = false
  const hold = (wanted: boolean) => {
    if (wanted === held) return
    held = wanted
    if (wanted) lock()
    else unlock()
  }
  watch(() => toValue(active), hold, { immediate: true })
  onScopeDispose(() => hold(false))
}
