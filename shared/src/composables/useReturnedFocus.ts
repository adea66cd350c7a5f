import { onMounted, onScopeDispose, type Ref } from 'vue'

/**
 * Returns the focus to a control below `root` that was disabled while its change was being saved, alone or with its
 * `fieldset`, unless the user has moved on to another control.
 */
export function useReturnedFocus(root: Readonly<Ref<HTMLElement | null>>) {
  let waiting: Node | null = null
  let focused: HTMLElement | null = null

  const observer = new MutationObserver((changes) => {
    for (const { target } of changes) {
      if (!(target instanceof HTMLElement)) continue
      // The browser removes the focus only when it draws the next frame. In a select, the chosen option has it until then.
      const { activeElement } = document
      if (target.matches(':disabled') && target.contains(activeElement)) {
        waiting = target
        focused = target.matches('fieldset') ? (activeElement as HTMLElement) : target
      }
      if (target !== waiting || target.matches(':disabled')) continue
      waiting = null
      if (document.activeElement === document.body) focused?.focus({ preventScroll: true })
    }
  })

  // Some versions of the browser remove it at once, before the observer is called.
  const onFocusOut = ({ target }: FocusEvent) => {
    if (!(target instanceof HTMLElement) || !target.matches(':disabled')) return
    focused = target.closest('select') ?? target
    waiting = target.closest('[disabled]')
  }

  onMounted(() => {
    if (!root.value) return
    observer.observe(root.value, { subtree: true, attributeFilter: ['disabled'] })
    root.value.addEventListener('focusout', onFocusOut)
  })
  onScopeDispose(() => observer.disconnect())
}
