import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { onBeforeRouteLeave } from 'vue-router'
import { isAuthenticated } from '@/auth'
import type { WritingStudio } from '@/composables/useWritingStudio'
import { registerWritingLeaveGuard } from '@/lib/writingLeaveGuard'
import { warnBeforeUnload } from '@shared/lib/unloadWarning'

/** A message appears only if saving takes longer than this. */
const QUICK_MS = 200
const WAIT = 'Дождитесь результата публикации или проверки состояния.'

/**
 * Keeps the user on the page until their text is saved and the result of a publication is known. `isLeaving` is true
 * while the page waits for the save before it closes. If saving fails, the user is asked whether to leave without their
 * latest changes: `answer` is then a function, which the page calls with their decision.
 */
export function useWritingLeave(studio: WritingStudio, publication: { leave: () => boolean }) {
  const isLeaving = ref(false)
  const answer = shallowRef<((leave: boolean) => void) | null>(null)
  /** Returns false, and shows why, if a publication keeps the page open. */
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
    // The sidecar didn't answer. The studio would repeat the request in a few seconds anyway, so do it now and wait.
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
  // While the question is open, the studio goes on trying to save. If that succeeds, the page closes.
  watch(
    () => studio.dirty,
    (isDirty) => {
      if (!isDirty) answer.value?.(true)
    },
  )

  onBeforeRouteLeave(async ({ path }) => {
    // The session has ended. The studio saves the latest text after the page has closed.
    if (path === '/login' || !isAuthenticated()) return true
    if (!mayLeave()) return false
    if (!studio.dirty || (await saveFirst())) return true
    // Without this question, the user could not leave as long as the sidecar doesn't respond.
    if (studio.saveState === 'unsaved' && !studio.remote) return askToLeave()
    studio.error ||= 'Сохраните копию или повторите сохранение, прежде чем уйти со страницы.'
    return false
  })
  onScopeDispose(registerWritingLeaveGuard(() => (mayLeave() ? saveFirst() : Promise.resolve(false))))
  onScopeDispose(warnBeforeUnload(() => studio.dirty || !publication.leave()))
  onScopeDispose(() => answer.value?.(false))
  return { isLeaving, answer }
}
