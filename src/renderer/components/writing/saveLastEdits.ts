import type { SidecarClient, WritingContent, WritingDraft } from '@/lib/SidecarClient'
import { writingContent, writingContentKey } from '@/lib/writingContent'
import { writingErrorCode } from '@/lib/writingErrors'

/**
 * Saves the latest text of a document when the page closes before it is saved, for example because the session has
 * expired. `first` is the content of a new document that was sent but not confirmed yet, and `answer` belongs to the
 * last request that saved something. If the document has changed elsewhere, the text is saved as a new one.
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
    // The page is closed, so no error can be shown.
  }
}
