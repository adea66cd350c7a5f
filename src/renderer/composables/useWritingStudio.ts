import { computed, reactive, ref, watch } from 'vue'
import { getAuthenticatedAccountId } from '@/auth'
import { useDraftLists } from '@/components/writing/useDraftLists'
import { type StudioConnection, useOpenDraft } from '@/components/writing/useOpenDraft'
import { useProfileImport } from '@/components/writing/useProfileImport'
import { useProposals } from '@/components/writing/useProposals'
import { desktopBridge } from '@/lib/desktopBridge'
import {
  SidecarClient,
  SidecarRequestError,
  type WritingContent,
  type WritingDraft,
} from '@/lib/SidecarClient'
import { moveUnfinishedWriting } from '@/lib/unfinishedWriting'
import { emptyWritingContent, writingContent, writingContentKey } from '@/lib/writingContent'
import { api } from '@shared/api'

export type WritingStudio = ReturnType<typeof useWritingStudio>

interface Dependencies extends Partial<StudioConnection> {
  generate?: typeof api.linkedinWriting
}

/**
 * The state of the page for writing LinkedIn texts: the open document, the list of documents, the saved versions, and
 * the AI's proposals. Documents belong to one user. If another user signs in, everything is closed.
 */
export function useWritingStudio({
  account = getAuthenticatedAccountId,
  client = async () => new SidecarClient(await desktopBridge().getSidecar()),
  generate = api.linkedinWriting,
}: Dependencies = {}) {
  const open = useOpenDraft({ account, client })
  const lists = useDraftLists(client, open)
  const { draft, error, notice, edit } = open

  const working = ref(false)
  /** The document is being published and can't be changed. The publication sets this. */
  const publishing = ref(false)
  const busy = computed(() => working.value || publishing.value)
  /** Whether the AI also gets the user's active resume. */
  const includeResume = ref(false)
  watch(includeResume, () => edit.value++, { flush: 'sync' })
  open.onOwnerChange(() => (includeResume.value = false))

  /**
   * Runs an operation, unless another one is running, and returns whether it has succeeded. The operation has to stop
   * when `isOwner` returns false: then another user has signed in.
   */
  async function exclusively(operation: (isOwner: () => boolean) => Promise<boolean>): Promise<boolean> {
    if (busy.value || !open.checkOwner()) return false
    const isOwner = open.captureOwner()
    working.value = true
    try {
      return await operation(isOwner)
    } catch (failure) {
      if (isOwner()) await open.explainFailure(failure)
      return false
    } finally {
      working.value = false
    }
  }

  const waiting: (() => void)[] = []
  const applyWaiting = () => waiting.splice(0).forEach((change) => change())
  /** Calls `change` as soon as no operation is running that would overwrite its result. */
  function whenFree(change: () => void): void {
    waiting.push(change)
    if (!busy.value) applyWaiting()
  }
  watch(busy, (isBusy) => isBusy || applyWaiting(), { flush: 'sync' })

  /** Saves the open document. Returns false if that failed; then no other document can be opened. */
  async function saveBeforeSwitch(): Promise<boolean> {
    do {
      applyWaiting()
      if (!(await open.flush())) return false
    } while (open.dirty.value || waiting.length)
    return true
  }

  function switchTo(document: WritingDraft): void {
    proposals.cancelGeneration()
    proposals.proposal.value = null
    lists.clearVersions()
    open.show(document)
    error.value = notice.value = ''
  }

  const newDraft = (content: WritingContent = emptyWritingContent()) =>
    exclusively(async (isOwner) => {
      if (!(await saveBeforeSwitch()) || !isOwner()) return false
      const now = new Date().toISOString()
      switchTo({
        ...writingContent(content),
        id: crypto.randomUUID(),
        owner_id: Number(account()),
        schema_version: 1,
        revision: 0,
        reviewed_revision: null,
        archived_at: null,
        created_at: now,
        updated_at: now,
      })
      return open.flush()
    })

  const openDraft = (id: string) =>
    exclusively(async (isOwner) => {
      if (!(await saveBeforeSwitch()) || !isOwner()) return false
      const document = await (await client()).writingGet(id)
      if (!isOwner() || !open.isOwnedBy(document.owner_id)) return false
      // The text of the user's LinkedIn profile may have been added meanwhile.
      if (!(await saveBeforeSwitch()) || !isOwner()) return false
      switchTo(document)
      return true
    })

  /**
   * The id for a copy of the open document. It stays the same until the next change, so that a repeated attempt doesn't
   * create a second copy.
   */
  let reserved = { id: '', source: '', edit: -1 }
  function reserveCopyId(source: string): string {
    if (reserved.source !== source || reserved.edit !== edit.value) {
      reserved = { id: crypto.randomUUID(), source, edit: edit.value }
    }
    return reserved.id
  }

  /** Saves `content` as a new document. Without it, copies the open document and opens the copy. */
  async function saveCopy(content?: WritingContent, id?: string): Promise<boolean> {
    const source = draft.value
    if (!source) return false
    return exclusively(async (isOwner) => {
      const copyId = id ?? reserveCopyId(source.id)
      const create = (sidecar: SidecarClient) =>
        sidecar.writingCreate(copyId, source.owner_id, writingContent(content ?? source))
      const copy = await create(await client()).catch(async (failure: unknown) => {
        if (isRefusal(failure) || !isOwner()) throw failure
        // The answer may have been lost. A request with the same id doesn't create a second copy.
        return create(await client())
      })
      if (!isOwner() || !open.isOwnedBy(copy.owner_id)) return false
      if (!content) {
        moveUnfinishedWriting(source.id, copy.id)
        open.show(copy)
        // The versions that are shown belong to the old document.
        lists.clearVersions()
        void lists.loadVersions()
      }
      open.succeed('Копия сохранена в библиотеке.')
      await lists.loadLibrary()
      return true
    })
  }

  type Change = 'restore' | 'archive' | 'review' | 'checkpoint'

  function send(sidecar: SidecarClient, kind: Change, last: WritingDraft, value: unknown) {
    const guard = [last.id, last.owner_id, last.revision] as const
    switch (kind) {
      case 'restore':
        return sidecar.writingRestore(...guard, value as number)
      case 'archive':
        return sidecar.writingArchive(...guard, value as boolean)
      case 'review':
        return sidecar.writingSave(...guard, writingContent(last), true)
      case 'checkpoint':
        return value
          ? sidecar.writingCheckpoint(...guard, value as WritingContent, 'before_ai')
          : sidecar.writingCheckpoint(...guard)
    }
  }

  /**
   * Call it when the answer to a change was lost. Returns the stored document if it has the change, or null if it
   * doesn't.
   */
  async function findChanged(kind: Change, last: WritingDraft, value: unknown): Promise<WritingDraft | null> {
    const stored = await open.readStored()
    if (!stored) throw new Error('answer_lost')
    if (stored.revision === last.revision) return null
    const restored = async () => (await (await client()).writingVersions(last.id, 0, value as number)).draft
    const newText =
      kind === 'restore' ? await restored().catch(() => null) : kind === 'checkpoint' && (value as object)
    const expected = { ...last, ...newText }
    const isDone =
      writingContentKey(stored) === writingContentKey(expected) &&
      (kind !== 'archive' || !!stored.archived_at === value) &&
      (kind !== 'review' || stored.reviewed_revision === stored.revision)
    if (!isDone) throw new Error('revision_conflict')
    return stored
  }

  /**
   * Changes the stored document. "restore" brings back a version, "archive" archives the document or brings it back,
   * "review" marks it as checked by the user, and "checkpoint" saves a version and then replaces the text, if one is
   * given. Does nothing if the document has changed since `expectedEdit`.
   */
  const mutate = (kind: Change, value?: number | boolean | WritingContent, expectedEdit?: number) =>
    exclusively(async (isOwner) => {
      const isExpected = () => expectedEdit === undefined || expectedEdit === edit.value
      if (!(await open.flush()) || !isOwner() || !draft.value || !isExpected()) return false
      const last = draft.value
      const sentEdit = edit.value
      const sidecar = await client()
      if (!open.matches(last) || !isExpected()) return false
      const stored = await send(sidecar, kind, last, value).catch(async (failure: unknown) => {
        const changed = isRefusal(failure) ? null : await findChanged(kind, last, value)
        if (!changed) throw failure
        return changed
      })
      if (!open.matches(last)) return false
      if (edit.value === sentEdit) open.acceptStored(stored)
      else {
        open.acceptSaved(stored, stored)
        open.saveLater()
      }
      if (kind === 'restore') {
        proposals.proposal.value = null
        lists.historical.value = null
        edit.value++
      }
      open.succeed(kind === 'review' ? 'Вы отметили эту редакцию как проверенную.' : 'Изменение сохранено.')
      await lists.loadLibrary()
      await lists.loadVersions(lists.versionOffset.value)
      return true
    })

  const proposals = useProposals(open, {
    busy: () => busy.value,
    includeResume: () => includeResume.value,
    saveCopy,
    applyContent: (content, expectedEdit) => mutate('checkpoint', content, expectedEdit),
    generate,
  })
  const { importing, importProfile } = useProfileImport(client, open, whenFree)

  return reactive({
    draft,
    remote: open.remote,
    error,
    notice,
    saveState: open.saveState,
    inputError: open.inputError,
    dirty: open.dirty,
    checkOwner: open.checkOwner,
    update: open.update,
    flush: open.flush,
    fail: open.fail,
    succeed: open.succeed,
    /**
     * Call it when a request was refused because the stored document is newer. Loads that document or, if the user has
     * unsaved changes, shows the conflict.
     */
    catchUp: () => open.explainFailure('revision_conflict'),
    ...lists,
    ...proposals,
    busy,
    publishing,
    includeResume,
    importing,
    importProfile,
    newDraft,
    openDraft,
    saveCopy,
    mutate,
  })
}

/** Returns whether the sidecar has refused a request. After any other error, the request may have been carried out. */
const isRefusal = (failure: unknown) => failure instanceof SidecarRequestError
