import { onMounted, onScopeDispose, type Ref } from 'vue'

/**
 * A control that is disabled while its change is being stored loses the keyboard. Below `root` it gets it back as soon
 * as it is enabled again, unless the user has gone on to something else.
 */
export function useReturnedFocus(root: Readonly<Ref<HTMLElement | null>>) {
  let waiting: Node | null = null

  const observer = new MutationObserver((changes) => {
    for (const { target } of changes) {
      if (!(target instanceof HTMLElement)) continue
      // The browser takes the focus away only later, when it draws.
      if (target === document.activeElement && target.matches(':disabled')) waiting = target
      if (target !== waiting || target.matches(':disabled')) continue
      waiting = null
      if (document.activeElement === document.body) target.focus({ preventScroll: true })
    }
  })

  onMounted(() => {
    if (root.value) observer.observe(root.value, { subtree: true, attributeFilter: ['disabled'] })
  })
  onScopeDispose(() => observer.disconnect())
}
