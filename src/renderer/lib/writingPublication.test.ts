/*
 * Runs useWritingPublication against a fake sidecar that holds one publication attempt in
 * `stored`. open() builds a small studio around a draft and starts the composable; the tests then
 * prepare, submit, close or refresh, and compare the visible state with the requests that were
 * sent. They swap single handlers to refuse a request or lose its answer. Time is faked, so
 * repeated reads wait until a test moves the clock.
 */
import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, reactive } from 'vue'
import { json } from '../../../test/ui/fakeService'
import { fakeSidecar, refusal } from '../../../test/ui/fakeSidecar'
import { type PublicationAttempt, SidecarClient, type WritingDraft } from './SidecarClient'
import { emptyWritingContent } from './writingContent'
import { useWritingPublication } from './writingPublication'

const PATH = '/linkedin-writing/drafts/a/publication'
/**
 * Fails as a request without an answer does. Whether the sidecar acted is a separate matter: a
 * test that needs this changes `stored` first.
 */
const lost = () => Promise.reject(new TypeError('lost'))

let sidecar: ReturnType<typeof fakeSidecar>
/** What the sidecar holds. */
let stored: PublicationAttempt | null
/**
 * Reads `stored` anew at each request, so a test can change the attempt between two reads.
 */
const readStored = () => json(stored)

/**
 * The snapshot matches the draft of open() without its markup: "On *reports*" and "# Why" become
 * "On reports" and "Why". submit() depends on this match.
 */
const attemptOf = (phase: PublicationAttempt['phase'], more: Partial<PublicationAttempt> = {}) => ({
  owner_id: 42,
  draft_id: 'a',
  request_id: 'first',
  revision: 3,
  phase,
  updated_at: '2026-07-14T10:00:00.000Z',
  snapshot: { format: 'post' as const, title: 'On reports', text: 'On reports\n\nWhy', body: 'Why' },
  ...more,
})

beforeEach(() => {
  // Comes before open(), so that the composable's timers are the fake ones.
  vi.useFakeTimers()
  sidecar = fakeSidecar()
  stored = null
  sidecar.on[`GET ${PATH}`] = readStored
  // The attempt takes over the request id that was sent, which lets a test follow one attempt
  // through later requests.
  sidecar.on[`POST ${PATH}/prepare`] = ({ body }) => {
    const { request_id: id } = body as { request_id: string }
    return (stored = attemptOf('prepared', { request_id: id }))
  }
  sidecar.on[`POST ${PATH}/submit`] = () => (stored = { ...stored!, phase: 'published' })
  sidecar.on[`POST ${PATH}/cancel`] = () => (stored = { ...stored!, phase: 'cancelled' })
})

async function open() {
  const draft: WritingDraft = {
    ...emptyWritingContent(),
    format: 'post',
    title: 'On *reports*',
    body_markdown: '# Why',
    id: 'a',
    owner_id: 42,
    schema_version: 1,
    revision: 3,
    reviewed_revision: null,
    archived_at: null,
    created_at: '',
    updated_at: '',
  }
  const studio = reactive({
    draft: draft,
    publishing: false,
    // `this` is the reactive studio, so busy follows the publishing flag that the composable sets.
    get busy(): boolean {
      return this.publishing
    },
    error: '',
    remote: null as WritingDraft | null,
    flush: vi.fn(() => Promise.resolve(true)),
    catchUp: vi.fn(() => Promise.resolve((studio.draft = { ...studio.draft, revision: 4 }))),
  })
  // The account is a text while owner_id is a number; the submit request is expected to carry the
  // number.
  const account = () => '42'
  const client = () => Promise.resolve(new SidecarClient(sidecar.info))
  // The scope owns the composable's effects, since there is no component here to do so.
  const publication = effectScope().run(() => useWritingPublication({ studio, client, account }))!
  // Lets the first read of the attempt finish before a test changes `stored`.
  await flushPromises()
  return { studio, publication }
}
const sent = (step: string) => sidecar.sent(`POST ${PATH}/${step}`)

it('publishes what was prepared, and withdraws what was not confirmed', async () => {
  const { studio, publication } = await open()
  await publication.prepare()
  expect(publication).toMatchObject({ visible: true, working: false, attempt: { phase: 'prepared' } })
  const closed = publication.close()
  // Checked before the await, because closing has to show while the withdrawal is still under way.
  expect(publication.closing).toBe(true)
  await closed
  expect(publication).toMatchObject({ visible: false, attempt: null })

  await publication.prepare()
  // The text now differs from the prepared snapshot, so submit() must stop with an error and send
  // nothing.
  studio.draft.body_markdown = '# Why not'
  const submitted = publication.submit()
  expect(publication).toMatchObject({ working: true, closing: false })
  await submitted
  expect(publication.error).toContain('Текст изменился')
  // The same plain text.
  studio.draft.body_markdown = '**Why**'
  await publication.submit()
  expect(publication).toMatchObject({ error: '', attempt: { phase: 'published' } })
  expect(studio.publishing).toBe(false)

  // A second preparation needs its own request id, or it would be taken for the attempt that was
  // withdrawn.
  const [first, second] = sent('prepare') as { request_id: string }[]
  expect(first!.request_id).not.toBe(second!.request_id)
  // submit() was called twice, but the call with the changed text didn't reach the sidecar.
  expect(sent('submit')).toEqual([
    { expected_owner_id: 42, expected_revision: 3, request_id: second!.request_id },
  ])
})

// A new attempt is prepared only after one that failed or was cancelled. The other four are shown
// as they are: "unknown", for one, may already be published, and a new attempt could publish the
// text twice.
it.each([
  ['prepared', 0],
  ['submitting', 0],
  ['published', 0],
  ['unknown', 0],
  ['failed', 1],
  ['cancelled', 1],
] as const)('after an attempt that is "%s", it sends %i more to be prepared', async (phase, count) => {
  const { publication } = await open()
  // Set after open(), so the composable knows of no attempt yet and has to learn of this one
  // within prepare().
  stored = attemptOf(phase)
  await publication.prepare()
  expect(sent('prepare')).toHaveLength(count)
  expect(publication.attempt?.phase).toBe(count ? 'prepared' : phase)
})

it('sends nothing twice after a lost answer, and holds the page until the attempt was read', async () => {
  const { studio, publication } = await open()
  await publication.prepare()
  // The submission reaches the sidecar and its answer is lost. As reading fails too, the
  // composable can't tell what became of it.
  sidecar.on[`POST ${PATH}/submit`] = () => {
    stored = attemptOf('submitting', { request_id: stored!.request_id })
    return lost()
  }
  sidecar.on[`GET ${PATH}`] = lost
  await publication.submit()
  expect(publication.error).toContain('Состояние пока недоступно')
  await publication.submit()
  await publication.prepare()
  // Neither repeated call sent a request: the counts stay at one each. The page is held and the
  // studio stays busy while the outcome is open.
  expect([publication.leave(), studio.busy, sent('submit').length, sent('prepare').length]).toEqual([
    false,
    true,
    1,
    1,
  ])
  await publication.close()
  // Closing just hides the dialog here. No cancel is sent, because the submission may be under
  // way.
  expect([publication.visible, sent('cancel').length]).toEqual([false, 0])

  sidecar.on[`GET ${PATH}`] = readStored
  // Moves the clock far enough for the next read, which finds the attempt still being submitted,
  // so the page stays held.
  await vi.advanceTimersByTimeAsync(1500)
  expect(publication).toMatchObject({ error: '', attempt: { phase: 'submitting' } })
  expect(publication.leave()).toBe(false)
  stored = { ...stored!, phase: 'unknown' }
  await vi.advanceTimersByTimeAsync(1500)
  expect(publication.attempt?.phase).toBe('unknown')
  // "unknown" ends the waiting: the page is free although the outcome isn't known.
  expect([publication.leave(), studio.busy]).toEqual([true, false])
})

it('says why a request was refused, not why an older one was', async () => {
  const { publication } = await open()
  stored = attemptOf('failed', { error: 'linkedin_login' })
  const { [`POST ${PATH}/prepare`]: prepare } = sidecar.on
  // The stored attempt failed because of "linkedin_login", but the error shown must belong to this
  // refusal.
  sidecar.on[`POST ${PATH}/prepare`] = () => refusal(409, 'run_active')
  await publication.prepare()
  expect(publication.error).toContain('Браузер занят')

  sidecar.on[`POST ${PATH}/prepare`] = prepare!
  await publication.prepare()
  sidecar.on[`POST ${PATH}/submit`] = () => refusal(409, 'publication_limit')
  await publication.submit()
  // A refused submission leaves the attempt prepared, and the page may be left at once.
  expect(publication).toMatchObject({ attempt: { phase: 'prepared' } })
  expect(publication.error).toContain('защитой частоты')
  expect(publication.leave()).toBe(true)
})

it('shows a newer text before it prepares that', async () => {
  const { studio, publication } = await open()
  const { [`POST ${PATH}/prepare`]: prepare } = sidecar.on
  sidecar.on[`POST ${PATH}/prepare`] = (call) => {
    const { expected_revision: revision } = call.body as { expected_revision: number }
    // The draft starts at revision 3 and catchUp() brings it to 4, so the first request is refused
    // and the second is accepted.
    return revision === 4 ? prepare!(call) : refusal(409, 'revision_conflict')
  }
  await publication.prepare()
  // The dialog closes without an error, so the user sees the newer text first. No second request
  // follows until prepare() is called again.
  expect(publication).toMatchObject({ visible: false, error: '', attempt: null })
  expect([studio.draft.revision, sent('prepare').length]).toEqual([4, 1])
  await publication.prepare()
  expect(publication).toMatchObject({ visible: true, attempt: { phase: 'prepared' } })
})

it('can always be closed, and knows a withdrawal whose answer was lost', async () => {
  const { publication } = await open()
  await publication.prepare()
  sidecar.on[`POST ${PATH}/cancel`] = lost
  await publication.close()
  // The first close keeps the dialog open to say that the withdrawal failed. The next one hides it
  // even so, and the attempt stays prepared.
  expect(publication).toMatchObject({ visible: true, attempt: { phase: 'prepared' } })
  expect(publication.error).toContain('Не удалось отменить')
  await publication.close()
  expect(publication).toMatchObject({ visible: false, attempt: { phase: 'prepared' } })

  await publication.prepare()
  // The withdrawal is stored before its answer is lost, so the state of the attempt proves that it
  // worked and the dialog can close.
  sidecar.on[`POST ${PATH}/cancel`] = () => {
    stored = { ...stored!, phase: 'cancelled' }
    return lost()
  }
  await publication.close()
  expect(publication).toMatchObject({ visible: false, attempt: null })
})

it('shows why the document could not be saved, and prepares nothing', async () => {
  const { studio, publication } = await open()
  studio.flush.mockImplementation(() => {
    studio.error = 'Too long'
    return Promise.resolve(false)
  })
  await publication.prepare()
  expect(publication).toMatchObject({ visible: true, error: 'Too long' })
  // With another revision waiting in `remote`, the dialog is hidden and its error cleared. The
  // save fails in both cases, so no preparation is sent.
  studio.remote = { ...studio.draft, revision: 4 }
  await publication.prepare()
  expect(publication).toMatchObject({ visible: false, error: '' })
  expect(sent('prepare')).toEqual([])
})

it('drops answers about a document that is no longer open', async () => {
  const { studio, publication } = await open()
  let answer: (attempt: PublicationAttempt) => void = () => {}
  // Keeps the answer back until the test has opened another document.
  sidecar.on[`POST ${PATH}/prepare`] = () => new Promise<PublicationAttempt>((resolve) => (answer = resolve))
  void publication.prepare()
  await flushPromises()
  studio.draft = { ...studio.draft, id: 'b' }
  expect(publication).toMatchObject({ visible: false, working: false })
  expect(studio.busy).toBe(false)
  // The late answer belongs to "a" and must not appear as the attempt of "b".
  answer(attemptOf('prepared'))
  await flushPromises()
  expect(publication.attempt).toBeNull()
})

it('never replaces a newer state by an older one', async () => {
  stored = attemptOf('published', { updated_at: '2026-07-14T10:00:02.000Z' })
  const { publication } = await open()
  // This attempt has the default time, two seconds before the published one, so the refresh must
  // ignore it.
  stored = attemptOf('submitting')
  await publication.refresh()
  expect(publication.attempt?.phase).toBe('published')
})
