import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { onBeforeRouteLeave } from 'vue-router'
import { isAuthenticated } from '@/auth'
import type { WritingStudio } from '@/composables/useWritingStudio'
import { registerWritingLeaveGuard } from '@/lib/writingLeaveGuard'
import { warnBeforeUnload } from '@shared/lib/unloadWarning'

/** Most texts are saved sooner, and need no message. */
const QUICK_MS = 200
const WAIT = 'Дождитесь результата публикации или проверки состояния.'

/**
 * Keeps the user on the page until their text is saved and the state of its publication is known. `isLeaving` is true
 * while the page closes as soon as the text is saved. If it can't be saved, `answer` is set, and takes the user's answer
 * to the question whether they leave without their last edits.
 */
export function useWritingLeave(studio: WritingStudio, publication: { leave: () => boolean }) {
  const isLeaving = ref(false)
  const answer = shallowRef<((leave: boolean) => void) | null>(null)
  /** Says why the page must stay open, if it must. */
  function mayLeave(): boolean {
    const isFree = publication.leave()
    if (!isFree) studio.error = WAIT
    return isFree
  }
  watch(publication.leave, () => {
    if (studio.error === WAIT) studio.error = ''
  })

  async function saveFirst(): Promise<boolean> {
    const timer = setTimeout(() => (isLeaving.value = true), QUICK_MS)
    let isSaved = await studio.flush()
    // The sidecar didn't answer. The studio would try again soon, so the page waits for that, too.
    if (!isSaved && studio.saveState === 'unsaved') isSaved = await studio.flush()
    clearTimeout(timer)
    isLeaving.value = false
    return isSaved
  }

  async function askToLeave(): Promise<boolean> {
    answer.value?.(false)
    const answered = new Promise<boolean>((resolve) => (answer.value = resolve))
    const own = answer.value
    const leave = await answered
    if (answer.value === own) answer.value = null
    return leave
  }
  // The studio goes on trying.
  watch(
    () => studio.dirty,
    (isDirty) => {
      if (!isDirty) answer.value?.(true)
    },
  )

  onBeforeRouteLeave(async ({ path }) => {
    // The session has ended. The studio saves the last edits after the page has closed.
    if (path === '/login' || !isAuthenticated()) return true
    if (!mayLeave()) return false
    if (!studio.dirty || (await saveFirst())) return true
    // Otherwise nobody could leave while the sidecar doesn't respond.
    if (studio.saveState === 'unsaved' && !studio.remote) return askToLeave()
    studio.error ||= 'Сохраните копию или повторите сохранение, прежде чем уйти со страницы.'
    return false
  })
  onScopeDispose(registerWritingLeaveGuard(() => (mayLeave() ? saveFirst() : Promise.resolve(false))))
  onScopeDispose(warnBeforeUnload(() => studio.dirty || !publication.leave()))
  onScopeDispose(() => answer.value?.(false))
  return { isLeaving, answer }
}
