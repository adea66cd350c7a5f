/*
 * Tests the resume builder page against a fake service that holds one resume in `run`, which a
 * saved draft updates. The tests follow a user who edits, leaves, publishes, asks the AI for text
 * or answers its questions, and look mostly at what becomes of unsaved work when a request is
 * slow, refused or cut off by the end of the session. `answers` replaces single replies, and a
 * promise resolved by hand lets a test act while a request is under way. Some tests unmount the
 * page and open it again on the same `run`, to see what outlives it.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { createApi, type ResumeBuilderDraft } from '@shared/api'
import { confettiBurst } from '@shared/lib/confettiBurst'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, type RecordedCall } from '../../../test/ui/fakeService'
import ResumeBuilder from './ResumeBuilder.vue'

// Replaces the animation with a mock that draws nothing and counts its calls, which the last test
// reads.
vi.mock('@shared/lib/confettiBurst')

const job = (company: string) => ({
  company,
  position: 'Бухгалтер',
  start: { month: 1, year: 2020 },
  end: null,
  description: '',
})
/**
 * The two jobs matter: tests remove the first one and tell the jobs apart by company or position
 * on the page.
 */
const DRAFT: ResumeBuilderDraft = {
  title: 'Бухгалтер',
  salary: null,
  skills: [],
  about: '',
  experience: [job('Первая'), job('Вторая')],
  no_experience: false,
  education: [],
}

/** The user's resume on the server. */
let run: Record<string, unknown>
/** Answers that a test uses instead of the usual ones, by the end of the path. */
let answers: Record<string, (call: RecordedCall) => object>

beforeEach(() => {
  run = { id: 7, status: 'drafted', draft: DRAFT }
  answers = {}
  createApi(() => 'Bearer token')
})
afterEach(() => createApi(() => ''))

async function openPage(address = '/') {
  // A test's own answer is looked up before the usual ones, so `answers.draft` also replaces the
  // PUT that would store the draft in `run`. After such an answer the server still has the old
  // draft.
  const calls = fakeService((call) => {
    const { method, path, body } = call
    const own = Object.entries(answers).find(([end]) => path.endsWith(end))
    if (own) return own[1](call)
    if (method === 'PUT') return { ok: true, draft: (run.draft = (body as typeof run).draft) }
    return path.includes('resume-builder') ? { ok: true, run } : {}
  })
  const router = createRouter({
    history: createMemoryHistory(),
    routes: ['/', '/next'].map((path) => ({ path, component: {} })),
  })
  await router.push(address)
  // The page has to be in the document for focus to work and for `press` to find its buttons.
  const page = mount(ResumeBuilder, { attachTo: document.body, global: { plugins: [router] } })
  await flushPromises()
  return {
    page,
    calls,
    /** Tries to leave the page. Resolves even if the page has asked the user first and is waiting. */
    async leave() {
      void router.push('/next')
      await flushPromises()
    },
    path: () => router.currentRoute.value.path,
    // Finds a field through the `for` of its label. Fields of several jobs share a label, so
    // `index` picks the job, counted from 0.
    field: (name: string, index = 0) => {
      const labels = page.findAll('label').filter((each) => each.text() === name)
      return page.get<HTMLInputElement>(`[id="${labels[index]?.attributes('for')}"]`)
    },
    // Looks through the whole document and not just the page's element, which also reaches a
    // dialog placed elsewhere in the body. Disabled buttons are left out before `index` is
    // applied, so a position counts enabled buttons alone.
    async press(name: string, index = 0) {
      const found = [...document.querySelectorAll('button')].filter(
        (button) => button.textContent.trim() === name && !button.disabled,
      )
      if (!found[index]) throw new Error(`no button "${name}" in: ${document.body.textContent}`)
      found[index].click()
      await flushPromises()
    },
  }
}

it('saves the draft before the user leaves; one that is refused keeps them once', async () => {
  const { page, field, leave, path, press } = await openPage()
  await field('Компания').setValue('')
  // The location counts jobs from 0 and the message from 1: `experience.0.company` becomes the
  // first job, and the focus moves to its company field.
  answers.draft = () => ({
    ok: false,
    error: 'draft_invalid',
    errors: [{ loc: 'experience.0.company', type: 'missing' }],
  })
  await leave()
  expect(path()).toBe('/')
  expect(page.text()).toContain('Место работы 1: укажи компанию.')
  expect(document.activeElement).toBe(field('Компания').element)

  // The second attempt brings up a question instead of holding the user again. Staying must keep
  // the invalid empty field as it was.
  await leave()
  await press('Остаться')
  expect([path(), field('Компания').element.value]).toEqual(['/', ''])

  // Brings back the usual PUT, which stores the draft, so `run.draft` can show what was saved on
  // the way out.
  delete answers.draft
  await field('Компания').setValue('Новая')
  await leave()
  expect(path()).toBe('/next')
  expect(run.draft).toMatchObject({ experience: [{ company: 'Новая' }, { company: 'Вторая' }] })
})

it('lets the user go when the session has ended', async () => {
  const { field, leave, path } = await openPage()
  await field('О себе').setValue('Новое')
  // Any save would now be refused, which would hold the user on the page if the session were still
  // alive.
  answers.draft = () => ({ ok: false })
  notifyServerStateEvent('session-reset')
  await leave()
  expect(path()).toBe('/next')
})

it('keeps what is edited during a save, and publishes only what was saved', async () => {
  let finish!: (answer: object) => void
  // The save stays open until the test calls `finish`, which leaves time to type during it.
  answers.draft = () => new Promise((resolve) => (finish = resolve))
  const { page, calls, field, press } = await openPage()
  await field('О себе').setValue('Первое')
  await press('Опубликовать на hh.ru')
  await field('О себе').setValue('Второе')
  // The server confirms the older text. Putting this draft into the form would wipe out "Второе",
  // and publishing now would send out a text the user has already changed, so neither may happen.
  finish({ ok: true, draft: { ...DRAFT, about: 'Первое' } })
  await flushPromises()
  expect(field('О себе').element.value).toBe('Второе')
  expect(page.text()).toContain('Есть несохранённые изменения')
  expect(calls.some(({ path }) => path.endsWith('publish'))).toBe(false)
})

it('puts the AI’s text only where it was asked for, and never over the user’s', async () => {
  let finish: ((text: string) => void) | undefined
  answers.suggest = () => new Promise((resolve) => (finish = (text) => resolve({ ok: true, text })))
  const suggest = async (text: string) => {
    // The request may go out some time after the click, so this waits until there is one to
    // answer. Clearing `finish` afterwards makes the next call wait for a new request instead of
    // resolving the old one.
    await vi.waitUntil(() => finish)
    finish?.(text)
    finish = undefined
    await flushPromises()
  }
  const { field, press } = await openPage()
  const duties = (index: number) => field('Обязанности и результаты', index).element.value
  // The last button belongs to the second job, which becomes the first one during the request.
  await press('Додумать', 4)
  // Removes the first job, so the second moves from position 1 to 0. A suggestion tied to the
  // position would miss it; one tied to the job arrives.
  await press('Удалить место работы')
  await suggest('Веду учёт')
  expect([field('Компания').element.value, duties(0)]).toEqual(['Вторая', 'Веду учёт'])

  // One job is left, so its button is now at position 3. The job is removed and a blank one takes
  // its place before the answer comes, and that new job must stay empty.
  await press('Додумать', 3)
  await press('Удалить место работы')
  // It has a description by now.
  await press('Удалить')
  await press('Добавить место работы')
  await suggest('Для того, чего нет')
  expect(duties(0)).toBe('')

  // Position 2 belongs to the text about the user. Typing there during the request makes the
  // suggestion void.
  await press('Додумать', 2)
  await field('О себе').setValue('Сам')
  await suggest('Не сам')
  expect(field('О себе').element.value).toBe('Сам')

  // The same request without typing in between: the suggestion replaces the text, and one press
  // brings the former text back.
  await press('Додумать', 2)
  await suggest('Не сам')
  expect(field('О себе').element.value).toBe('Не сам')
  await press('Вернуть как было')
  expect(field('О себе').element.value).toBe('Сам')
})

// Ids that are no plain positive number are refused before any request. The last one is 2^53 + 1,
// which a JavaScript number rounds to 9007199254740992, so it would ask for a different run.
it.each(['0', '012', 'abc', '9007199254740993'])('asks no server for the run %s', async (id) => {
  const { page, calls } = await openPage(`/?run=${id}`)
  expect(page.text()).toContain('Черновик не найден. Начни новый.')
  // The previous test may still be saving something, so only look at requests that read.
  expect(calls.some(({ method, path }) => method === 'GET' && path.includes('resume-builder'))).toBe(false)
})

it('keeps what was typed when its question is skipped', async () => {
  run = { id: 7, status: 'interviewing', transcript: [{ role: 'assistant', text: 'Где?' }] }
  answers.turn = () => ({ ok: true, turn: { kind: 'question', text: 'Когда?' } })
  const { page, press } = await openPage()
  await page.get('textarea').setValue('Полдня писал')
  await press('Пропустить')
  // The next question may show up later than the press returns, hence the wait.
  await vi.waitFor(() => expect(page.get('h2').text()).toBe('Когда?'))
  expect(page.get('textarea').element.value).toBe('Полдня писал')
})

it('asks before an unsent answer is lost, and refuses one that is too long', async () => {
  run = { id: 7, status: 'interviewing', transcript: [{ role: 'assistant', text: 'Где?' }] }
  const { page, calls, leave, path, press } = await openPage()
  const area = page.get('textarea')
  // One character above the limit of 4000. The shortcut has to be checked as well as the button,
  // since it sends without a click.
  await area.setValue('я'.repeat(4001))
  await area.trigger('keydown', { key: 'Enter', ctrlKey: true })
  expect(page.text()).toContain('Ответ длиннее 4\u00A0000 символов')
  expect(calls.some(({ path }) => path.endsWith('turn'))).toBe(false)

  await leave()
  await press('Остаться')
  expect([path(), area.element.value.length]).toEqual(['/', 4001])
  await leave()
  await press('Уйти без отправки')
  expect(path()).toBe('/next')
})

it.each(['the AI takes long and the user insists on leaving', 'the session expires'])(
  'finds an answer again that may not have arrived: %s',
  async (reason) => {
    run = { id: 7, status: 'interviewing', transcript: [{ role: 'assistant', text: 'Где?' }] }
    // This request never ends, so the page cannot know whether the answer arrived.
    answers.turn = () => new Promise(() => {})
    const { page, leave, path, press } = await openPage()
    await page.get('textarea').setValue('В банке')
    if (reason === 'the session expires') notifyServerStateEvent('session-reset')
    else {
      await press('Ответить')
      // The first attempt to leave is met with a request to wait; the second offers a way out.
      await leave()
      expect(page.text()).toContain('Дождись завершения отправки')
      await leave()
      await press('Уйти')
      expect(path()).toBe('/next')
    }
    page.unmount()
    // A new page on the same run, where the question is still open. The text has to come from
    // something that outlives the first page.
    const next = await openPage()
    expect(next.page.get('textarea').element.value).toBe('В банке')
  },
)

it('finds edited jobs again after an expired session, also when the draft was changed elsewhere', async () => {
  const { page, field } = await openPage()
  await field('Компания').setValue('Новая')
  notifyServerStateEvent('session-reset')
  page.unmount()
  // The two drafts are joined by section: the jobs were edited here, so the user's version wins as
  // a whole, while the untouched text about the user comes from the server.
  run.draft = { ...DRAFT, about: 'Оттуда', experience: [job('Оттуда')] }
  const next = await openPage()
  expect([next.field('Компания').element.value, next.field('О себе').element.value]).toEqual([
    'Новая',
    'Оттуда',
  ])
})

it('celebrates a publication once', async () => {
  run.status = 'publishing'
  const { page } = await openPage()
  run.status = 'published'
  // The page learns of the new status by asking again after a while, so this waits up to 4
  // seconds, longer than the default of `waitFor`.
  await vi.waitFor(() => expect(page.text()).toContain('Опубликовано'), 4000)
  expect(confettiBurst).toHaveBeenCalledOnce()
  // A page that opens on a resume already published has seen no change of status, so the count
  // stays at one.
  page.unmount()
  expect((await openPage()).page.text()).toContain('Опубликовано')
  expect(confettiBurst).toHaveBeenCalledOnce()
})
