/*
 * Keeps two lists in step with the server and with `open`, which knows the signed-in user and the
 * open document. Each load notes what it was asked for, waits, and drops its answer or failure if
 * a newer load has begun or the user or document has changed. Errors are shown through
 * `open.error`, which saving uses too, so a load must not clear a message about unsaved text. A
 * save reloads the documents, and a change of user empties both lists.
 */
import { reactive, ref, shallowRef } from 'vue'
import type { SidecarClient, WritingDraft, WritingVersion, WritingVersionPage } from '@/lib/SidecarClient'
import { explain } from '@/lib/writingErrors'
import { useLatest } from '@shared/composables/useLatest'
import type { OpenDraft } from './useOpenDraft'

/**
 * The filters don't contain the page size, so this number has to equal the one that the sidecar
 * uses.
 */
const DRAFTS_PER_PAGE = 50

/** Loads the list of the user's documents, page by page, and the versions of the open document. */
export function useDraftLists(client: () => Promise<SidecarClient>, open: OpenDraft) {
  const library = shallowRef<WritingDraft[]>([])
  const total = ref(0)
  /** The list of documents has loaded at least once. */
  const libraryRead = ref(false)
  /** The last attempt to load the list of documents has failed. */
  const libraryFailed = ref(false)
  const filters = reactive({ search: '', format: '', archived: false, offset: 0 })
  const versions = shallowRef<WritingVersion[]>([])
  const versionTotal = ref(0)
  const versionOffset = ref(0)
  /** The content of the version that the user is looking at. */
  const historical = shallowRef<WritingVersionPage['draft']>(null)
  // The two kinds of loads are tracked apart, so that loading versions doesn't outdate a running
  // load of the documents.
  const libraryReads = useLatest()
  const versionReads = useLatest()

  async function loadLibrary(): Promise<void> {
    if (!open.checkOwner()) return
    const isOwner = open.captureOwner()
    const isCurrent = libraryReads.begin()
    // A copy, because the user can change the filters during the request, and the offset is
    // compared with the answer below.
    const asked = { ...filters }
    try {
      const page = await (await client()).writingList(asked)
      if (!isOwner() || !isCurrent() || !open.isOwnedBy(page.owner_id)) return
      // The offset of the last page that has documents: a total of 120 gives (3 - 1) * 50 = 100,
      // and a total of 0 gives 0.
      const lastPage = Math.max(0, Math.ceil(page.total / DRAFTS_PER_PAGE) - 1) * DRAFTS_PER_PAGE
      // The page can have become empty, for example at offset 50 when only 50 documents are left.
      // The last page is loaded instead. At that offset the condition is false, so the repetition
      // ends unless the total shrinks again.
      if (!page.drafts.length && asked.offset > lastPage) {
        filters.offset = lastPage
        return await loadLibrary()
      }
      library.value = page.drafts
      total.value = page.total
      libraryRead.value = true
      // Removes the message only if an earlier load of this list failed, and keeps it while text
      // is unsaved.
      if (libraryFailed.value && open.saveState.value !== 'unsaved') open.error.value = ''
      libraryFailed.value = false
    } catch (failure) {
      if (!isOwner() || !isCurrent()) return
      open.error.value = explain(failure)
      libraryFailed.value = true
    }
  }

  async function loadVersions(offset = 0, version?: number): Promise<void> {
    const document = open.draft.value
    if (!document || !open.checkOwner()) return
    const isCurrent = versionReads.begin()
    try {
      const page = await (await client()).writingVersions(document.id, offset, version)
      if (!isCurrent() || !open.matches(document) || page.owner_id !== document.owner_id) return
      versions.value = page.versions
      versionTotal.value = page.total
      // Set only after a success, so that the offset belongs to the versions that are shown.
      versionOffset.value = offset
      // An answer without a draft, as when just turning pages, closes the version that was being
      // looked at.
      historical.value = page.draft ?? null
    } catch (failure) {
      if (isCurrent() && open.matches(document)) open.error.value = explain(failure)
    }
  }

  /** Call it when another document is opened. */
  function clearVersions(): void {
    // Comparing the document isn't enough: if the same one is opened again, an answer from before
    // would still match.
    versionReads.cancel()
    versions.value = []
    versionTotal.value = versionOffset.value = 0
    historical.value = null
  }

  open.onSaved(() => void loadLibrary())
  // Runs inside `checkOwner`, so even the check after a request can empty the lists before the
  // answer is dropped. The filters are kept.
  open.onOwnerChange(() => {
    libraryReads.cancel()
    library.value = []
    total.value = 0
    libraryRead.value = libraryFailed.value = false
    clearVersions()
  })

  return {
    library,
    total,
    libraryRead,
    libraryFailed,
    filters,
    versions,
    versionTotal,
    versionOffset,
    historical,
    loadLibrary,
    loadVersions,
    clearVersions,
  }
}
