import type { SidecarClient, WritingContent, WritingDraft } from '@/lib/SidecarClient'
import { writingContent, writingContentKey } from '@/lib/writingContent'
import { writingErrorCode } from '@/lib/writingErrors'

/**
 * Saves what was typed last when the page goes away before its save has ended, for example because the session has
 * expired. `first` is the content of a new document whose creation wasn't confirmed, `answer` that of the last write. A
 * text that is refused because the document has changed elsewhere becomes a document of its own.
 */
export async function saveLastEdits(
  client: () => Promise<SidecarClient>,
  last: WritingDraft,
  first: WritingContent | null,
  answer: Promise<WritingDraft> | null,
): Promise<void> {
  const content = writingContent(last)
  const { id, owner_id: owner } = last
  try {
    const sidecar = await client()
    let stored = await answer?.catch(() => null)
    if (stored?.id !== id || stored.revision < last.revision) stored = null
    if (last.revision === 0) stored ??= await sidecar.writingCreate(id, owner, first ?? content)
    if (stored && writingContentKey(stored) === writingContentKey(content)) return
    try {
      await sidecar.writingSave(id, owner, stored?.revision ?? last.revision, content)
    } catch (failure) {
      if (writingErrorCode(failure) !== 'revision_conflict') throw failure
      await sidecar.writingCreate(crypto.randomUUID(), owner, content)
    }
  } catch {
    // The page is gone, so there is nobody to tell.
  }
}
