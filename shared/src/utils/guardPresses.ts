const CONTROLS = 'button, a[href], summary, label, input, select, textarea'
/** For buttons that are made to be pressed again and again, such as the plus of a number field. */
const REPEATS = '[data-repeats]'

/**
 * Lets each press do one thing, in the whole window. The second click of a double click does nothing: the next row may
 * have moved up, a dialog may have opened, and what the first click has opened or started must not be closed or started
 * again. Neither does a key held down, beyond what it writes. Buttons with `data-repeats` take every click.
 */
export function guardPresses(): void {
  guardClicks()
  guardKeys()
}

/** How long, and how near to each other, clicks of somebody impatient belong together. */
const IMPATIENCE_MS = 1000
const IMPATIENCE_PX = 8

function guardClicks(): void {
  let first: Element | null = null
  let last: { x: number; y: number; time: number; isImpatient: boolean } | null = null
  let isStray = false

  function isRepeated({ detail, timeStamp, clientX, clientY }: MouseEvent): boolean {
    // `detail` counts the clicks that follow each other quickly at the same place, within 2 px. Somebody who ticks one row
    // after the other isn't taken for a double click, however quick.
    if (detail > 1) return true
    return (
      last !== null &&
      last.isImpatient &&
      timeStamp - last.time < IMPATIENCE_MS &&
      Math.hypot(clientX - last.x, clientY - last.y) < IMPATIENCE_PX
    )
  }

  listen('mousedown', (event) => {
    if (event.button !== 0 || !(event.target instanceof Element)) return
    const control = controlAt(event.target)
    if (isRepeated(event)) {
      isStray = control !== first || !control?.matches(REPEATS)
      // A press also opens lists, and moves the focus, even if only away from where the first click has put it. In the
      // text field that was pressed first, it selects a word.
      if (control !== first || control?.matches('select')) event.preventDefault()
    } else {
      isStray = false
      first = control
    }
    last = {
      x: event.clientX,
      y: event.clientY,
      time: event.timeStamp,
      // The browser counts up to three. A busy button takes no clicks, but something else may take its place any moment.
      isImpatient: event.detail > 2 || control?.getAttribute('aria-busy') === 'true',
    }
  })
  listen('click', (event) => {
    // 0: by the keyboard or a script.
    if (isStray && event.detail > 0) drop(event)
  })
}

function guardKeys(): void {
  let pressedAt: EventTarget | null = null

  listen('keydown', (event) => {
    if (!/^(Enter| |Escape)$/.test(event.key)) return
    if (!event.repeat) pressedAt = event.target
    else if (event.target !== pressedAt || !repeats(event)) drop(event)
  })
  // The browser presses a button on this event, which goes to whatever has the focus after `keydown`.
  listen('keypress', (event) => {
    if (/^(Enter| )$/.test(event.key) && event.target !== pressedAt) drop(event)
  })
}

/** Held down, Space writes or scrolls, and Enter begins new lines; Ctrl+Enter sends. */
function repeats({ key, target, ctrlKey, metaKey }: KeyboardEvent): boolean {
  if (key !== 'Enter') return key === ' '
  const writes = target instanceof HTMLTextAreaElement && !ctrlKey && !metaKey
  return writes || (target instanceof Element && target.matches(REPEATS))
}

function controlAt(target: Element): Element | null {
  const control = target.closest(CONTROLS)
  return control instanceof HTMLLabelElement ? (control.control ?? control) : control
}

function listen<K extends keyof WindowEventMap>(name: K, listener: (event: WindowEventMap[K]) => void): void {
  window.addEventListener(name, listener, { capture: true })
}

function drop(event: Event): void {
  event.preventDefault()
  event.stopPropagation()
}
