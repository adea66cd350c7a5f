/*
 * Tests the builder against a fake server whose answers are set by method and path, and checks its
 * state, its results and the requests it sent. Many cases are about answers that are lost or late:
 * the builder then has to read from the server what really happened, and must not replace an
 * unfinished resume unseen. `answers` is set anew before each test, and the server of `open` looks
 * into it at every request, so a test can change the server between two steps. Timers are fake, so
 * the polling of a publication moves on only when a test advances them.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { createApi, type ResumeBuilderDraft, type ResumeBuilderRun } from '@shared/api'
import { settingsQuery } from '@shared/lib/serverQueries'
import { fakeService, json } from '../../../test/ui/fakeService'
import { useResumeBuilder } from './useResumeBuilder'

const draft: ResumeBuilderDraft = {
  title: 'Бухгалтер',
  salary: null,
  skills: [],
  about: '',
  experience: [],
  no_experience: true,
  education: [],
}
const question = (text: string) => ({ kind: 'question', text })
/**
 * Each question comes with its answer, but the builder counts only the assistant's entries and
 * shows the last of them: two questions give four entries, `asked` 2 and the second text.
 */
const interview = (...questions: string[]): ResumeBuilderRun => ({
  id: 7,
  status: 'interviewing',
  transcript: questions.flatMap((text) => [
    { role: 'assistant', text },
    { role: 'user', text: 'ответ' },
  ]),
})

/**
 * The server's answers by method and path, without the beginning that all paths of the builder share. From a list, each
 * request takes the next answer.
 */
let answers: Record<string, unknown>
let scope: ReturnType<typeof effectScope>

beforeEach(() => {
  vi.useFakeTimers()
  createApi(() => 'Bearer token')
  answers = {
    'GET /api/settings': { filters: {} },
    'GET /active': { ok: true, run: null },
    'POST ': { ok: true, run_id: 7, turn: question('Первый') },
  }
  scope = effectScope()
})
afterEach(() => {
  scope.stop()
  createApi(() => '')
})

/**
 * A start posts to the shared path itself, so its key is "POST " with nothing after the space.
 * Paths outside the builder, such as that of the settings, stay whole.
 */
const keyOf = ({ method, path }: { method: string; path: string }) =>
  `${method} ${path.replace('/api/resume-builder/runs', '')}`

function open() {
  const calls = fakeService(({ method, path }) => {
    const key = keyOf({ method, path })
    const answer = answers[key]
    // The last answer of a list stays and is repeated, which polling relies on. The earlier ones
    // are removed from the list as they are used.
    const next = Array.isArray(answer) ? (answer.length > 1 ? answer.shift() : answer[0]) : answer
    // `fetch` rejects with a `TypeError` when the connection fails, so the builder can't tell
    // whether the server did the work.
    if (next === 'lost') throw new TypeError('Failed to fetch')
    return (next ?? json({ detail: `no answer to ${key}` }, 500)) as object
  })
  // The builder registers clean-up with `onScopeDispose`, so it needs a scope. The cast is there
  // because `run` may return undefined by its type.
  const builder = scope.run(useResumeBuilder) as ReturnType<typeof useResumeBuilder>
  const sent = () => calls.map(keyOf)
  return { builder, calls, sent }
}

it('takes over the unfinished resume, and counts its questions', async () => {
  answers['GET /active'] = { ok: true, run: interview('Первый', 'Второй') }
  const { builder } = open()
  await builder.restore()
  expect(builder).toMatchObject({ phase: 'chat', asked: 2, question: { text: 'Второй' }, canFinish: false })
  answers['POST /7/turn'] = { ok: true, turn: question('Третий'), max: 8 }
  expect(await builder.answer('Да')).toBe(true)
  // The turn brings no `asked`, so the builder counts on from 2 to 3, which is enough to ask for
  // the draft.
  expect(builder).toMatchObject({ asked: 3, max: 8, canFinish: true })
})

it('starts a new resume when the server finds no unfinished one', async () => {
  // This answer isn't `ok`, so `restore` leaves it open whether an unfinished resume exists. The
  // start asks once more, and takes this code as a no instead of an error.
  answers['GET /active'] = { ok: false, error: 'run_not_found' }
  const { builder } = open()
  await builder.restore()
  await builder.start('Бухгалтер', null)
  expect(builder).toMatchObject({ phase: 'chat', error: '' })
})

it('a new resume never replaces an unfinished one that could not be read', async () => {
  // `restore` takes the first answer and stays silent, the first start stops at the second, and
  // the second start opens the run of the third.
  answers['GET /active'] = ['lost', { error: 'internal_error' }, { ok: true, run: interview('Старый') }]
  const { builder, sent } = open()
  await builder.restore()
  expect(builder).toMatchObject({ phase: 'start', error: '' })
  await builder.start('Бухгалтер', null)
  expect(builder).toMatchObject({ phase: 'start', error: 'Ошибка. Попробуй ещё раз.' })
  await builder.start('Бухгалтер', null)
  expect(sent()).not.toContain('POST ')
  expect(builder.question?.text).toBe('Старый')
  // The user has seen the unfinished resume by now.
  builder.reset()
  // The last answer was `ok`, so the builder knows the unfinished run and posts without asking
  // again.
  await builder.start('Бухгалтер', null)
  expect(builder.question?.text).toBe('Первый')
})

it('a new resume starts where the server knows no unfinished one', async () => {
  answers['GET /active'] = json({ detail: 'run_not_found' }, 404)
  const { builder } = open()
  await builder.restore()
  await builder.start('Бухгалтер', null)
  expect(builder.question?.text).toBe('Первый')
})

it('asks again for an unfinished resume when a proxy said that nothing was there', async () => {
  // A 404 lets the start go on, but doesn't count as knowledge. As the start fails too, the next
  // one has to ask again.
  answers = { 'GET /active': json({}, 404), 'POST ': json({}, 404) }
  const { builder } = open()
  await builder.start('Бухгалтер', null)
  answers = { 'GET /active': { ok: true, run: interview('Старый') } }
  await builder.start('Бухгалтер', null)
  expect(builder.question?.text).toBe('Старый')
})

it('after a start whose answer was lost, the next resume is another one', async () => {
  answers['POST '] = ['lost', { ok: true, run_id: 8, turn: question('Первый') }]
  const { builder, calls } = open()
  await builder.start('Бухгалтер', null)
  answers['GET /active'] = { ok: true, run: interview('Первый') }
  await builder.restore()
  builder.reset()
  await builder.start('Бухгалтер', null)
  const starts = calls.filter(({ method }) => method === 'POST')
  // Both starts have the same content. The keys differ only because opening the stored run made
  // the builder forget the first operation.
  expect(new Set(starts.map(({ headers }) => headers.get('Idempotency-Key'))).size).toBe(2)
})

it('a late answer about the stored resume changes nothing in a new interview', async () => {
  // The promise's executor assigns this at once, which TypeScript can't see, hence the `!`.
  let answerLate!: (answer: object) => void
  answers['GET /active'] = [new Promise((resolve) => (answerLate = resolve)), { ok: true, run: null }]
  const { builder } = open()
  const restoring = builder.restore()
  await builder.start('Бухгалтер', null)
  // The start has cancelled the reading, so `restore` drops this run although it arrives intact.
  answerLate({ ok: true, run: interview('Старый') })
  await restoring
  expect(builder.question?.text).toBe('Первый')
})

// With an id, `restore` reports failures, unlike the silent search for an unfinished resume. A
// lost answer must not be shown as a missing run.
it.each([
  ['an unknown run', { ok: false, error: 'run_not_found' }, 'Прогон не найден. Начни новый.'],
  ['a run that can’t be read now', 'lost', 'Нет связи с сервером. Проверь интернет и попробуй ещё раз.'],
])('tells about %s', async (_, answer, error) => {
  answers['GET /9'] = answer
  const { builder } = open()
  await builder.restore(9)
  expect(builder).toMatchObject({ phase: 'start', error })
})

it('an answer that arrived although the reply was lost isn’t sent again', async () => {
  const { builder } = open()
  await builder.start('Бухгалтер', null)
  answers['POST /7/turn'] = 'lost'
  // After the start `asked` is 1. The first reading still holds one question, so the answer counts
  // as failed; the second holds two, and 2 > 1 proves that it arrived.
  answers['GET /7'] = [
    { ok: true, run: interview('Первый') },
    { ok: true, run: interview('Первый', 'Второй') },
  ]
  expect(await builder.answer('Да')).toBe(false)
  expect(builder.error).toContain('Нет связи с сервером')
  expect(await builder.answer('Да')).toBe(true)
  expect(builder).toMatchObject({ asked: 2, error: '', question: { text: 'Второй' } })
})

it('names the fields of a refused draft until entries move', async () => {
  answers['GET /active'] = { ok: true, run: { id: 7, status: 'drafted', draft } }
  const { builder } = open()
  await builder.restore()
  answers['PUT /7/draft'] = {
    ok: false,
    error: 'draft_invalid',
    errors: [
      { loc: 'experience.1.start.month', type: 'start_in_future' },
      { loc: 'experience.1.start.year', type: 'start_in_future' },
      { loc: 'education.0.level', type: 'missing' },
      { loc: 'education.first.level', type: 'missing' },
      { loc: 'title', type: 'missing' },
    ],
  }
  expect(await builder.saveDraft(draft)).toBe(false)
  // Five problems give four messages: month and year of the same job share one text. Indexes count
  // from 0, so `experience.1` is job 2, and a path without a numeric index gets the general text.
  expect(builder.draftErrors).toEqual([
    'Место работы 2: дата начала в будущем.',
    'Образование 1: выбери уровень образования.',
    'Проверь поля черновика.',
    'Укажи желаемую должность.',
  ])
  expect(builder.error).toBe('В черновике есть ошибки — проверь выделенные поля.')
  builder.clearDraftErrors()
  expect(builder).toMatchObject({ error: '', draftFieldErrors: {} })
})

it.each([
  ['arrived', { ...draft, title: 'Главбух' }, true, ''],
  ['did not arrive', draft, false, 'Не удалось сохранить черновик. Проверь соединение и попробуй ещё раз.'],
])('a draft whose save got no answer %s', async (_, held, isSaved, error) => {
  // Reading back a failed run sets its error again. A draft that did arrive must still end with an
  // empty `error`, so `saveDraft` has to clear it afterwards.
  answers['GET /active'] = { ok: true, run: { id: 7, status: 'failed', draft } }
  const { builder } = open()
  await builder.restore()
  answers['PUT /7/draft'] = 'lost'
  answers['GET /7'] = { ok: true, run: { id: 7, status: 'failed', draft: held } }
  expect(await builder.saveDraft({ ...draft, title: 'Главбух' })).toBe(isSaved)
  expect(builder).toMatchObject({ error, draft: held })
})

// The first address differs from that of the run only in its query, so the comparison has to go by
// the resume's id.
it.each([
  ['https://hh.ru/resume/a1?from=builder', true],
  ['https://hh.ru/resume/b2', false],
  [null, false],
])(
  'after a lost answer, applications go out with %s: chosen is %s',
  async (selected_resume_url, isChosen) => {
    const run = { id: 7, status: 'published', hh_resume_url: 'https://hh.ru/resume/a1' }
    answers['GET /active'] = { ok: true, run }
    answers['POST /7/select-resume'] = 'lost'
    answers['GET /api/my-resume/context'] = { selected_resume_url }
    const { builder } = open()
    await builder.restore()
    expect(await builder.selectResume()).toBe(isChosen)
    expect(builder.error === '').toBe(isChosen)
  },
)

it('follows a publication through lost answers, and says when it takes too long', async () => {
  const publishing = { ok: true, run: { id: 7, status: 'publishing', draft } }
  answers['GET /active'] = { ok: true, run: { id: 7, status: 'drafted', draft } }
  // The first answer is for the reading after the lost `publish`, the others are for the polling,
  // which has to outlast two failures.
  answers['GET /7'] = [publishing, 'lost', 'lost', publishing]
  answers['POST /7/publish'] = 'lost'
  const { builder } = open()
  await builder.restore()
  await builder.publish()
  expect(builder.phase).toBe('publishing')
  // Goes past the deadline of 15 minutes by more than the longest pause between polls, 15 seconds.
  await vi.advanceTimersByTimeAsync(15 * 60_000 + 20_000)
  expect(builder).toMatchObject({ phase: 'publishing', publishStalled: true, error: '' })

  answers['GET /7'] = { ok: true, run: { id: 7, status: 'failed', draft, error_code: null } }
  builder.recheckPublish()
  // Lets the first poll finish without reaching the next interval.
  await vi.advanceTimersByTimeAsync(0)
  expect(builder).toMatchObject({
    phase: 'failed',
    publishStalled: false,
    error: 'Что-то пошло не так на нашей стороне. Попробуй ещё раз.',
  })
})

it('after the choice of the new resume, no page uses the old settings', async () => {
  answers['GET /active'] = { ok: true, run: { id: 7, status: 'published' } }
  const { builder, sent } = open()
  await builder.restore()
  answers['POST /7/select-resume'] = { ok: true }
  expect(await builder.selectResume()).toBe(true)
  await settingsQuery.ensure()
  // The settings are requested after the choice, because `selectResume` announces the change even
  // when it fails.
  expect(sent().slice(-2)).toEqual(['POST /7/select-resume', 'GET /api/settings'])
})

it('publishes to an account that became active elsewhere only when its user insists', async () => {
  const settingsOf = (id: number) => ({ filters: {}, hh_session_id: id })
  answers['GET /active'] = { ok: true, run: { id: 7, status: 'drafted', draft } }
  answers['GET /api/dashboard'] = { hh_session: { id: 2, email: 'two@example.com', is_valid: true } }
  answers['GET /api/settings'] = settingsOf(1)
  const { builder, sent } = open()
  // Loads the settings while account 1 is active, so that the later switch to account 2 is news to
  // the builder.
  await settingsQuery.refresh()
  await builder.restore()
  answers['GET /api/settings'] = settingsOf(2)
  await builder.publish()
  expect(sent()).not.toContain('POST /7/publish')
  expect(builder.error).toContain('two@example.com')
  answers['POST /7/publish'] = { ok: true }
  answers['GET /7'] = { ok: true, run: { id: 7, status: 'published' } }
  // The second attempt counts as consent to account 2, whose address the error has shown.
  await builder.publish()
  await vi.advanceTimersByTimeAsync(0)
  expect(builder.phase).toBe('done')

  // The resume was published to the second account, so the first one can't use it for applications.
  answers['GET /api/settings'] = settingsOf(1)
  expect(await builder.selectResume()).toBe(false)
  // Unlike with `publish`, insisting doesn't help here: the request must not go out for the wrong
  // account.
  expect(await builder.selectResume()).toBe(false)
  expect(sent()).not.toContain('POST /7/select-resume')
})
