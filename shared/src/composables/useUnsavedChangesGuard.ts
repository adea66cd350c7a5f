import { onScopeDispose, type Ref } from 'vue'
import { useRouter } from 'vue-router'
import { isLeaveGranted, registerLeaveQuestion } from '@shared/lib/leaveQuestion'
import { holdRouteNavigationIndicator } from '@shared/lib/routeNavigationIndicator'
import { isForcedReload } from '@shared/utils/externalLinks'

interface Question {
  answer: Promise<boolean>
  settle: (leave: boolean) => void
}

/**
 * Asks before unsaved work is left, by a navigation or by closing the window. The page shows its question
 * while `prompt` is set and answers it with `resolveLeave`.
 */
export function useUnsavedChangesGuard(
  dirty: Readonly<Ref<boolean>>,
  saving: Readonly<Ref<boolean>>,
  prompt: Ref<boolean>,
) {
  let question: Question | undefined

  const hasUnsaved = () => dirty.value || saving.value

  /** Whether leaving may go on; everybody who asks while the question is open gets its one answer. */
  function requestLeave(): boolean | Promise<boolean> {
    if (question) return question.answer
    if (!hasUnsaved()) return true
    prompt.value = true
    question = ask()
    return question.answer
  }

  function resolveLeave(leave: boolean): void {
    prompt.value = false
    const open = question
    question = undefined
    open?.settle(leave)
  }

  function warnBeforeUnload(event: BeforeUnloadEvent): void {
    if (!isForcedReload() && hasUnsaved()) event.preventDefault()
  }

  const removeGuard = useRouter().beforeEach((to, from) =>
    to.fullPath === from.fullPath || isLeaveGranted() ? true : requestLeave(),
  )
  const removeQuestion = registerLeaveQuestion(requestLeave)
  window.addEventListener('beforeunload', warnBeforeUnload)
  onScopeDispose(() => {
    removeGuard()
    removeQuestion()
    window.removeEventListener('beforeunload', warnBeforeUnload)
    resolveLeave(false)
  })

  return { requestLeave, resolveLeave }
}

/** Opens a question; the loading shell of a slow page must not cover it. */
function ask(): Question {
  const release = holdRouteNavigationIndicator()
  let settle: (leave: boolean) => void = () => {}
  const answer = new Promise<boolean>((resolve) => {
    settle = (leave) => {
      release()
      resolve(leave)
    }
  })
  return { answer, settle }
}
