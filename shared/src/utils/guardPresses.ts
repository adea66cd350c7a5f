const CONTROLS = 'button, a[href], summary, label, input, select, textarea'
const STATES = [
  'aria-label',
  'aria-pressed',
  'aria-expanded',
  'aria-checked',
  'aria-selected',
  'aria-current',
]

/**
 * Protects the whole window from presses that nobody meant. The second click of a double click, and a key held down, act
 * on nothing but what was pressed first: not on the next row, which has moved up, and not on a dialog that has opened.
 * They don't take back what the first press did, either: a double click opens a section and doesn't close it again. A
 * control that is the same after the click, such as the plus of a number field, takes every click.
 */
export function guardPresses(): void {
  guardClicks()
  guardKeys()
}

function guardClicks(): void {
  let first: Element | null = null
  let firstLook = ''
  let isStray = false

  // `detail` counts the clicks that follow each other quickly at the same place, within 2 px. Quick clicks on two things
  // are therefore never taken for a double click, unless the second thing has come to the place of the first.
  listen('mousedown', (event) => {
    if (event.button !== 0 || !(event.target instanceof Element)) return
    const control = controlAt(event.target)
    const target = control ?? event.target
    if (event.detail > 1) {
      isStray = target !== first || target.matches('a') || lookOf(target) !== firstLook
      // The press must not move the focus or open a list, either. Text can still be selected.
      if (isStray && control) event.preventDefault()
    } else {
      isStray = false
      first = target
      firstLook = lookOf(target)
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

/** Held down, Space writes or scrolls and Enter begins new lines; Ctrl+Enter sends. */
function repeats({ key, target, ctrlKey, metaKey }: KeyboardEvent): boolean {
  return key === ' ' || (key === 'Enter' && target instanceof HTMLTextAreaElement && !ctrlKey && !metaKey)
}

function controlAt(target: Element): Element | null {
  const control = target.closest(CONTROLS)
  return control instanceof HTMLLabelElement ? (control.control ?? control) : control
}

/** What tells users what a click on this element does: its name and its state. */
function lookOf(element: Element): string {
  const { checked } = element as Partial<HTMLInputElement>
  const isOpen = element.matches('details[open] > summary, select:open')
  const name = element.matches(CONTROLS) && element.textContent
  return JSON.stringify([name, checked, isOpen, ...STATES.map((state) => element.getAttribute(state))])
}

function listen<K extends keyof WindowEventMap>(name: K, listener: (event: WindowEventMap[K]) => void): void {
  window.addEventListener(name, listener, { capture: true })
}

function drop(event: Event): void {
  event.preventDefault()
  event.stopPropagation()
}
