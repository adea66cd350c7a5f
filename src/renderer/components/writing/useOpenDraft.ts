import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import {
  type SidecarClient,
  SidecarRequestError,
  type WritingContent,
  type WritingDraft,
} from '@/lib/SidecarClient'
import { writingContent, writingContentKey, writingInputError } from '@/lib/writingContent'
import { explain, writingErrorCode } from '@/lib/writingErrors'
import { plainCopy } from '@shared/utils/plainCopy'
import { saveLastEdits } from './saveLastEdits'

const AUTOSAVE_MS = 800
const OWNER_CHECK_MS = 500
/** How long to wait before a request without an answer is repeated. */
const REPEAT_MS = 5000
/** An error message stays at least that long, even if the user is typing and each save would remove it. */
const READING_MS = 5000

export interface StudioConnection {
  /** Returns the id of the signed-in user. */
  account: () => string | null
  client: () => Promise<SidecarClient>
}

export type OpenDraft = ReturnType<typeof useOpenDraft>

/**
 * Holds the open document and saves it while the user is typing. The sidecar stores documents and increases a
 * document's `revision` with each change. Each request contains the owner and the revision on which it is based, and is
 * refused if the stored document has others. Documents are never changed in place, so a reference to one is a snapshot.
 */
export function useOpenDraft({ account, client }: StudioConnection) {
  const draft = shallowRef<WritingDraft | null>(null)
  /**
   * The stored document, if it was changed elsewhere while the user has unsaved changes here. Nothing more is saved
   * until the user has saved their own text as a copy.
   */
  const remote = shallowRef<WritingDraft | null>(null)
  const error = ref('')
  const notice = ref('')
  const saveState = ref<'saved' | 'pending' | 'saving' | 'unsaved'>('saved')
  /** Increases with each change that the user can see. A result that was requested at another number is out of date. */
  const edit = ref(0)
  /** The stored content in a form that can be compared. Empty for a new document. */
  const baseline = ref('')

  const inputError = computed(() => (draft.value ? writingInputError(draft.value) : ''))
  const dirty = computed(
    () =>
      draft.value !== null &&
      (draft.value.revision === 0 || writingContentKey(draft.value) !== baseline.value),
  )

  let owner = account()
  let active = true
  let timer: ReturnType<typeof setTimeout> | undefined
  let reportedAt = -Infinity
  let saving: Promise<boolean> | null = null
  /**
   * The content with which a new document is being created. If no answer arrives, the same content has to be sent
   * again.
   */
  let first: WritingContent | null = null
  /** The answer to the last request that saved something. */
  let answer: Promise<WritingDraft> | null = null
  /** Contents that were sent without getting an answer. The sidecar may have stored any of them. */
  let unconfirmed: WritingContent[] = []
  /** The stored document may be newer than the one on the page, because a request to change it got no answer. */
  let isBehind = false
  const ownerListeners: (() => void)[] = []
  const saveListeners: (() => void)[] = []
  const catchUpListeners: ((stored: WritingDraft) => void)[] = []

  /** Returns whether the same user is still signed in. If not, closes the document. */
  function checkOwner(): boolean {
    const current = account()
    if (current === owner) return active && current !== null
    owner = current
    close()
    for (const listener of ownerListeners) listener()
    error.value = explain('owner_changed')
    return false
  }

  /** Returns a function that tells later whether the same user is still signed in. */
  function captureOwner(): () => boolean {
    const own = owner
    return () => checkOwner() && owner === own
  }

  const isOwnedBy = (ownerId: number) => Number(owner) === ownerId

  /** Returns whether an answer is about the open document and the signed-in user. */
  const matches = ({ id, owner_id: ownerId }: Pick<WritingDraft, 'id' | 'owner_id'>) =>
    checkOwner() && draft.value?.id === id && isOwnedBy(ownerId)

  function close(): void {
    clearTimeout(timer)
    draft.value = remote.value = null
    first = null
    unconfirmed = []
    isBehind = false
    baseline.value = ''
    saveState.value = 'saved'
    edit.value++
  }

  /** Opens a stored document, or a new one with revision 0. */
  function show(document: WritingDraft): void {
    close()
    draft.value = document
    if (document.revision > 0) baseline.value = writingContentKey(document)
  }

  function update(changes: Partial<WritingContent>): void {
    if (!checkOwner() || !draft.value) return
    // Copy only the list of facts. Copying a long text at each key press would slow down typing.
    const facts = changes.sources && { sources: plainCopy(changes.sources), ideas: [], review_items: [] }
    draft.value = { ...draft.value, ...changes, ...facts, reviewed_revision: null }
    edit.value++
    saveLater()
  }

  function saveLater(): void {
    clearTimeout(timer)
    saveState.value = 'pending'
    if (!remote.value) timer = setTimeout(() => void flush(), AUTOSAVE_MS)
  }

  /** Saves at once. Resolves to true if nothing unsaved is left. */
  async function flush(): Promise<boolean> {
    clearTimeout(timer)
    if (!checkOwner()) return false
    if (saving) {
      await saving
      return dirty.value && saveState.value !== 'unsaved' ? flush() : !dirty.value
    }
    if (!dirty.value && !isBehind) {
      // There is nothing to save: the user may have undone their change.
      endSave()
      return true
    }
    if (isRefused()) return false
    saving = save().finally(() => (saving = null))
    return saving
  }

  /** Returns true, and shows why, if the document can't be saved now. */
  function isRefused(): boolean {
    if (!inputError.value && !remote.value) return false
    error.value = inputError.value || explain('revision_conflict')
    return true
  }

  /** Saves the document, and then again if the user has typed more meanwhile. */
  async function save(): Promise<boolean> {
    if (isBehind && !(await catchUp())) return false
    while (draft.value && dirty.value) {
      if (isRefused()) {
        saveState.value = 'pending'
        return false
      }
      const last = draft.value
      saveState.value = 'saving'
      try {
        if (!(await write(last))) return false
      } catch (failure) {
        if (!matches(last)) return false
        saveState.value = 'unsaved'
        if (!(await explainFailure(failure)) || !matches(last)) return false
      }
    }
    endSave()
    for (const listener of saveListeners) listener()
    return true
  }

  /** Sends the current content. Returns false if another user or document is open when the answer arrives. */
  async function write(last: WritingDraft): Promise<boolean> {
    const { id, owner_id: owner, revision } = last
    const sidecar = await client()
    if (!matches(last)) return false
    const content = revision > 0 ? writingContent(last) : (first ??= writingContent(last))
    answer =
      revision > 0
        ? sidecar.writingSave(id, owner, revision, content)
        : sidecar.writingCreate(id, owner, content)
    const stored = await answer.catch((failure: unknown) => {
      if (!(failure instanceof SidecarRequestError)) {
        unconfirmed.push(content)
        if (matches(last)) repeatLater()
      }
      throw failure
    })
    if (!matches(last)) return false
    if (revision === 0 && stored.revision > 1 && !isSame(stored, content)) {
      remote.value = stored
      throw new Error('revision_conflict')
    }
    acceptSaved(stored, content)
    return true
  }

  function repeatLater(): void {
    clearTimeout(timer)
    timer = setTimeout(() => void flush(), REPEAT_MS)
  }

  function endSave(): void {
    saveState.value = 'saved'
    if (Date.now() - reportedAt > READING_MS) error.value = ''
  }

  /** Shows an error that has nothing to do with saving. It stays for some seconds even if a save succeeds meanwhile. */
  function report(problem: string): void {
    fail(problem)
    reportedAt = Date.now()
  }

  function fail(problem: string): void {
    error.value = problem
    notice.value = ''
    reportedAt = -Infinity
  }

  /** Shows a success. It replaces an earlier error, unless that says that the text is unsaved. */
  function succeed(news: string): void {
    notice.value = news
    if (saveState.value !== 'unsaved') error.value = ''
  }

  /** Call it when `sent` has been saved as `stored`. The user's later changes are kept. */
  function acceptSaved(stored: WritingDraft, sent: WritingContent): void {
    if (!draft.value || !matches(stored)) return
    first = null
    unconfirmed = []
    baseline.value = writingContentKey(sent)
    const merged = { ...stored, ...writingContent(draft.value) }
    draft.value = isSame(merged, sent) ? merged : { ...merged, reviewed_revision: null }
  }

  /** Replaces the document with the stored one. */
  function acceptStored(stored: WritingDraft): void {
    draft.value = stored
    baseline.value = writingContentKey(stored)
    saveState.value = 'saved'
  }

  /** Loads the stored document. Returns null if that failed; it is then repeated until it succeeds. */
  async function readStored(): Promise<WritingDraft | null> {
    const last = draft.value
    if (!last) return null
    const stored = await client()
      .then((sidecar) => sidecar.writingGet(last.id))
      .catch(() => null)
    if (!matches(last)) return null
    isBehind = !stored
    if (stored) return stored
    saveState.value = 'unsaved'
    repeatLater()
    return null
  }

  /**
   * Loads the stored document and shows it. Returns false if that failed, or if it would overwrite changes of the user:
   * in that case it is set as `remote`.
   */
  async function catchUp(): Promise<boolean> {
    const stored = await readStored()
    if (!stored || !draft.value) return false
    const key = writingContentKey(stored)
    const own = [draft.value, ...unconfirmed].map(writingContentKey)
    // Something else has changed than the text. The document may have been archived, for example.
    const hasSameText = key === baseline.value && stored.revision > draft.value.revision
    if (!dirty.value) {
      if (key !== baseline.value) edit.value++
      remote.value = null
      acceptStored(stored)
    } else if (hasSameText || own.includes(key)) acceptSaved(stored, stored)
    else {
      remote.value = stored
      fail(explain('revision_conflict'))
      return false
    }
    for (const listener of catchUpListeners) listener(stored)
    return true
  }

  /**
   * Shows why saving has failed. If the stored document is newer, it is loaded. Returns true if saving can be repeated
   * without overwriting another text.
   */
  async function explainFailure(failure: unknown): Promise<boolean> {
    fail(explain(failure))
    if (writingErrorCode(failure) !== 'revision_conflict' || !(await catchUp())) return false
    fail(explain('caught_up'))
    return true
  }

  const ownerTimer = setInterval(checkOwner, OWNER_CHECK_MS)
  onScopeDispose(() => {
    if (draft.value && dirty.value) void saveLastEdits(client, draft.value, first, answer)
    active = false
    clearInterval(ownerTimer)
    clearTimeout(timer)
  })

  return {
    draft,
    remote,
    error,
    notice,
    saveState,
    edit,
    inputError,
    dirty,
    checkOwner,
    captureOwner,
    isOwnedBy,
    matches,
    show,
    update,
    saveLater,
    flush,
    acceptSaved,
    acceptStored,
    readStored,
    explainFailure,
    report,
    fail,
    succeed,
    /** The listener is called when another user has signed in. */
    onOwnerChange: (listener: () => void) => void ownerListeners.push(listener),
    /** The listener is called after each successful save. */
    onSaved: (listener: () => void) => void saveListeners.push(listener),
    /** The listener is called when a newer document was loaded from the sidecar. */
    onCaughtUp: (listener: (stored: WritingDraft) => void) => void catchUpListeners.push(listener),
  }
}

const isSame = (one: WritingContent, other: WritingContent) =>
  writingContentKey(one) === writingContentKey(other)
