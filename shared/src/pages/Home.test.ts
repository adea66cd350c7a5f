/*
 * Mounts the Home page in a document against a fake server and checks what it sends, shows and
 * keeps while automatic applications are started, settings are edited, or the account or session
 * changes. `answer` serves a request from the shared variables `session`, `filters`, `settings`
 * and `runState`, unless `special` holds a handler for it. Tests alter these variables between two
 * steps to play a change made elsewhere, a slow reply or a failing server. `openPage` mounts the
 * page and returns helpers for it; `start` takes such a page through review and confirmation.
 * Whatever the first requests should see has to be arranged before `openPage`.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { createApi, type DashboardSession, type SavedFilters } from '@shared/api'
import { useToastState } from '@shared/composables/useToast'
import { freshFilters } from '@shared/lib/accountFilters'
import { announceHhSwitch } from '@shared/lib/activeHhAccount'
import { refreshApplyStatusNow } from '@shared/lib/applyStatusStore'
import { forgetDrafts } from '@shared/lib/keptDrafts'
import { dashboardQuery } from '@shared/lib/serverQueries'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { dismissToasts } from '../../../test/ui/dismissToasts'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import Home from './Home.vue'

/**
 * The usual list holds just this resume. The first test expects its address in the saved settings,
 * though `settings` names no chosen resume.
 */
const RESUME = { url: 'https://hh.ru/resume/abc', title: 'Аналитик' }

/** The data that the fake server returns. */
let session: DashboardSession | null
/**
 * Sent nested under `filters` in the answer to `GET /settings`, while `settings` is spread flat
 * beside it. Replacing it after the page has loaded plays a change made elsewhere.
 */
let filters: SavedFilters
let settings: Record<string, unknown>
/**
 * What `GET /apply/status` reports. The usual `POST /apply` sets it to `queued`; tests assign it
 * to let a run begin, wait or end without the page's doing.
 */
let runState: string
/** Answers that a test uses instead of the usual ones, by method and path. */
let special: Record<string, (call: RecordedCall) => object | Promise<object>>

// Drafts and server state outlive a mounted page, so both are dropped here. The session reset
// alone wouldn't be enough, because unsaved edits are meant to survive it and would turn up in the
// next test.
beforeEach(() => {
  createApi(() => 'Bearer token')
  notifyServerStateEvent('session-reset')
  forgetDrafts()
  session = { id: 1, email: 'anna@example.com', is_valid: true }
  filters = freshFilters()
  settings = { use_cover_letter: true, display_name: 'Анна', gender: 'female', apply_model: 'deepseek' }
  runState = 'unknown'
  special = {}
})
afterEach(() => {
  createApi(() => '')
  vi.useRealTimers()
  // The toast list is shared, too. One case expects `lastToast()` to be undefined, which a message
  // left by an earlier test would spoil.
  dismissToasts()
})

/**
 * Builds the key from the method and the path without `/api`: a POST to `/api/apply` is looked up
 * as `POST /apply`. The lookup happens at the time of the request, so a test can exchange a
 * handler while the page is open.
 */
function answer(call: RecordedCall) {
  const name = `${call.method} ${call.path.replace('/api', '')}`
  const own = special[name]
  if (own) return own(call)
  switch (name) {
    case 'GET /dashboard':
      return { hh_session: session, stats: { total: 5 } }
    case 'GET /settings':
      // The id follows `session`, so a test that switches the account changes the dashboard and
      // the settings together. Without a session it is null.
      return { ...settings, filters, hh_session_id: session?.id ?? null }
    case 'GET /resumes':
      return { ok: true, items: [RESUME] }
    case 'GET /apply/status':
      return { state: runState }
    case 'GET /models':
      return { models: ['deepseek', 'gpt'].map((id) => ({ id, label: id, free: true })) }
    case 'POST /vacancies/count-preview':
      return { ok: true, count: 12 }
    case 'POST /apply':
      // From now on the status request finds a run, which is how a started page comes to show that
      // it is queued.
      runState = 'queued'
      return { ok: true }
    default:
      // Saves land here as well: `PUT /settings` is confirmed, but `settings` and `filters` stay
      // as they were. A test that needs the saved value to be read back has to store it in its own
      // handler.
      return { ok: true }
  }
}

async function openPage(address = '/platform?q=аналитик') {
  const calls = fakeService(answer)
  const router = createRouter({
    history: createMemoryHistory(),
    routes: ['/platform', '/hh-accounts', '/account/profile'].map((path) => ({ path, component: {} })),
  })
  // The address is set before mounting, so that the page finds the query `q` in the route from its
  // first render.
  await router.push(address)
  // Attached to the real body because `button` searches the whole document and one test looks at
  // `document.activeElement`, which needs a connected element.
  const page = mount(Home, { attachTo: document.body, global: { plugins: [router] } })
  await flushPromises()
  const button = (name: string) => {
    // Compares the whole trimmed label, so `Запуск` doesn't match `Запуск…`.
    const found = [...document.querySelectorAll('button')].filter((each) => each.textContent.trim() === name)
    if (!found.length) throw new Error(`no button "${name}" in: ${document.body.textContent}`)
    // Several buttons can bear the same name, for instance when a page opened earlier in the test
    // is still mounted. The last one in document order is taken.
    return found.at(-1)!
  }
  return {
    page,
    router,
    button,
    // Uses the native click, which does nothing on a disabled button. A blocked start therefore
    // shows up as a missing request and not as an error here.
    async press(name: string) {
      button(name).click()
      await flushPromises()
    },
    /** The requests that change data, in their order. */
    sent: () =>
      calls
        .filter(({ method, path }) => method !== 'GET' && !/track|count/.test(path))
        .map(({ method, path, body }) => ({ name: `${method} ${path.replace('/api', '')}`, body })),
    // One entry for each request to exactly this path, repeats included, so equal entries mean
    // that a start was repeated under the same key.
    keys: () =>
      calls.filter(({ path }) => path === '/api/apply').map(({ headers }) => headers.get('Idempotency-Key')),
  }
}

const lastToast = () => useToastState().toasts.value.at(-1)?.message

/**
 * Opens the review, confirms it and waits until the label of a start in progress is gone. That
 * tells that the attempt is over, not that a run began: tests use it for refused starts, too.
 */
async function start({ press }: Awaited<ReturnType<typeof openPage>>) {
  await press('Запустить автоотклик')
  await press('Начать отправку откликов')
  await vi.waitFor(() => expect(document.body.textContent).not.toContain('Запуск…'))
}

it('saves the changed filters and the resume before it starts', async () => {
  const home = await openPage()
  await home.press('Обычный')
  await start(home)
  // The order counts: the settings must be saved before the run that uses them is requested. The
  // query comes from the default address, and the expected session id is that of the account the
  // page was loaded with.
  expect(home.sent()).toEqual([
    {
      name: 'PUT /settings',
      body: expect.objectContaining({
        search_mode: 'normal',
        min_match_score: -1,
        selected_resume_url: RESUME.url,
        expected_hh_session_id: 1,
      }),
    },
    { name: 'POST /apply', body: { query: 'аналитик', target_vacancies: 10 } },
  ])
  await vi.waitFor(() => expect(home.page.text()).toContain('В очереди'))
})

it('starts nothing under conditions that were changed elsewhere, and shows them', async () => {
  const home = await openPage()
  // Replaced after loading, so the page still holds the older filters when it is asked to start.
  filters = { ...freshFilters(), salary_min: 90_000 }
  await start(home)
  expect(home.sent()).toEqual([])
  expect(home.page.text()).toContain('Условия запуска изменились')
  // Compares just the beginning of the amount, so the separator between the thousands doesn't
  // matter.
  expect(home.page.text()).toContain('от 90')
  // The new conditions are on the page by now, so the same two clicks confirm them and the start
  // goes through.
  await start(home)
  expect(home.sent().at(-1)?.name).toBe('POST /apply')
})

it('keeps a letter that was typed and isn’t used', async () => {
  const home = await openPage()
  // The refusal brings the form back. After an accepted start the status would be `queued`, and
  // the letter couldn't be looked at again.
  special['POST /apply'] = () => ({ ok: false, message: 'Занято' })
  await home.press('Настройки откликов')
  await home.press('Своё')
  await home.page.get('textarea').setValue('Новое письмо')
  // From here on the typed text is no longer the letter in use. It has to survive both this choice
  // and the start that follows.
  await home.press('AI')
  await home.press('Запуск')
  await start(home)
  await home.press('Настройки откликов')
  await home.press('Своё')
  expect(home.page.get('textarea').element.value).toBe('Новое письмо')
})

it('starts nothing while a company is being excluded, nor when that fails', async () => {
  // Takes the resolver of the pending answer, so that the test decides when the server replies.
  // Other tests do the same with `tell` and `finish`.
  let arrive: (answer: object) => void = () => {}
  special['POST /blacklist'] = () => new Promise((resolve) => (arrive = resolve))
  const home = await openPage()
  await home.press('Настройки откликов')
  const field = home.page.get('[aria-label="Название компании"]')
  await field.setValue('Вектор')
  await field.trigger('keydown.enter')
  await home.press('Запуск')
  await home.press('Запустить автоотклик')
  await home.press('Начать отправку откликов')
  // A function, because `sent()` reads the requests made up to the moment of the call.
  const names = () => home.sent().map(({ name }) => name)
  // The start has been confirmed, yet the request for the excluded company is the only change
  // sent. A run begun now could still apply to that company.
  expect(names()).toEqual(['POST /blacklist'])
  arrive(json({ detail: 'Список занят' }, 409))
  await vi.waitFor(() => expect(home.page.text()).toContain('Список занят'))
  // The next start tries the company again.
  special['POST /blacklist'] = () => json({ detail: 'Список занят' }, 409)
  await start(home)
  expect(names()).toEqual(['POST /blacklist', 'POST /blacklist'])
  await home.press('Настройки откликов')
  // The refusal stays in `special`, so the start below succeeds because the message was closed,
  // not because the server gave in.
  await home.page.findAll('[aria-label="Закрыть сообщение"]').at(-1)!.trigger('click')
  await home.press('Запуск')
  await start(home)
  expect(home.sent().at(-1)?.name).toBe('POST /apply')
})

it('asks for another confirmation when what saves itself was changed elsewhere, also beside unsaved edits', async () => {
  const home = await openPage()
  await home.press('Обычный')
  // One setting is changed in each round, so both have to be noticed on their own. The pressed
  // mode stays unsaved all the while and must not hide the change.
  for (const change of [
    () => (settings.ignore_ai_cover_letter_filter = false),
    () => (settings.apply_model = 'gpt'),
  ]) {
    change()
    await start(home)
    expect(home.page.text()).toContain('Условия запуска изменились')
  }
  // A start that stops for another confirmation must not have written the unsaved mode either.
  expect(home.sent()).toEqual([])
  await start(home)
  expect(home.sent().map(({ name }) => name)).toEqual(['PUT /settings', 'POST /apply'])
})

// The columns are the title, the buttons pressed while the settings request is open, those pressed
// after its answer, and what the single save must contain.
it.each([
  ['edited', ['Обычный'], ['Сохранить настройки'], { search_mode: 'normal' }],
  ['edited and saved', ['Обычный', 'Сохранить настройки'], [], { search_mode: 'normal' }],
  ['left without a letter', ['Своё'], ['Без писем', 'Сохранить настройки'], { use_cover_letter: false }],
])('keeps what is %s while the start asks the server', async (_, meanwhile, later, saved) => {
  const home = await openPage()
  await home.press('Запустить автоотклик')
  let tell: (answer: object) => void = () => {}
  // A copy from before the clicks below. The late answer thus carries settings older than the
  // user's edits and must not overwrite them.
  const old = { ...settings, filters, hh_session_id: 1 }
  special['GET /settings'] = () => new Promise((resolve) => (tell = resolve))
  await home.press('Начать отправку откликов')
  await home.press('Настройки откликов')
  for (const name of meanwhile) await home.press(name)
  // The open request isn't touched by this, as `tell` still resolves its promise. Later requests
  // get the usual answers again.
  special = {}
  tell(old)
  await vi.waitFor(() => expect(home.page.text()).toContain('Условия запуска изменились'))
  for (const name of later) await home.press(name)
  // Compares the complete list, so the test also fails if a run was started or if the settings
  // were saved twice.
  expect(home.sent()).toEqual([{ name: 'PUT /settings', body: expect.objectContaining(saved) }])
})

it('repeats a start whose answer was lost under the same key, and follows it when it had arrived', async () => {
  // The handler stays in place for both attempts. The second one is answered with 503 as well, so
  // the page has to learn of the run from its status.
  special['POST /apply'] = () => json({ detail: 'Сервис отдыхает' }, 503)
  const home = await openPage()
  await start(home)
  expect(home.page.text()).toContain('Сервис отдыхает')
  expect(document.activeElement).toBe(home.button('Запустить автоотклик'))
  runState = 'running'
  await start(home)
  expect(home.page.text()).toContain('Остановить')
  const [first, second] = home.keys()
  // One comparison covers two conditions: it fails if the keys differ and also if there weren't
  // exactly two requests.
  expect([first, home.keys().length]).toEqual([second, 2])
})

// After a 503 it is open whether the run began, so a run found later settles the matter and the
// reason goes. With `ok: false` the server has refused, so a later run must be another one and the
// reason stays.
it.each([
  ['goes when the run is found after all', () => json({ detail: 'Сервис отдыхает' }, 503), false],
  ['stays beside another run if the server refused', () => ({ ok: false, message: 'Сервис отдыхает' }), true],
])('the reason why a start failed %s', async (_, refuse, stays) => {
  special['POST /apply'] = refuse
  const home = await openPage()
  await start(home)
  expect(home.page.text()).toContain('Сервис отдыхает')
  runState = 'running'
  // Has the status read at once, so the test needn't wait until the page asks by itself.
  await refreshApplyStatusNow()
  await vi.waitFor(() => expect(home.page.text()).toContain('Остановить'))
  expect(home.page.text().includes('Сервис отдыхает')).toBe(stays)
})

it.each([
  ['Обычный', 'Несохранённые правки прежнего аккаунта не применены'],
  ['Точный', 'Проверь их и запусти ещё раз'],
])('writes nothing to an account that became active elsewhere (%s)', async (mode, advice) => {
  const home = await openPage()
  await home.press(mode)
  // The account and its filters change together, as the settings request must already describe
  // account 2 when the start checks the conditions.
  session = { id: 2, email: 'boris@example.com', is_valid: true }
  filters = { ...freshFilters(), description_keywords: 'финтех' }
  await start(home)
  expect(home.sent()).toEqual([])
  expect(home.page.text()).toContain(advice)
  // The form shows the filters of the new account, so that a second start would confirm what
  // really applies to it.
  expect(home.page.get<HTMLInputElement>('[aria-label="Слова в описании"] input').element.value).toBe(
    'финтех',
  )
})

// The last column is the expected toast. An accepted start is silent; a refusal has to be told in
// a toast, since the page that would show it is gone.
it.each([
  ['starts', { ok: true }, undefined],
  ['tells of a refusal', { ok: false, message: 'Занято' }, 'Ошибка запуска автоотклика. Занято'],
])('%s after its user has left the page', async (_, answer, told) => {
  const home = await openPage()
  let finish: (answer: object) => void = () => {}
  special['PUT /settings'] = () => new Promise((resolve) => (finish = resolve))
  special['POST /apply'] = () => answer
  await home.press('Запустить автоотклик')
  await home.press('Начать отправку откликов')
  // The save is still unanswered here, so the rest of the start has to run without the mounted
  // page.
  home.page.unmount()
  finish({ ok: true })
  await vi.waitFor(() => expect(home.sent().at(-1)?.name).toBe('POST /apply'))
  await flushPromises()
  expect(lastToast()).toBe(told)
})

it('says that nothing was started when the session has expired', async () => {
  const home = await openPage()
  // The body is empty, so the reason in the toast can't come from the server's text; it follows
  // from the status 401.
  special['POST /apply'] = () => json({}, 401)
  await start(home)
  notifyServerStateEvent('session-reset')
  home.page.unmount()
  expect(lastToast()).toBe('Ошибка запуска автоотклика. Сессия истекла')
})

it('shows the last of several HH accounts that became active, with the letter typed before', async () => {
  settings.fixed_cover_letter = 'Старое письмо'
  const home = await openPage()
  await home.press('Широкий')
  await home.press('Настройки откликов')
  await home.page.get('textarea').setValue('Новое письмо')

  // Resolvers of the dashboard requests in the order in which these were made.
  const late: (() => void)[] = []
  special['GET /dashboard'] = () => {
    // Read at the time of the request and not of the reply, so each late answer names the account
    // that was active when it was asked for.
    const asked = { hh_session: session }
    return new Promise((resolve) => late.push(() => resolve(asked)))
  }
  for (const id of [2, 3]) {
    session = { id, email: `${id}@example.com`, is_valid: true }
    announceHhSwitch(id)
    await flushPromises()
  }
  // The newest request is answered first and the oldest last. A page that simply took the latest
  // arrival would end up with account 2 instead of 3.
  for (const arrive of late.reverse()) arrive()
  await vi.waitFor(() => expect(home.page.text()).toContain('3@example.com'))
  expect(home.page.text()).toContain('Несохранённые правки прежнего аккаунта не применены')
  expect(home.page.get('textarea').element.value).toBe('Новое письмо')
  await home.press('Сохранить настройки')
  // The mode pressed before the switch is missing from the body: that edit was dropped with its
  // account, while the letter goes on to the new one.
  await vi.waitFor(() =>
    expect(home.sent().at(-1)?.body).toEqual({
      use_cover_letter: true,
      fixed_cover_letter: 'Новое письмо',
    }),
  )
})

it('brings unsaved edits back after an expired session, over what was saved since', async () => {
  special['GET /robot-reply'] = () => ({ has_session: true, enabled: true, prompt: 'Кратко' })
  const words = (home: Awaited<ReturnType<typeof openPage>>) =>
    home.page.get<HTMLInputElement>('input[placeholder*="стажёр"]')
  const before = await openPage()
  await before.press('Настройки откликов')
  await words(before).setValue('junior')
  await before.press('Своё')
  await before.press('Редактировать пожелания к автоответу')
  // Clearing the text is an edit like any other. The empty string must come back and be sent
  // instead of counting as nothing typed.
  await before.page.get('textarea[aria-label="Доп. пожелания к автоответу"]').setValue('')
  notifyServerStateEvent('session-reset')
  before.page.unmount()

  // The server gained `стажёр` while the draft holds `junior`. The restored field joins both to
  // `стажёр,junior`, so neither the saved word nor the typed one is lost.
  filters = { ...freshFilters(), salary_min: 300_000, exclude_keywords: 'стажёр' }
  settings.selected_resume_url = RESUME.url
  const after = await openPage()
  expect(words(after).element.value).toBe('стажёр,junior')
  expect(after.button('Своё').getAttribute('aria-pressed')).toBe('true')
  // Taking back the choice of an own letter leaves nothing about letters to save, so the body
  // below holds just the keywords.
  await after.press('AI')
  await after.press('Сохранить настройки')
  // Gathered into an object by name, because the order of the two saves doesn't matter.
  await vi.waitFor(() =>
    expect(Object.fromEntries(after.sent().map(({ name, body }) => [name, body]))).toEqual({
      'PUT /settings': { exclude_keywords: 'стажёр,junior' },
      'PUT /robot-reply/prompt': { prompt: '' },
    }),
  )
})

it('brings only the edits back when nobody knows whether a run’s settings were saved', async () => {
  const before = await openPage()
  await before.press('Обычный')
  await before.press('Настройки откликов')
  const onlyWithSalary = () =>
    [...document.querySelectorAll<HTMLElement>('label')].find((each) =>
      each.textContent.includes('Только вакансии с указанной зарплатой'),
    )!
  onlyWithSalary().click()
  // Once the save has failed, reading fails as well. The page therefore can't find out whether its
  // settings arrived.
  special['PUT /settings'] = () => {
    special['GET /settings'] = () => json({}, 502)
    return json({}, 502)
  }
  await before.press('Запуск')
  await start(before)
  notifyServerStateEvent('session-reset')
  before.page.unmount()

  special = {}
  filters = { ...freshFilters(), salary_min: 300_000 }
  const after = await openPage()
  await after.press('Настройки откликов')
  await after.press('Сохранить настройки')
  // An exact comparison: sending the whole former form would overwrite the salary of 300,000 that
  // was saved in the meantime.
  expect(after.sent()).toEqual([
    { name: 'PUT /settings', body: { search_mode: 'normal', only_with_salary: true } },
  ])
})

it('neither starts nor saves before the saved settings are read', async () => {
  special['GET /settings'] = () => json({}, 500)
  const home = await openPage()
  expect(home.page.text()).toContain('Повтори загрузку сохранённых настроек перед запуском')
  expect(home.button('Запустить автоотклик').disabled).toBe(true)
  // A successful answer without any settings in it. It must not count as read, or a start would
  // run on conditions that nobody has saved.
  special['GET /settings'] = () => ({ ok: true })
  await home.press('Повторить загрузку')
  expect(home.button('Запустить автоотклик').disabled).toBe(true)
  special = {}
  await home.press('Повторить загрузку')
  expect(home.button('Запустить автоотклик').disabled).toBe(false)
})

it('reads only the dashboard again when that alone failed, so that edits stay', async () => {
  special['GET /dashboard'] = () => json({}, 500)
  const home = await openPage()
  // A dashboard that failed to load says nothing about the account, so the page must not claim
  // that none is connected.
  expect(home.page.text()).not.toContain('не подключён')
  await home.press('Широкий')
  special = {}
  await home.press('Обновить')
  // Reading the settings again as well could have reset the form and lost this choice.
  expect(home.button('Широкий').getAttribute('aria-pressed')).toBe('true')
  expect(home.button('Запустить автоотклик').disabled).toBe(false)
})

it('starts as reviewed when the models arrive after the review was opened', async () => {
  // No model is stored, so the page knows none until the list arrives. Its arrival must not count
  // as a change of conditions that needs another confirmation.
  settings.apply_model = null
  let arrive: (answer: object) => void = () => {}
  special['GET /models'] = () => new Promise((resolve) => (arrive = resolve))
  const home = await openPage()
  await home.press('Запустить автоотклик')
  arrive({ models: [{ id: 'deepseek', label: 'DeepSeek', free: true }] })
  await flushPromises()
  await home.press('Начать отправку откликов')
  await vi.waitFor(() => expect(home.page.text()).toContain('В очереди'))
})

it('leaves without a question once a save that was under way has saved everything', async () => {
  const home = await openPage()
  await home.press('Широкий')
  await home.press('Настройки откликов')
  let finish: (answer: object) => void = () => {}
  special['PUT /settings'] = () => new Promise((resolve) => (finish = resolve))
  await home.press('Сохранить настройки')
  // Not awaited: the navigation stays pending until the save is answered, and awaiting it before
  // `finish` would block the test.
  const leaving = home.router.push('/hh-accounts')
  // `button` throws until the dialog is there, and `vi.waitFor` tries again for up to three
  // seconds. The button is disabled because the save may still settle the question.
  await vi.waitFor(() => expect(home.button('Остаться').disabled).toBe(true), 3000)
  finish({ ok: true })
  await leaving
  expect(home.router.currentRoute.value.path).toBe('/hh-accounts')
})

it('leaves without a question after a start, which saves everything', async () => {
  const home = await openPage()
  await home.press('Широкий')
  await home.press('Запустить автоотклик')
  let tell: (answer: object) => void = () => {}
  special['GET /settings'] = () => new Promise((resolve) => (tell = resolve))
  await home.press('Начать отправку откликов')
  const leaving = home.router.push('/hh-accounts')
  await flushPromises()
  // Unlike a plain save, a start in progress doesn't even bring up the dialog at this point.
  expect(document.body.textContent).not.toContain('Остаться')
  special = {}
  tell({ ...settings, filters, hh_session_id: 1 })
  await leaving
  expect(home.router.currentRoute.value.path).toBe('/hh-accounts')
})

const HOUR = 60 * 60_000
// The page uses its own text about the limit if the pause lies ahead and belongs to the current
// account, whose id is 1. For account 7, or a pause that ended an hour ago, it shows the server's
// message.
it.each([
  ['its own account', { paused_until: new Date(Date.now() + HOUR), hh_session_id: 1 }, 'Достигнут лимит'],
  ['another account', { paused_until: new Date(Date.now() + HOUR), hh_session_id: 7 }, 'Стоп от сервера'],
  ['a pause that is over', { paused_until: new Date(Date.now() - HOUR) }, 'Стоп от сервера'],
])('after a limit of HH for %s says so once', async (_, refusal, text) => {
  special['POST /apply'] = () => ({
    ok: false,
    error: 'hh_limit_paused',
    message: 'Стоп от сервера',
    ...refusal,
  })
  // The dashboard that has loaded doesn't say yet that the account is paused.
  const home = await openPage()
  await start(home)
  // Lists which of the two texts are on the page, so a single comparison proves that the right one
  // is there and the other isn't.
  const said = () => ['Достигнут лимит', 'Стоп от сервера'].filter((each) => home.page.text().includes(each))
  await vi.waitFor(() => expect(home.page.text()).toContain(text))
  expect(said()).toEqual([text])
})

// `arrange` runs before the page is opened. An address of `undefined` selects the default one with
// its query, so each row lacks one thing only.
it.each([
  ['no query', () => {}, '/platform', 'Введи поисковый запрос выше'],
  ['no account', () => (session = null), undefined, 'Подключи hh.ru'],
  ['an expired session', () => (session!.is_valid = false), undefined, 'Сессия hh.ru истекла'],
  [
    'an empty own letter',
    () => (settings.fixed_cover_letter = ' '),
    undefined,
    'Введи текст сопроводительного',
  ],
  [
    'a blocked resume',
    () => (special['GET /resumes'] = () => ({ ok: false, reason: 'blocked' })),
    undefined,
    'Резюме заблокировано',
  ],
  [
    'two resumes without a choice',
    () => (special['GET /resumes'] = () => ({ ok: true, items: [RESUME, { url: 'x', title: 'Y' }] })),
    undefined,
    'Выбери резюме',
  ],
])('says what keeps it from starting: %s', async (_, arrange, address, reason) => {
  arrange()
  const home = await openPage(address)
  expect(home.button('Запустить автоотклик').disabled).toBe(true)
  expect(home.page.get('footer').text()).toContain(reason)
})

it('puts the AI filter back when the server refuses, but not when only the answer was lost', async () => {
  // The server has answered and refused, so the old value is certain and the checkbox returns to
  // it.
  special['PUT /settings'] = () => ({ ok: false, error: 'Нельзя' })
  const home = await openPage()
  const aiFilter = home.page.get<HTMLInputElement>('input[aria-label="AI-фильтр вакансий"]')
  await aiFilter.setValue(true)
  await flushPromises()
  expect([aiFilter.element.checked, home.page.text().includes('Нельзя')]).toEqual([false, true])
  // Stores the change and then loses the answer. Putting the checkbox back here would show the
  // opposite of what is saved.
  special['PUT /settings'] = ({ body }) => {
    Object.assign(settings, body)
    return json({}, 502)
  }
  await aiFilter.setValue(true)
  await flushPromises()
  expect(aiFilter.element.checked).toBe(true)
})

it('follows a run that is waiting for a captcha when the page opens', async () => {
  runState = 'captcha'
  const home = await openPage()
  expect(home.page.text()).toContain('Проверка «я не робот»')
})

it('follows a run that begins elsewhere, and keeps what was typed', async () => {
  const home = await openPage()
  // Looks the field up anew on each call, because the form gives way to the run and the element
  // may be another one afterwards.
  const query = () => home.page.get<HTMLInputElement>('input[maxlength="1000"]')
  await query().setValue('дизайнер')
  runState = 'captcha'
  await refreshApplyStatusNow()
  await vi.waitFor(() => expect(home.page.text()).toContain('Проверка «я не робот»'))
  runState = 'done'
  // Nothing asks for the status here, so up to ten seconds are left for the page to notice the end
  // by itself.
  await vi.waitFor(() => expect(query().element.value).toBe('дизайнер'), 10_000)
})

// `look` is what happens on the other page: either the status is read there, or nothing happens
// and the end is first seen when Home opens again.
it.each([
  ['is noticed there', refreshApplyStatusNow],
  ['is noticed only here', () => Promise.resolve()],
])('reports a run that ends while another page is open: its end %s', async (_, look) => {
  const reportOf = (message: string) => () => ({ hh_session: session, last_apply_report: { message } })
  special['GET /dashboard'] = reportOf('Первый')
  runState = 'captcha'
  const home = await openPage()
  home.page.unmount()
  // The other page needs the dashboard, too.
  await dashboardQuery.ensure()
  // Changed after the dashboard was asked for, so the report known so far is `Первый`. The
  // reopened page has to get the newer one.
  runState = 'done'
  special['GET /dashboard'] = reportOf('Второй')
  await look()
  const { page } = await openPage()
  expect(page.text()).toContain('Второй')
})

it('shows no former run as the last one while the figures of the latest are on their way', async () => {
  special['GET /dashboard'] = () => ({ hh_session: session, last_apply_report: { message: 'Первый' } })
  runState = 'captcha'
  const { page } = await openPage()
  let arrive: (answer: object) => void = () => {}
  special['GET /dashboard'] = () => new Promise((resolve) => (arrive = resolve))
  runState = 'done'
  const last = () => page.find('.comes')
  await vi.waitFor(() => expect(last().exists()).toBe(true), 10_000)
  // The block is in the document but hidden: the figures at hand belong to the former run until
  // the new dashboard arrives.
  expect(last().isVisible()).toBe(false)
  arrive({ hh_session: session, last_apply_report: { message: 'Второй' } })
  await vi.waitFor(() => expect(last().isVisible()).toBe(true))
  expect(last().text()).toContain('Второй')
})

it('keeps a typed query while other pages are open, and only for its user', async () => {
  // Opens a new page on each call, with no query in the address, so a value in the field can come
  // from nowhere but the kept draft.
  const field = async () =>
    (await openPage('/platform')).page.get<HTMLInputElement>('input[maxlength="1000"]')
  await (await field()).setValue('python AND (fastapi OR django)')
  expect((await field()).element.value).toBe('python AND (fastapi OR django)')
  forgetDrafts()
  expect((await field()).element.value).toBe('')
})

it('says that a run has failed when the form is back, until the next one starts', async () => {
  special['GET /apply/status'] = () => ({ state: 'failed' })
  const home = await openPage()
  await start(home)
  await vi.waitFor(() => expect(home.page.text()).toContain('Автоотклик прерван'))
  // Restores the usual status answer, so that the next start is reported as `queued` and no longer
  // as failed.
  special = {}
  await start(home)
  await vi.waitFor(() => expect(home.page.text()).toContain('В очереди'))
  expect(home.page.text()).not.toContain('Автоотклик прерван')
})

// A lone resume is taken without asking when nothing was chosen before. Here a choice exists that
// is no longer in the list, and replacing it silently would send another resume than the user
// picked.
it('lets the user choose the only resume when the one chosen before is gone', async () => {
  settings.selected_resume_url = 'https://hh.ru/resume/gone'
  const home = await openPage()
  expect(home.button('Запустить автоотклик').disabled).toBe(true)
  expect(home.button('Выбрать')).toBeTruthy()
})

it('offers to repeat the query every day once a run has sent applications', async () => {
  localStorage.clear()
  special['POST /apply'] = () => {
    // The finished run with three applications appears once the start was requested, so the page
    // sees it as the result of its own start.
    special['GET /apply/status'] = () => ({ state: 'done', stats: { applied: 3 } })
    return { ok: true }
  }
  const home = await openPage()
  await start(home)
  const offer = 'Повторять этот запрос каждый день?'
  await vi.waitFor(() => expect(home.page.text()).toContain(offer))
  await home.press('Не сейчас')
  expect(home.page.text()).not.toContain(offer)
})
