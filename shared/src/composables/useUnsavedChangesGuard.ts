import { onScopeDispose, type Ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import { isLeaveGranted, registerLeaveQuestion } from '@shared/lib/leaveQuestion'
import { holdRouteNavigationIndicator } from '@shared/lib/routeNavigationIndicator'
import { warnBeforeUnload } from '@shared/lib/unloadWarning'

/** Decides whether the user may leave; `ask` shows the page's question and returns the user's answer. */
export type MayLeave = (ask: () => Promise<boolean>) => boolean | Promise<boolean>

/**
 * Keeps unsaved work from being lost by a navigation, a sign-out or a closing window. Forms in which the user types use
 * `useUnsavedWork`, which also keeps their texts when the session expires. The page shows its question
 * while `prompt` is true, and passes the user's answer to `resolveLeave`.
 *
 * By default the question is asked at once. A page with rules of its own passes `mayLeave`, which runs only while
 * `dirty` or `saving` is true:
 *
 *   useUnsavedChangesGuard(dirty, saving, prompt, async (ask) => (await save()) || ask())
 *
 * A page with several guards is asked in the order in which it creates them.
 */
export function useUnsavedChangesGuard(
  dirty: Readonly<Ref<boolean>>,
  saving: Readonly<Ref<boolean>>,
  prompt: Ref<boolean>,
  mayLeave: MayLeave = (ask) => ask(),
) {
  let decision: Promise<boolean> | undefined
  let closeQuestion: ((leave: boolean) => void) | undefined
  let allowIndicator = () => {}

  const hasUnsaved = () => dirty.value || saving.value

  /** Returns whether the user may leave. Requests that come while it is being decided share one decision. */
  function requestLeave(): boolean | Promise<boolean> {
    if (decision) return decision
    if (!hasUnsaved()) return true
    const own = Promise.resolve(mayLeave(ask)).finally(() => {
      allowIndicator()
      if (decision === own) decision = undefined
    })
    // The loading screen of a slow navigation must cover neither the page while it saves nor its question.
    allowIndicator = holdRouteNavigationIndicator()
    decision = own
    return own
  }

  function ask(): Promise<boolean> {
    prompt.value = true
    return new Promise((resolve) => (closeQuestion = resolve))
  }

  function resolveLeave(leave: boolean): void {
    prompt.value = false
    closeQuestion?.(leave)
    closeQuestion = undefined
  }

  // A save that was already running when the user wanted to leave answers the question by succeeding.
  watch(hasUnsaved, (unsaved) => {
    if (!unsaved && prompt.value) resolveLeave(true)
  })

  const removeGuard = useRouter().beforeEach((to, from) =>
    to.fullPath === from.fullPath || isLeaveGranted() ? true : requestLeave(),
  )
  const removeQuestion = registerLeaveQuestion(requestLeave)
  const removeWarning = warnBeforeUnload(hasUnsaved)
  onScopeDispose(() => {
    removeGuard()
    removeQuestion()
    removeWarning()
    resolveLeave(false)
    // A save may take long, and the user may be elsewhere by now.
    allowIndicator()
  })

  return { requestLeave, resolveLeave }
}
