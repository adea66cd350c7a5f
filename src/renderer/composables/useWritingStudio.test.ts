/*
 * Runs the whole writing studio against a `DraftSidecar` that keeps documents in memory, and
 * checks both what the studio shows and what was stored. Time is faked, so the delays before
 * saving and repeating pass only when a test calls `later`. `beforeAnswer` runs after the sidecar
 * has carried out a request: throwing there loses the answer but not the change, and returning a
 * promise holds the answer back. Each test opens its studio in `scope`, and stopping that scope
 * stands for leaving the page.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { DraftSidecar, OWNER } from '@/components/writing/testing/DraftSidecar'
import { emptyWritingContent } from '@/lib/writingContent'
import type { api, WritingGenerateRequest, WritingGenerateResponse } from '@shared/api'
import { useWritingStudio } from './useWritingStudio'

let sidecar: DraftSidecar
/**
 * The studio reads this through a function, so a test signs in another user by assigning a new
 * value.
 */
let account: string | null
let scope: ReturnType<typeof effectScope>

beforeEach(() => {
  // The clock has to be faked before a studio is opened, or its timers would run in real time.
  vi.useFakeTimers()
  sidecar = new DraftSidecar()
  account = String(OWNER)
  scope = effectScope()
})
// Some tests have stopped the scope themselves. Stopping it again does nothing.
afterEach(() => scope.stop())

function open(generate?: typeof api.linkedinWriting) {
  // Without `generate` the key is left out altogether, so the studio uses its own default.
  const dependencies = { account: () => account, client: sidecar.client, ...(generate && { generate }) }
  return scope.run(() => useWritingStudio(dependencies))!
}

/** Returns a promise and a function that resolves it. */
function gate() {
  // The promise runs its callback at once, so `open` is already the resolving function when it is
  // returned.
  let open = () => {}
  const passed = new Promise<void>((resolve) => (open = resolve))
  return { open, passed }
}

/**
 * Even with 0 ms this lets waiting promises go on, so answers that aren't held back arrive.
 */
const later = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const stored = (title: string) => ({ ...emptyWritingContent(), title })

it('saves 800 ms after the last edit, and at once what was typed during a save', async () => {
  const studio = open()
  await studio.newDraft()
  studio.update({ title: 'О' })
  await later(700)
  // The second edit starts the 800 ms anew. The first edit alone would have been saved at 800 ms,
  // but at 700 + 799 = 1499 ms nothing is stored yet.
  studio.update({ title: 'Отчёты' })
  await later(799)
  expect([sidecar.only().title, studio.saveState]).toEqual(['', 'pending'])

  const answer = gate()
  sidecar.beforeAnswer = (request) => (request === 'save' ? answer.passed : undefined)
  await later(1)
  studio.update({ body_markdown: 'В марте' })
  answer.open()
  // No time passes here, so the text typed during the save can't have waited another 800 ms.
  // Revision 1 is the creation, 2 the title and 3 the body.
  await later()
  expect(sidecar.only()).toMatchObject({ title: 'Отчёты', body_markdown: 'В марте', revision: 3 })
  expect([studio.saveState, studio.dirty, studio.draft?.revision]).toEqual(['saved', false, 3])
})

it('has nothing to save after an edit was taken back', async () => {
  const studio = open()
  await studio.newDraft()
  studio.update({ title: 'О' })
  studio.update({ title: '' })
  await later(800)
  // Revision 1 is that of the creation, so no save was carried out.
  expect([studio.saveState, sidecar.only().revision]).toEqual(['saved', 1])
})

it('repeats an unanswered creation as it was, then saves what was typed since', async () => {
  const studio = open()
  sidecar.beforeAnswer = (request) => {
    if (request === 'create') throw new Error('aborted')
  }
  expect(await studio.newDraft(stored('Первый'))).toBe(false)
  expect(studio.saveState).toBe('unsaved')
  studio.update({ title: 'Второй' })
  sidecar.beforeAnswer = () => {}
  expect(await studio.flush()).toBe(true)
  // Revision 2 shows two steps: the creation with the first title, then a save with the second.
  expect(sidecar.only()).toMatchObject({ title: 'Второй', revision: 2 })
})

it('stops saving at a conflict, and a copy loses neither text', async () => {
  const studio = open()
  await studio.newDraft(stored('Общий'))
  const { id } = sidecar.only()
  // The other window saves on top of revision 1 and makes revision 2, while the studio still holds
  // revision 1.
  await sidecar.writingSave(id, OWNER, 1, stored('Из другого окна'))
  studio.update({ title: 'Мой' })
  await later(800)
  expect(studio.remote?.title).toBe('Из другого окна')
  expect(studio.error).toMatch(/^Документ изменён в другом окне/)
  studio.update({ title: 'Мой текст' })
  // Opening a document, even the same one, would discard the unsaved text, so it is refused during
  // the conflict.
  expect([await studio.openDraft(id), studio.draft?.title]).toEqual([false, 'Мой текст'])

  expect(await studio.saveCopy()).toBe(true)
  expect([...sidecar.documents.values()].map(({ title }) => title)).toEqual(['Из другого окна', 'Мой текст'])
  // The studio now shows the copy, which has an id of its own, so the conflict no longer concerns
  // it.
  expect([studio.remote, studio.error, studio.draft?.id === id]).toEqual([null, '', false])
})

it('repeats a save whose answer was lost, and sees no conflict with it', async () => {
  const studio = open()
  await studio.newDraft()
  sidecar.beforeAnswer = (request) => {
    if (request === 'save') throw new Error('aborted')
  }
  studio.update({ title: 'Отчёты' })
  await later(800)
  // The sidecar has already stored the first title, but the studio doesn't know. Its next save
  // therefore meets a newer revision that it made itself, which must not be taken for a change by
  // someone else.
  studio.update({ title: 'Отчёты за март' })
  await later(800)
  expect([studio.remote, studio.saveState]).toEqual([null, 'unsaved'])
  sidecar.beforeAnswer = () => {}
  // Nobody asks for this save. The studio repeats it by itself within 5 seconds.
  await later(5000)
  expect([sidecar.only().title, studio.saveState]).toEqual(['Отчёты за март', 'saved'])
  expect([studio.remote, studio.error]).toEqual([null, ''])
})

/**
 * The count goes down only for the named request. With `times` = 1 the first answer is lost and
 * the second arrives; by default every one is lost.
 */
const lose = (request: string, times = Infinity) => {
  sidecar.beforeAnswer = (answered) => {
    if (answered === request && times-- > 0) throw new Error('aborted')
  }
}

it('makes one copy when its answer was lost, and another after an edit', async () => {
  const studio = open()
  await studio.newDraft(stored('Статья'))
  lose('create')
  expect(await studio.saveCopy()).toBe(false)
  lose('create', 1)
  // The first answer is lost again, yet the call succeeds, so `saveCopy` repeats the request
  // itself. The sidecar has received the creation at least three times by now, but there are only
  // two documents: the original and one copy.
  expect([await studio.saveCopy(), studio.error]).toEqual([true, ''])
  expect(sidecar.documents.size).toBe(2)
  studio.update({ title: 'Новая статья' })
  await studio.saveCopy()
  expect(sidecar.documents.size).toBe(3)
})

// The columns are the kind of change, the request whose answer is lost, the value passed, and what
// the draft must show. A review goes out as an ordinary save. The index in the name tells the two
// checkpoints apart.
it.each([
  ['restore', 'restore', 1, { title: 'Старое' }],
  ['archive', 'archive', true, { archived_at: expect.any(String) as string }],
  ['review', 'save', undefined, { reviewed_revision: 3 }],
  ['checkpoint', 'checkpoint', undefined, { title: 'Новое' }],
  ['checkpoint', 'checkpoint', stored('Предложение'), { title: 'Предложение' }],
] as const)(
  'knows that "%s" was carried out although the answer was lost: %#',
  async (kind, request, value, shown) => {
    const studio = open()
    await studio.newDraft(stored('Старое'))
    studio.update({ title: 'Новое' })
    await studio.flush()
    // An earlier error is put there to show that a successful change clears it.
    studio.fail('Старая ошибка')
    // Every answer to this request is lost, however often it is sent, so the studio has to learn
    // the outcome in another way. Creation made revision 1 and the flush 2, so revision 3 means
    // that the change was carried out exactly once.
    lose(request)
    expect(await studio.mutate(kind, value)).toBe(true)
    expect(studio.draft).toMatchObject({ revision: 3, ...shown })
    expect([studio.error, studio.notice === '', studio.dirty]).toEqual(['', false, false])
  },
)

it('says that a change failed when it was not carried out', async () => {
  const studio = open()
  await studio.newDraft(stored('Статья'))
  // Unlike `lose`, this rejects before anything is stored, so the studio must not report success.
  sidecar.writingArchive = () => Promise.reject(new Error('aborted'))
  expect([await studio.mutate('archive', true), studio.draft?.archived_at]).toEqual([false, null])
  expect(studio.error).toMatch(/^Не удалось выполнить/)
})

it('shows an applied proposal once the sidecar answers again', async () => {
  const studio = open(answering(TEXT))
  await studio.newDraft({ ...stored('Статья'), body_markdown: 'Длинный текст.' })
  await studio.generate('rewrite', 'shorten')
  // This loses the answers to all requests, including those that read the document. The studio
  // can't find out whether the proposal was stored until the sidecar answers again.
  sidecar.beforeAnswer = () => {
    throw new Error('aborted')
  }
  expect(await studio.applyProposal()).toBe(false)
  expect([studio.saveState, studio.error]).toEqual(['unsaved', expect.stringMatching(/^Ответ не получен/)])
  sidecar.beforeAnswer = () => {}
  // The stored text equals the proposal, which is how `onCaughtUp` knows that it was applied and
  // closes it.
  await later(5000)
  expect([studio.draft?.body_markdown, studio.proposal, studio.saveState, studio.error]).toEqual([
    'Коротко.',
    null,
    'saved',
    '',
  ])
})

it('shows a document that has changed elsewhere if nothing is unsaved, and changes it only when asked again', async () => {
  const studio = open()
  await studio.newDraft(stored('Общий'))
  await sidecar.writingSave(sidecar.only().id, OWNER, 1, stored('Из другого окна'))
  // The archiving was asked for while an older text was on the screen. As nothing is unsaved, the
  // studio shows the newer text instead of a conflict, and leaves it to the user to ask again.
  expect(await studio.mutate('archive', true)).toBe(false)
  expect([studio.draft?.title, studio.remote, studio.dirty]).toEqual(['Из другого окна', null, false])
  expect(studio.error).toContain('Теперь здесь сохранённая редакция')
  expect([await studio.mutate('archive', true), studio.error]).toEqual([true, ''])
})

it('writes no content over a limit, also when it grew during a save', async () => {
  const studio = open()
  await studio.newDraft()
  const answer = gate()
  sidecar.beforeAnswer = (request) => (request === 'save' ? answer.passed : undefined)
  studio.update({ title: 'Отчёты' })
  const saved = studio.flush()
  await later()
  // With 301 characters the topic is one over the limit. It is typed while the title is being
  // saved, so the check has to be made again before the follow-up save.
  studio.update({ topic: 'т'.repeat(301) })
  answer.open()
  expect(await saved).toBe(false)
  expect([sidecar.only().topic, studio.saveState]).toEqual(['', 'pending'])
  expect(studio.error).toBe('Превышен лимит поля: 300 символов.')
})

it('closes everything when another user signs in, and drops their predecessor’s answers', async () => {
  const studio = open()
  await studio.newDraft(stored('Статья'))
  const { id } = sidecar.only()
  const answer = gate()
  // All answers are held back, so the document is still being opened when the user changes.
  sidecar.beforeAnswer = () => answer.passed
  const opened = studio.openDraft(id)
  await later()
  account = '7'
  await later(500)
  // This answer belongs to the previous user. It must neither open the document nor fill the
  // library.
  answer.open()
  expect(await opened).toBe(false)
  expect([studio.draft, studio.library]).toEqual([null, []])
  expect(studio.error).toMatch(/^Аккаунт изменился/)
})

it.each([
  ['in its document', false, ['Последняя правка']],
  ['in one of its own after a change elsewhere', true, ['Чужая правка', 'Последняя правка']],
])('saves the last edit after the page has gone, %s', async (_where, changed, titles) => {
  const studio = open()
  await studio.newDraft(stored('Статья'))
  const answer = gate()
  sidecar.beforeAnswer = (request) => (request === 'save' ? answer.passed : undefined)
  studio.update({ title: 'Правка' })
  void studio.flush()
  await later()
  studio.update({ title: 'Последняя правка' })
  // The page closes while the first save is unanswered and the last edit hasn't been sent.
  scope.stop()
  // The held save has already made revision 2, so the other window can build on it. The last edit
  // then meets a foreign revision 3 and goes into a new document rather than overwriting it. This
  // answer is held back too, so it isn't awaited.
  if (changed) void sidecar.writingSave(sidecar.only().id, OWNER, 2, stored('Чужая правка'))
  answer.open()
  await later()
  expect([...sidecar.documents.values()].map(({ title }) => title)).toEqual(titles)
})

it.each(['open', 'copy'] as const)(
  'keeps a profile that arrives during an operation: %s',
  async (operation) => {
    const studio = open()
    await studio.newDraft(stored('Другая'))
    // The id is taken now because `only` is meant for a single document, and a second one follows.
    const other = sidecar.only().id
    await studio.newDraft(stored('Статья'))
    const mine = studio.draft!.id
    const profile = gate()
    const answer = gate()
    // Two gates fix the order: the profile arrives first, while the answer to opening or copying
    // is still held back.
    sidecar.beforeAnswer = (request) => {
      if (request === 'profile') return profile.passed
      return ['get', 'create'].includes(request) ? answer.passed : undefined
    }
    void studio.importProfile()
    const done = operation === 'open' ? studio.openDraft(other) : studio.saveCopy()
    await later()
    profile.open()
    await later()
    answer.open()
    expect(await done).toBe(true)
    await later(800)
    // After opening another document, the profile belongs to the one it was requested for. After
    // copying, it belongs to the copy, which is now open.
    const target = operation === 'open' ? mine : studio.draft!.id
    expect(sidecar.documents.get(target)?.sources).toMatchObject([
      { kind: 'linkedin_profile', text: 'Аналитик' },
    ])
    expect(studio.draft?.title).toBe(operation === 'open' ? 'Другая' : 'Статья')
  },
)

it('adds a profile that arrives after the user has left, once its document is open again', async () => {
  const profile = gate()
  sidecar.beforeAnswer = (request) => (request === 'profile' ? profile.passed : undefined)
  const studio = open()
  await studio.newDraft(stored('Статья'))
  const { id } = sidecar.only()
  void studio.importProfile()
  scope.stop()

  // This is a second visit to the page. The new studio knows of the reading because that state is
  // kept outside the studio.
  scope = effectScope()
  const next = open()
  await next.newDraft(stored('Другая'))
  expect(next.importing).toBe(true)
  profile.open()
  await later()
  // The reading has ended, but the open document isn't the one that asked for the profile, so it
  // gets no source.
  expect([next.importing, next.draft?.sources]).toEqual([false, []])
  await next.openDraft(id)
  await later(800)
  expect(sidecar.documents.get(id)?.sources).toMatchObject([{ text: 'Аналитик' }])
})

it('shows the last page when the library has become shorter', async () => {
  // The ids run from 0 to 50. With 50 documents on a page, the last one is alone on the second
  // page.
  for (let i = 0; i < 51; i++) await sidecar.writingCreate(String(i), OWNER, stored(`№ ${i}`))
  const studio = open()
  studio.filters.offset = 50
  sidecar.documents.delete('50')
  await studio.loadLibrary()
  // Nothing is left at offset 50, so the studio goes back to offset 0 and loads the 50 that
  // remain.
  expect([studio.filters.offset, studio.library.length, studio.total]).toEqual([0, 50, 50])
})

/** Returns a function that answers as the service does, with `result`. */
const answering = (result: WritingGenerateResponse['result'], changes: object = {}) =>
  vi.fn(({ request_id, action, sources }: WritingGenerateRequest) =>
    Promise.resolve({ ok: true, request_id, action, used_sources: sources, result, ...changes }),
  )

const TEXT = { title: 'Короче', body_markdown: 'Коротко.', review_items: [] }

it('applies a proposal, but not to a text that has changed since the request', async () => {
  const studio = open(answering(TEXT))
  await studio.newDraft({ ...stored('Статья'), body_markdown: 'Длинный текст.' })
  await studio.generate('rewrite', 'shorten')
  // This edit comes after the answer, so the proposal no longer fits the text. It can't be
  // applied, but it can still be saved as a copy, which leaves the open document alone.
  studio.update({ title: 'Правка' })
  expect([studio.proposalStale, await studio.applyProposal(), studio.draft?.title]).toEqual([
    true,
    false,
    'Правка',
  ])
  expect(await studio.saveProposalCopy()).toBe(true)
  expect([studio.draft?.title, sidecar.documents.size]).toEqual(['Правка', 2])

  await studio.generate('rewrite', 'shorten')
  expect(await studio.applyProposal()).toBe(true)
  expect([studio.draft?.body_markdown, studio.dirty, studio.proposal]).toEqual(['Коротко.', false, null])
})

it('turns an outline into text, and saves each of three posts once', async () => {
  const sections = [
    { heading: 'Вопрос', points: ['кто читал', 'зачем'] },
    { heading: 'Вывод', points: ['пять показателей', 'тишина'] },
  ]
  const generate = answering({ title: 'План', sections })
  const studio = open(generate)
  // An outline needs a topic and posts need a body, so both are filled in.
  await studio.newDraft({ ...stored('Статья'), topic: 'Отчёты', body_markdown: 'Текст' })
  await studio.generate('outline')
  expect(studio.proposedContent()?.outline).toBe(
    'Вопрос\n- кто читал\n- зачем\n\nВывод\n- пять показателей\n- тишина',
  )

  // The studio already holds this mock, so changing its implementation changes the next answer
  // without opening another studio.
  generate.mockImplementation(answering({ posts: [TEXT, TEXT, TEXT] }))
  await studio.generate('repurpose')
  await studio.savePost(1)
  // The id of this post is in `savedPosts` by now, so the second call does nothing.
  await studio.savePost(1)
  // The documents are listed in the order of their creation, and the first is the article itself.
  const posts = [...sidecar.documents.values()].slice(1)
  expect(posts).toMatchObject([{ format: 'post', title: 'Короче', source_draft_id: studio.draft?.id }])
  // Three posts can't replace the one open document, so there is nothing to apply.
  expect([studio.proposal?.savedPosts.length, await studio.applyProposal()]).toEqual([1, false])
})

it.each([
  ['another request’s', answering(TEXT, { request_id: 'другой' }), /^AI вернул неполный/],
  ['an incomplete', answering({ title: 'Без текста' }), /^AI вернул неполный/],
  ['a refused', answering(null, { ok: false, error: 'ai_timeout' }), /^AI не ответил вовремя/],
])('takes no proposal from %s answer', async (_kind, generate, error) => {
  const studio = open(generate)
  // Without a topic, `generate` would stop before the request, and the answer would never be
  // checked.
  await studio.newDraft({ ...stored('Статья'), topic: 'Отчёты' })
  await studio.generate('draft')
  expect([studio.proposal, studio.generating]).toEqual([null, false])
  expect(studio.error).toMatch(error)
})

it('leaves time to read why the AI failed while its user types on', async () => {
  const studio = open(answering(null, { ok: false, error: 'ai_timeout' }))
  await studio.newDraft({ ...stored('Статья'), topic: 'Отчёты' })
  await studio.generate('draft')
  studio.update({ title: 'Дальше' })
  // A save succeeds less than a second after the failure and must not wipe the message. Once 5
  // more seconds have passed, the next edit and its save do.
  await later(800)
  expect([studio.saveState, studio.error.slice(0, 17)]).toEqual(['saved', 'AI не ответил вов'])
  await later(5000)
  studio.update({ title: 'И дальше' })
  await later(800)
  expect(studio.error).toBe('')
})

it('sends no request that was cancelled during the save before it', async () => {
  const generate = answering(TEXT)
  const studio = open(generate)
  await studio.newDraft({ ...stored('Статья'), topic: 'Отчёты' })
  studio.update({ topic: 'Отчёты' })
  const requested = studio.generate('draft')
  // `generate` runs up to its wait for the save and then returns, so the cancellation comes before
  // it goes on. It finds that its id is no longer awaited and sends nothing.
  studio.cancelGeneration()
  await requested
  expect([generate.mock.calls.length, studio.generating]).toEqual([0, false])
})
