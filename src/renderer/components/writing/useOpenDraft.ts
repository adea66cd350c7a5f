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
/** How long the sidecar has to recover before a write without an answer is repeated. */
const REPEAT_MS = 5000
/** How long a message about something else outlasts the saves of a user who is typing. */
const READING_MS = 5000

export interface StudioConnection {
  /** Returns the signed-in user's id. */
  account: () => string | null
  client: () => Promise<SidecarClient>
}

export type OpenDraft = ReturnType<typeof useOpenDraft>

/**
 * The open document: its edits, and how they are saved. Each write names the owner and the revision that it is based on,
 * and is refused when either has changed. Records are replaced, never changed, so a reference is a snapshot.
 */
export function useOpenDraft({ account, client }: StudioConnection) {
  const draft = shallowRef<WritingDraft | null>(null)
  /** The stored document when it has changed elsewhere. Nothing is saved until the user has saved their text as a copy. */
  const remote = shallowRef<WritingDraft | null>(null)
  const error = ref('')
  const notice = ref('')
  const saveState = ref<'saved' | 'pending' | 'saving' | 'unsaved'>('saved')
  /** Grows with each change of what the user sees, so that a result for an older state can be told. */
  const edit = ref(0)
  /** The key of the stored content; empty for a new document. */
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
  /** The content of a new document that was sent and not yet confirmed. It is repeated as it was. */
  let first: WritingContent | null = null
  /** The answer to the write that was sent last. */
  let answer: Promise<WritingDraft> | null = null
  /** What was sent without an answer since the last successful save: the sidecar may have stored it. */
  let unconfirmed: WritingContent[] = []
  /** The stored document may be newer than the one on screen: a change of it was sent and never answered. */
  let isBehind = false
  const ownerListeners: (() => void)[] = []
  const saveListeners: (() => void)[] = []
  const catchUpListeners: ((stored: WritingDraft) => void)[] = []

  /** Returns whether the studio still serves the signed-in user. Closes everything when the user has changed. */
  function checkOwner(): boolean {
    const current = account()
    if (current === owner) return active && current !== null
    owner = current
    close()
    for (const listener of ownerListeners) listener()
    error.value = explain('owner_changed')
    return false
  }

  /** Returns a check that the user is still the same as now. */
  function captureOwner(): () => boolean {
    const own = owner
    return () => checkOwner() && owner === own
  }

  const isOwnedBy = (ownerId: number) => Number(owner) === ownerId

  /** Whether an answer is for the signed-in user and the open document. */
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

  /** Opens a document as it is stored, or a new one with revision 0. */
  function show(document: WritingDraft): void {
    close()
    draft.value = document
    if (document.revision > 0) baseline.value = writingContentKey(document)
  }

  function update(changes: Partial<WritingContent>): void {
    if (!checkOwner() || !draft.value) return
    // Only the list is copied. Copying a long text with each letter would slow down typing.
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

  /** Saves now. Resolves to true when nothing is unsaved any more. */
  async function flush(): Promise<boolean> {
    clearTimeout(timer)
    if (!checkOwner()) return false
    if (saving) {
      await saving
      return dirty.value && saveState.value !== 'unsaved' ? flush() : !dirty.value
    }
    if (!dirty.value && !isBehind) {
      // The user may have taken their edit back.
      endSave()
      return true
    }
    if (isRefused()) return false
    saving = save().finally(() => (saving = null))
    return saving
  }

  /** Returns whether the content can't be saved as it is, after saying why. */
  function isRefused(): boolean {
    if (!inputError.value && !remote.value) return false
    error.value = inputError.value || explain('revision_conflict')
    return true
  }

  /** Writes until what was typed meanwhile is saved as well. */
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

  /** Sends the content as it is now. Returns false when the user has changed meanwhile. */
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

  /** Shows the failure of something that runs while the user types. */
  function report(problem: string): void {
    fail(problem)
    reportedAt = Date.now()
  }

  function fail(problem: string): void {
    error.value = problem
    notice.value = ''
    reportedAt = -Infinity
  }

  /** Shows a success in place of an earlier failure, unless that is of a text which is still unsaved. */
  function succeed(news: string): void {
    notice.value = news
    if (saveState.value !== 'unsaved') error.value = ''
  }

  /** Takes over the stored revision and keeps what the user has typed since `sent`. */
  function acceptSaved(stored: WritingDraft, sent: WritingContent): void {
    if (!draft.value || !matches(stored)) return
    first = null
    unconfirmed = []
    baseline.value = writingContentKey(sent)
    const merged = { ...stored, ...writingContent(draft.value) }
    draft.value = isSame(merged, sent) ? merged : { ...merged, reviewed_revision: null }
  }

  /** Shows the document as it is stored now. */
  function acceptStored(stored: WritingDraft): void {
    draft.value = stored
    baseline.value = writingContentKey(stored)
    saveState.value = 'saved'
  }

  /** Reads the document as it is stored. Returns null without an answer, and then tries again until there is one. */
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
   * Shows the document as it is stored. If that would replace other edits of the user, it becomes `remote` instead.
   * Returns false then, and without an answer.
   */
  async function catchUp(): Promise<boolean> {
    const stored = await readStored()
    if (!stored || !draft.value) return false
    const key = writingContentKey(stored)
    const own = [draft.value, ...unconfirmed].map(writingContentKey)
    // It was archived, for example.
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
   * Shows why a write failed, and after a conflict the document as it is stored. Returns true when the write can be
   * repeated: nobody else's text stands in its way.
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
    /** Called after the user has changed. */
    onOwnerChange: (listener: () => void) => void ownerListeners.push(listener),
    /** Called after each successful save. */
    onSaved: (listener: () => void) => void saveListeners.push(listener),
    /** Called after the stored document has taken the place of an outdated one. */
    onCaughtUp: (listener: (stored: WritingDraft) => void) => void catchUpListeners.push(listener),
  }
}

const isSame = (one: WritingContent, other: WritingContent) =>
  writingContentKey(one) === writingContentKey(other)
