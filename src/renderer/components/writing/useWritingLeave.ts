import { onScopeDispose } from 'vue'
import { onBeforeRouteLeave } from 'vue-router'
import { isAuthenticated } from '@/auth'
import type { WritingStudio } from '@/composables/useWritingStudio'
import { registerWritingLeaveGuard } from '@/lib/writingLeaveGuard'
import { warnBeforeUnload } from '@shared/lib/unloadWarning'

/** Keeps the user on the page until their text is saved and the state of its publication is known. */
export function useWritingLeave(studio: WritingStudio, publication: { leave: () => boolean }): void {
  onBeforeRouteLeave(async ({ path }) => {
    // The session has ended. The studio saves the last edits after the page has closed.
    if (path === '/login' || !isAuthenticated()) return true
    if (!publication.leave()) {
      studio.error = 'Дождитесь результата публикации или проверки состояния.'
      return false
    }
    if (!studio.dirty || (await studio.flush())) return true
    studio.error ||= 'Сохраните копию или повторите сохранение, прежде чем уйти со страницы.'
    return false
  })
  onScopeDispose(
    registerWritingLeaveGuard(() => (publication.leave() ? studio.flush() : Promise.resolve(false))),
  )
  onScopeDispose(warnBeforeUnload(() => studio.dirty || !publication.leave()))
}
