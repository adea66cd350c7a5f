import { computed, type MaybeRefOrGetter, nextTick, onScopeDispose, readonly, ref, toValue, watch } from 'vue'

interface FocusTrapOptions {
  /** The dialog's root element. */
  container: MaybeRefOrGetter<HTMLElement | null | undefined>
  /** Whether the dialog is open. By default it is, as long as the component exists. */
  active?: MaybeRefOrGetter<boolean>
  /** Gets the focus when the dialog opens, instead of its first control. */
  initialFocus?: MaybeRefOrGetter<HTMLElement | null | undefined>
  /** Called when the user presses Escape. */
  onEscape?: () => void
  /** Whether the page behind the dialog becomes inert. */
  inertBackground?: boolean
  /** The dialog's place in the stack: one with a smaller number stays below, even if it opens later. */
  level?: number
}

interface Trap {
  readonly container: () => HTMLElement | null | undefined
  level: number
  /** Set after the dialog has been drawn, if its option is on. */
  inertBackground: boolean
}

export const FOCUSABLE_SELECTOR = 'a[href], button, input, select, textarea, [tabindex]'

/** The open dialogs, the topmost last. Only that one handles keys. */
const traps: Trap[] = []
const dialogCount = ref(0)
/** True while any dialog is open. Pages turn their keyboard shortcuts off then. */
export const hasActiveDialog = readonly(computed(() => dialogCount.value > 0))

/** Elements that were made inert here. Others may be inert for other reasons and must stay so. */
const madeInert = new Set<Element>()

/** Returns the elements that Tab can reach, in document order. */
export function focusableWithin(container: HTMLElement | null | undefined): HTMLElement[] {
  if (!container) return []
  return [...container.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)].filter(
    (element) =>
      isVisible(element) &&
      !element.matches('[disabled], fieldset[disabled] *, [aria-hidden="true"]') &&
      element.tabIndex >= 0,
  )
}

function isVisible(element: HTMLElement): boolean {
  if (element.closest('[hidden]')) return false
  return element.checkVisibility?.({ visibilityProperty: true }) ?? true
}

/** Returns the child of `body` that contains the dialog. */
function branchOf(trap: Trap): Element | undefined {
  const container = trap.container()
  return [...document.body.children].find((child) => child.contains(container ?? null))
}

/**
 * Live regions aren't made inert, so that screen readers still read them and their buttons work. The page itself is made
 * inert even if it contains one.
 */
function isLiveRegion(element: Element): boolean {
  const live = '[aria-live]:not([aria-live="off"])'
  return !element.querySelector('main') && (element.matches(live) || element.querySelector(live) !== null)
}

/**
 * Makes everything outside the open dialogs inert, except live regions and the dialogs above. It starts over whenever a
 * dialog opens or closes, because dialogs may close in any order.
 */
function updateInert(): void {
  const inert = new Set<Element>()
  const above = new Set<Element>()
  for (const trap of traps.toReversed()) {
    const own = branchOf(trap)
    if (!own) continue
    above.add(own)
    if (!trap.inertBackground) continue
    for (const child of document.body.children) {
      if (!above.has(child) && !isLiveRegion(child)) inert.add(child)
    }
  }
  for (const element of madeInert) {
    if (inert.has(element)) continue
    element.removeAttribute('inert')
    madeInert.delete(element)
  }
  for (const element of inert) {
    if (element.hasAttribute('inert')) continue
    element.setAttribute('inert', '')
    madeInert.add(element)
  }
}

function focusLayer(layer: HTMLElement, initial?: HTMLElement | null): void {
  const first = initial ?? focusableWithin(layer)[0]
  if (first) first.focus()
  else focusContainer(layer)
}

/** Returns what gets the focus back. A menu closes when something in it is chosen: its button stays. */
function openerOf(focused: Element | null): HTMLElement | undefined {
  const menu = focused?.closest('[popover]')
  const button = menu && document.querySelector(`[popovertarget="${CSS.escape(menu.id)}"]`)
  const opener = button ?? focused
  return opener instanceof HTMLElement ? opener : undefined
}

/** Returns the elements around another one, the nearest first, up to the whole page. */
function surroundingsOf(element: HTMLElement | undefined): HTMLElement[] {
  const parent = element?.parentElement
  return parent && !parent.matches('main, body') ? [parent, ...surroundingsOf(parent)] : []
}

function focusContainer(container: HTMLElement, preventScroll = false): void {
  if (!container.hasAttribute('tabindex')) container.tabIndex = -1
  container.focus({ preventScroll })
}

/** Whether a `PopPanel` or the list of a select is open in the dialog. */
export function hasOpenPanel(container: HTMLElement | null | undefined): boolean {
  return container?.querySelector('[popovertarget][aria-expanded="true"], select:open') != null
}

/** Whether Escape should close an open suggestion list instead of the dialog. */
function belongsToOpenCombobox(target: EventTarget | null, container: HTMLElement): boolean {
  if (!(target instanceof Element)) return false
  const open = '[role="combobox"][aria-expanded="true"]'
  if (target.closest(open)) return true
  const list = target.closest('[role="listbox"][id]')
  return (
    list !== null &&
    [...container.querySelectorAll(open)].some((box) =>
      box.getAttribute('aria-controls')?.split(/\s+/).includes(list.id),
    )
  )
}

/**
 * Keeps the focus inside a dialog while it is open, and returns it when the dialog closes. With several open dialogs,
 * only the topmost handles keys.
 */
export function useFocusTrap(options: FocusTrapOptions): void {
  const container = () => toValue(options.container)
  const trap: Trap = { container, level: 0, inertBackground: false }
  let engaged = false
  let returnFocusTo: HTMLElement | undefined
  let around: HTMLElement[] = []
  /** Counts openings and closings: work that waits for the next tick checks that nothing has changed. */
  const turns = ref(0)

  function engage(): void {
    engaged = true
    trap.level = options.level ?? traps.at(-1)?.level ?? 0
    const above = traps.findIndex(({ level }) => level > trap.level)
    traps.splice(above < 0 ? traps.length : above, 0, trap)
    dialogCount.value = traps.length
    returnFocusTo ??= openerOf(document.activeElement)
    around = surroundingsOf(returnFocusTo)
    document.addEventListener('keydown', onKeydown, true)
    turns.value++
  }

  function release(): void {
    if (!engaged) return
    engaged = false
    traps.splice(traps.indexOf(trap), 1)
    dialogCount.value = traps.length
    document.removeEventListener('keydown', onKeydown, true)
    trap.inertBackground = false
    updateInert()
    turns.value++
  }

  function afterDrawing(): void {
    if (!engaged) {
      if (returnFocusTo?.isConnected) returnFocusTo.focus({ preventScroll: true })
      else void nextTick(focusWhatIsLeft)
      returnFocusTo = undefined
      // A dialog that opened below the closed one gets the focus now.
      const next = traps.at(-1)?.container()
      if (next && !next.contains(document.activeElement)) focusLayer(next)
      return
    }
    trap.inertBackground = options.inertBackground ?? true
    updateInert()
    const layer = container()
    if (layer) focusLayer(layer, toValue(options.initialFocus))
  }

  /** The page has replaced the opener meanwhile. Unless the page itself sets the focus, Tab goes on where it was. */
  function focusWhatIsLeft(): void {
    const left = around.find((element) => element.isConnected)
    if (left && !engaged && document.activeElement === document.body) focusContainer(left, true)
  }

  function onKeydown(event: KeyboardEvent): void {
    const layer = container()
    if (!layer || traps.at(-1) !== trap || event.isComposing) return
    if (event.key === 'Escape' && options.onEscape) {
      if (belongsToOpenCombobox(event.target, layer) || hasOpenPanel(layer)) return
      event.stopPropagation()
      options.onEscape()
    } else if (event.key === 'Tab') {
      keepTabInside(event, layer)
    }
  }

  // Synchronous, to remember the focused element before the dialog's content takes the focus.
  watch(
    () => toValue(options.active ?? true) && Boolean(container()),
    (open) => (open ? engage() : release()),
    { immediate: true, flush: 'sync' },
  )
  watch(turns, afterDrawing, { flush: 'post' })
  onScopeDispose(() => {
    if (!engaged) return
    release()
    void nextTick(afterDrawing)
  })
}

function keepTabInside(event: KeyboardEvent, layer: HTMLElement): void {
  const reachable = focusableWithin(layer)
  const first = reachable[0]
  const last = reachable.at(-1)
  if (!first || !last) {
    event.preventDefault()
    focusContainer(layer)
    return
  }
  const focused = document.activeElement
  if (layer.contains(focused) && focused !== (event.shiftKey ? first : last)) return
  event.preventDefault()
  ;(event.shiftKey ? last : first).focus()
}
