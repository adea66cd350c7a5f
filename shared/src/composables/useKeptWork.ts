import { onScopeDispose, type Ref, watch } from 'vue'
import { keptDrafts } from '@shared/lib/keptDrafts'
import { beforeSessionReset } from '@shared/lib/serverStateBus'
import { withEdits } from '@shared/lib/userEdits'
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
  /** Returns the values of the form, without passwords and API keys. */
  take: () => T
  /**
   * Returns the same values as they were before the user's edits. A form of values that the server holds needs it: only
   * the edits come back then, and whatever was saved elsewhere in the meantime stays.
   */
  saved?: () => Partial<T> | undefined
  /** Puts values back into the form. */
  bringBack: (values: T) => void
}

/** An entry of `keptDrafts`. */
export interface KeptForm<T> {
  typed: T
  before?: Partial<T>
}

/** Keeps unsaved work when the session expires: its user finds it in the form after they have signed in again. */
export function useKeptWork<T>({ name, dirty, ready, take, saved, bringBack }: KeptWork<T>): void {
  onScopeDispose(
    beforeSessionReset(() => {
      if (dirty.value) keptDrafts.set(name(), plainCopy<KeptForm<T>>({ typed: take(), before: saved?.() }))
    }),
  )
  watch(
    () => (ready() ? name() : undefined),
    (form) => {
      if (form === undefined || !keptDrafts.has(form)) return
      const { typed, before } = keptDrafts.get(form) as KeptForm<T>
      keptDrafts.delete(form)
      bringBack(before ? withEdits(plainCopy(take()), before, typed) : typed)
    },
    { immediate: true },
  )
}
