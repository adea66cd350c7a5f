import { onScopeDispose, ref, watch } from 'vue'
import { onBeforeRouteLeave } from 'vue-router'
import { isAuthenticated } from '@/auth'
import type { WritingStudio } from '@/composables/useWritingStudio'
import { registerWritingLeaveGuard } from '@/lib/writingLeaveGuard'
import { warnBeforeUnload } from '@shared/lib/unloadWarning'

/** Most texts are saved sooner, and need no message. */
const QUICK_MS = 200
const WAIT = 'Дождитесь результата публикации или проверки состояния.'

/**
 * Keeps the user on the page until their text is saved and the state of its publication is known. Returns whether the
 * page closes as soon as the text is saved.
 */
export function useWritingLeave(studio: WritingStudio, publication: { leave: () => boolean }) {
  const isLeaving = ref(false)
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

  onBeforeRouteLeave(async ({ path }) => {
    // The session has ended. The studio saves the last edits after the page has closed.
    if (path === '/login' || !isAuthenticated()) return true
    if (!mayLeave()) return false
    if (!studio.dirty || (await saveFirst())) return true
    studio.error ||= 'Сохраните копию или повторите сохранение, прежде чем уйти со страницы.'
    return false
  })
  onScopeDispose(registerWritingLeaveGuard(() => (mayLeave() ? saveFirst() : Promise.resolve(false))))
  onScopeDispose(warnBeforeUnload(() => studio.dirty || !publication.leave()))
  return isLeaving
}
