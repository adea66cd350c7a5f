import { type Ref, ref } from 'vue'
import { type KeptWork, useKeptWork } from './useKeptWork'
import { type MayLeave, useUnsavedChangesGuard } from './useUnsavedChangesGuard'

interface UnsavedWork<T> extends KeptWork<T> {
  /** Leaving would lose something; `dirty` unless there are edits that don't deserve a question. */
  losable?: Readonly<Ref<boolean>>
  saving?: Readonly<Ref<boolean>>
  /** The page asks its question while this is true. */
  prompt: Ref<boolean>
  /** Rules of its own for leaving: see `useUnsavedChangesGuard`. */
  mayLeave?: MayLeave
}

/**
 * Keeps what a user has typed into a form from being lost: the page asks before they leave, and when their session
 * expires, they find it in the form after they have signed in again.
 */
export function useUnsavedWork<T>(work: UnsavedWork<T>) {
  const { losable = work.dirty, saving = ref(false), prompt, mayLeave } = work
  useKeptWork(work)
  return useUnsavedChangesGuard(losable, saving, prompt, mayLeave)
}
