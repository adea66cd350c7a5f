import { onScopeDispose } from 'vue'
import { keptDrafts } from '@shared/lib/keptDrafts'
import { onServerStateEvent } from '@shared/lib/serverStateBus'
import { plainCopy } from '@shared/utils/plainCopy'

/**
 * Keeps what the user has typed on a page when their session expires. `unsaved` returns it, or null. Call this before
 * `useLoad`, which forgets its data at the same moment.
 *
 * Returns a function for the next visit: once the page has loaded, it hands out what was kept, but only once.
 */
export function useKeptDraft<T>(page: string, unsaved: () => T | null): () => T | undefined {
  onScopeDispose(
    onServerStateEvent((event) => {
      const draft = event === 'session-reset' ? unsaved() : null
      if (draft !== null) keptDrafts.set(page, plainCopy(draft))
    }),
  )
  return () => {
    const draft = keptDrafts.get(page) as T | undefined
    keptDrafts.delete(page)
    return draft
  }
}
