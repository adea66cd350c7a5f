import { onScopeDispose, type Ref, ref, watch } from 'vue'
import { keptDrafts } from '@shared/lib/keptDrafts'
import { beforeSessionReset } from '@shared/lib/serverStateBus'
import { plainCopy } from '@shared/utils/plainCopy'
import { type MayLeave, useUnsavedChangesGuard } from './useUnsavedChangesGuard'

interface UnsavedWork<T> {
  /**
   * The form, with whatever else the work belongs to: the record, and the HH account if the texts are about one. Work
   * that belongs elsewhere waits until that is open again.
   */
  name: () => string
  dirty: Readonly<Ref<boolean>>
  saving?: Readonly<Ref<boolean>>
  /** The page asks its question while this is true. */
  prompt: Ref<boolean>
  /** Rules of its own for leaving: see `useUnsavedChangesGuard`. */
  mayLeave?: MayLeave
  /** The form shows what the server holds, so that unsaved edits can come back on top of it. */
  ready: () => boolean
  /** Returns what the user has typed, without passwords and API keys. */
  take: () => T
  /** Puts it back into the form. */
  bringBack: (typed: T) => void
}

/**
 * Keeps what a user has typed into a form from being lost: the page asks before they leave, and when their session
 * expires, they find it in the form after they have signed in again.
 */
export function useUnsavedWork<T>(work: UnsavedWork<T>) {
  const { name, dirty, saving = ref(false), prompt, mayLeave, ready, take, bringBack } = work
  onScopeDispose(
    beforeSessionReset(() => {
      if (dirty.value) keptDrafts.set(name(), plainCopy(take()))
    }),
  )
  watch(
    () => (ready() ? name() : undefined),
    (form) => {
      if (form === undefined || !keptDrafts.has(form)) return
      const typed = keptDrafts.get(form) as T
      keptDrafts.delete(form)
      bringBack(typed)
    },
    { immediate: true },
  )
  return useUnsavedChangesGuard(dirty, saving, prompt, mayLeave)
}
