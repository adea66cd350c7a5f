import { onScopeDispose, toValue, watch, type MaybeRefOrGetter } from 'vue'

const GAINED = '--yvo-scroll-bar-place'

let locks = 0
let savedOverflow = ''
let savedPadding = ''

function lock(): void {
  if (locks === 0) {
    const { body } = document
    const { style } = body
    savedOverflow = style.overflow
    savedPadding = style.paddingRight
    const width = body.offsetWidth
    style.overflow = 'hidden'
    // The layer covers the scroll bar's place too; the page keeps it as padding, so that nothing behind moves.
    document.documentElement.style.scrollbarGutter = 'auto'
    const gained = body.offsetWidth - width
    if (gained > 0) style.paddingRight = `${gained}px`
    // For what is fixed to the window's right edge, which the padding doesn't move.
    style.setProperty(GAINED, `${Math.max(0, gained)}px`)
  }
  locks++
}

function unlock(): void {
  if (--locks > 0) return
  document.body.style.overflow = savedOverflow
  document.body.style.paddingRight = savedPadding
  document.body.style.removeProperty(GAINED)
  document.documentElement.style.scrollbarGutter = ''
}

/** Stops the page behind a layer from scrolling while the flag is true. Locks of several layers add up. */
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
