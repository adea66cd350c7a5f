import { onScopeDispose, shallowRef } from 'vue'

const LONG_PRESS_MS = 500

/**
 * Tells a long press from a click, for a list of buttons. `onLongPress` is called after half a second, while the button
 * is still held down.
 */
export function useLongPress<T>(onLongPress: (item: T) => void) {
  /** The item whose button is held down. */
  const pressed = shallowRef<T | null>(null)
  /**
   * The item that has just had a long press. The browser sends a click when the button is released, which must be
   * ignored.
   */
  let swallowed: T | null = null
  let timer: ReturnType<typeof setTimeout> | undefined

  function release(): void {
    clearTimeout(timer)
    pressed.value = null
  }

  function press(item: T, event: PointerEvent): void {
    if (event.button > 0) return
    release()
    swallowed = null
    pressed.value = item
    timer = setTimeout(() => {
      release()
      swallowed = item
      onLongPress(item)
    }, LONG_PRESS_MS)
  }

  /**
   * Call it at each click. Returns false if the click only ends a long press. Clicks from the keyboard always count.
   */
  function isClick(item: T, event: MouseEvent): boolean {
    const swallows = swallowed === item && event.detail > 0
    swallowed = null
    return !swallows
  }

  onScopeDispose(release)
  return { pressed, press, release, isClick }
}
