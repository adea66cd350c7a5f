import { onScopeDispose, type Ref, watch } from 'vue'
import { keptDrafts } from '@shared/lib/keptDrafts'
import { beforeSessionReset } from '@shared/lib/serverStateBus'
import { plainCopy } from '@shared/utils/plainCopy'

export interface KeptWork<T> {
  /**
   * The form, with whatever else the work belongs to: the record, and the HH account if the texts are about one. Work
   * that belongs elsewhere waits until that is open again.
   */
  name: () => string
  dirty: Readonly<Ref<boolean>>
  /** The form shows what the server holds, so that unsaved edits can come back on top of it. */
  ready: () => boolean
  /** Returns what the user has typed, without passwords and API keys. */
  take: () => T
  /** Puts it back into the form. */
  bringBack: (typed: T) => void
}

/** Keeps unsaved work when the session expires: its user finds it in the form after they have signed in again. */
export function useKeptWork<T>({ name, dirty, ready, take, bringBack }: KeptWork<T>): void {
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
}
