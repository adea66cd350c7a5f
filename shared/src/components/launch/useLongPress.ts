import { onScopeDispose, shallowRef } from 'vue'

const LONG_PRESS_MS = 500

/** Tells a long press on one of several buttons from a click. `onLongPress` is called while the button is still held. */
export function useLongPress<T>(onLongPress: (item: T) => void) {
  /** The item whose button is held. */
  const pressed = shallowRef<T | null>(null)
  /** The item whose next click only ends the long press. */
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

  /** Returns false for the click that ends a long press. Enter and Space always count. */
  function isClick(item: T, event: MouseEvent): boolean {
    const swallows = swallowed === item && event.detail > 0
    swallowed = null
    return !swallows
  }

  onScopeDispose(release)
  return { pressed, press, release, isClick }
}
