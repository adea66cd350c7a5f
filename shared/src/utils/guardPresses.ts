const CONTROLS = 'button, a[href], summary, label, input, select, textarea'
/** For buttons that are made to be pressed again and again, such as the plus of a number field … */
const REPEATS = '[data-repeats]'
/** … and of these the ones that can also be held down with Enter. */
const REPEATS_HELD = '[data-repeats=""]'
/** Busy buttons, and those that have kept the focus although their own press has disabled them. */
const IGNORES_CLICKS = '[aria-busy="true"], [aria-disabled="true"]'
/** After a click on one of these, the next click at that place does nothing for a second. */
const GUARDS_NEXT = `${IGNORES_CLICKS}, [data-guards-next]`

/**
 * Lets each press do one thing, in the whole window. The second click of a double click does nothing: the next row may
 * have moved up, a dialog may have opened, and what the first click has opened or started must not be closed or started
 * again. Neither does a key held down, beyond what it writes. Buttons with `data-repeats` take every click, and repeat
 * while Enter is held down. With `data-repeats="clicks"` they don't. A double click can also be slow: buttons have
 * `data-guards-next` if it would press what has come to their place, and that can't be undone.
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
  /** Whether the present press is to do nothing; null until that is decided. */
  let isStray: boolean | null = null

  function isNearLast({ timeStamp, clientX, clientY }: MouseEvent): boolean {
    return (
      last !== null &&
      timeStamp - last.time < IMPATIENCE_MS &&
      Math.hypot(clientX - last.x, clientY - last.y) < IMPATIENCE_PX
    )
  }

  function note({ timeStamp, clientX, clientY }: MouseEvent, isImpatient: boolean): void {
    last = { x: clientX, y: clientY, time: timeStamp, isImpatient }
  }

  /** Decides about the present press. Returns whether it continues an earlier one. */
  function judge(event: MouseEvent, control: Element | null): boolean {
    // `detail` counts the clicks that follow each other quickly at the same place, within 2 px. Somebody who ticks one row
    // after the other isn't taken for a double click, however quick.
    const isRepeated = event.detail > 1 || (last?.isImpatient === true && isNearLast(event))
    if (!isRepeated) first = control
    isStray = isRepeated && !(control === first && control?.matches(REPEATS))
    // The browser counts up to three. A busy button takes no clicks, but something else may take its place any moment.
    const guards = isStray ? IGNORES_CLICKS : GUARDS_NEXT
    note(event, event.detail > 2 || control?.matches(guards) === true)
    return isRepeated
  }

  listen('pointerdown', (event) => {
    // The first click has disabled the button, or another one has come to its place. No `mousedown` tells of this press,
    // but a click does if the button works again by then.
    const isInVain = controlAt(event.target)?.matches(':disabled') === true && isNearLast(event)
    if (isInVain) note(event, true)
    isStray = isInVain || null
  })
  listen('mousedown', (event) => {
    if (event.button !== 0) return
    const control = controlAt(event.target)
    // A press also opens lists, and moves the focus, even if only away from where the first click has put it. In the text
    // field that was pressed first, it selects a word.
    if (judge(event, control) && (control !== first || control?.matches('select'))) event.preventDefault()
  })
  listen('click', (event) => {
    // 0: by the keyboard or a script.
    if (event.detail === 0) return
    // A component that has prevented `pointerdown` gets no `mousedown`.
    if (isStray === null) judge(event, controlAt(event.target))
    if (isStray) drop(event)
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
  return writes || (target instanceof Element && target.matches(REPEATS_HELD))
}

function controlAt(target: EventTarget | null): Element | null {
  const control = target instanceof Element ? target.closest(CONTROLS) : null
  return control instanceof HTMLLabelElement ? (control.control ?? control) : control
}

function listen<K extends keyof WindowEventMap>(name: K, listener: (event: WindowEventMap[K]) => void): void {
  window.addEventListener(name, listener, { capture: true })
}

function drop(event: Event): void {
  event.preventDefault()
  event.stopPropagation()
}
