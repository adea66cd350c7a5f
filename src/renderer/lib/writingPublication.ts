import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { getAuthenticatedAccountId } from '@/auth'
import { useLatest } from '@shared/composables/useLatest'
import { useSerialPoll } from '@shared/composables/useSerialPoll'
import { ANSWER_LOST, NOT_CANCELLED, publicationError, STATE_UNKNOWN } from './publicationErrors'
import type { PublicationAttempt, SidecarClient, WritingDraft } from './SidecarClient'
import { writingErrorCode } from './writingErrors'
import { plainInline, writingExport } from './writingMarkup'

const POLL_MS = 1500

/** The part of the writing studio that a publication needs. */
interface Studio {
  readonly draft: WritingDraft | null
  readonly busy: boolean
  /** Set while the document must not be changed or closed because of its publication. */
  publishing: boolean
  readonly error: string
  /** The stored document, while the user has to decide between it and their unsaved edits. */
  readonly remote: WritingDraft | null
  flush: () => Promise<boolean>
  /** Shows the stored document, which is newer than the one on screen. */
  catchUp: () => Promise<unknown>
}

interface Dependencies {
  studio: Studio
  client: () => Promise<SidecarClient>
  account?: () => string | null
}

export const isUnderWay = (attempt: PublicationAttempt | null): boolean =>
  !!attempt && ['preparing', 'running', 'submitting'].includes(attempt.phase)

/** Whether the attempt leaves the document free for another one. */
export const isGivenUp = ({ phase }: PublicationAttempt): boolean =>
  phase === 'failed' || phase === 'cancelled'

/**
 * The publication of the open document on LinkedIn: the sidecar prepares the text, the user confirms it, the sidecar
 * sends it. When a request fails, nothing more is sent until the sidecar has said what became of it.
 */
export function useWritingPublication({ studio, client, account = getAuthenticatedAccountId }: Dependencies) {
  const attempt = shallowRef<PublicationAttempt | null>(null)
  const visible = ref(false)
  const working = ref(false)
  const isWithdrawing = ref(false)
  const error = ref('')
  /** A failed request, until the attempt has been read again. */
  const unsettled = shallowRef<{
    code: string
    isDone: (found: PublicationAttempt | null) => boolean
  } | null>(null)

  const isOpenEnded = computed(() => !!unsettled.value || isUnderWay(attempt.value))
  const holdsDocument = computed(() => working.value || isOpenEnded.value)
  watch(holdsDocument, (holds) => (studio.publishing = holds), { flush: 'sync' })

  const documents = useLatest()
  const reads = useLatest()

  /** Returns a document's ids, and a check whether it is still open and its owner signed in. */
  function opened({ id, owner_id: owner }: WritingDraft) {
    const isSame = documents.capture()
    return { id, owner, isOpen: () => isSame() && Number(account()) === owner }
  }
  type Opened = ReturnType<typeof opened>

  function receive(found: PublicationAttempt | null, { id, owner, isOpen }: Opened): void {
    if (!isOpen() || (found && (found.owner_id !== owner || found.draft_id !== id))) return
    if (found && attempt.value && isOlder(found, attempt.value)) return
    const failure = unsettled.value
    unsettled.value = null
    attempt.value = found
    if (failure && !failure.isDone(found)) error.value = publicationError(failure.code)
    else error.value = found?.phase === 'failed' && found.error ? publicationError(found.error) : ''
  }

  /** Reads what became of the attempt. */
  async function refresh(): Promise<void> {
    if (!studio.draft) return
    const document = opened(studio.draft)
    const isLatest = reads.begin()
    try {
      const found = await (await client()).writingPublication(document.id)
      if (isLatest()) receive(found, document)
    } catch {
      if (isLatest() && document.isOpen()) error.value = STATE_UNKNOWN
    }
  }

  /** Runs one request at a time. Reads that began before it no longer count. */
  async function exclusively(request: () => Promise<void>, withdraws = false): Promise<void> {
    const isSame = documents.capture()
    working.value = true
    isWithdrawing.value = withdraws
    reads.cancel()
    error.value = ''
    try {
      await request()
    } finally {
      if (isSame()) working.value = false
    }
  }

  /** Saves the document and has its text prepared. An attempt that still counts is shown instead. */
  async function prepare(): Promise<void> {
    if (working.value || studio.busy || !studio.draft) return
    const document = opened(studio.draft)
    const { id, owner, isOpen } = document
    visible.value = true
    await exclusively(async () => {
      if (!(await studio.flush())) {
        if (!isOpen()) return
        // The choice stands on the page, under the dialog.
        if (studio.remote) visible.value = false
        else error.value = studio.error
        return
      }
      let requestId = ''
      try {
        const sidecar = await client()
        const existing = isOpen() ? await sidecar.writingPublication(id) : null
        const { draft } = studio
        if (!draft || !isOpen()) return
        if (existing && !isGivenUp(existing)) return receive(existing, document)
        attempt.value = null
        requestId = crypto.randomUUID()
        receive(await sidecar.writingPreparePublication(id, owner, draft.revision, requestId), document)
      } catch (failure) {
        if (!isOpen()) return
        const code = writingErrorCode(failure)
        if (code === 'revision_conflict') {
          // The user should read the newer text before they publish it.
          await studio.catchUp()
          if (isOpen()) visible.value = false
          return
        }
        const isDone = (found: PublicationAttempt | null) =>
          !!found && (requestId ? found.request_id === requestId : !isGivenUp(found))
        unsettled.value = { code, isDone }
        error.value = publicationError(code)
        await refresh()
      }
    })
  }

  /** Whether the editor still shows the text that was prepared. */
  function isCurrent({ revision, snapshot }: PublicationAttempt): boolean {
    const { draft } = studio
    return (
      draft?.revision === revision &&
      draft.format === snapshot.format &&
      plainInline(draft.title).trim() === snapshot.title &&
      writingExport({ ...draft, title: '' }, 'txt').trim() === snapshot.body
    )
  }

  /** Publishes the prepared text. */
  async function submit(): Promise<void> {
    const prepared = attempt.value
    if (working.value || studio.busy || !studio.draft || prepared?.phase !== 'prepared') return
    const document = opened(studio.draft)
    const { id, owner, isOpen } = document
    await exclusively(async () => {
      try {
        const sidecar = await client()
        if (!isOpen()) return
        if (!isCurrent(prepared)) {
          error.value = publicationError('revision_conflict')
          return
        }
        const { revision, request_id: requestId } = prepared
        receive(await sidecar.writingSubmitPublication(id, owner, revision, requestId), document)
      } catch (failure) {
        if (!isOpen()) return
        const code = writingErrorCode(failure)
        unsettled.value = { code, isDone: (found) => found?.phase !== 'prepared' }
        error.value = ANSWER_LOST
        await refresh()
        if (code === 'revision_conflict' && isOpen()) await studio.catchUp()
      }
    })
  }

  /** Takes back a text that was prepared and not sent. */
  async function withdraw({ revision, request_id: requestId }: PublicationAttempt): Promise<void> {
    if (!studio.draft) return
    const { id, owner, isOpen } = opened(studio.draft)
    try {
      await (await client()).writingCancelPublication(id, owner, revision, requestId)
    } catch {
      // Perhaps only the answer was lost.
      await refresh()
      if (isOpen() && attempt.value?.phase === 'prepared') error.value = NOT_CANCELLED
      if (attempt.value && !isGivenUp(attempt.value)) return
    }
    if (!isOpen()) return
    attempt.value = null
    visible.value = false
  }

  /**
   * Closes the dialog and withdraws a text that was not sent. Without an answer from the sidecar it only closes, the
   * second time after a failed withdrawal.
   */
  async function close(): Promise<void> {
    if (working.value) return
    const prepared = attempt.value
    const canWithdraw = !unsettled.value && error.value !== NOT_CANCELLED
    if (prepared?.phase === 'prepared' && canWithdraw) await exclusively(() => withdraw(prepared), true)
    else visible.value = false
  }

  watch(
    () => studio.draft && `${studio.draft.owner_id} ${studio.draft.id}`,
    () => {
      documents.cancel()
      reads.cancel()
      unsettled.value = attempt.value = null
      working.value = visible.value = false
      error.value = ''
      // A new document isn't stored yet.
      if (studio.draft?.revision) void refresh()
    },
    { immediate: true, flush: 'sync' },
  )

  useSerialPoll(
    async () => {
      if (isOpenEnded.value && !working.value) await refresh()
      return false
    },
    { intervalMs: POLL_MS, immediate: false },
  ).start()

  /** Returns false while the page must stay open because of the publication. */
  const leave = () => !holdsDocument.value

  return reactive({
    attempt,
    visible,
    working,
    /** The user has closed the dialog, and the prepared text is being withdrawn. */
    closing: computed(() => working.value && isWithdrawing.value),
    error,
    prepare,
    submit,
    close,
    refresh,
    leave,
  })
}

const isOlder = (found: PublicationAttempt, held: PublicationAttempt) =>
  found.request_id === held.request_id && Date.parse(found.updated_at) < Date.parse(held.updated_at)
