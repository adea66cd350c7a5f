/*
 * Mounts the run page in a DOM and drives it as a user would, while a fake sidecar answers its
 * requests and records them. A test first swaps handlers in `sidecar.on`, then opens the page,
 * acts through fields and buttons, and reads the outcome from the recorded requests, the page
 * text, the toasts or the store. Time is faked, so nothing that waits on a timer moves until
 * `settle` advances the clock. The run store and the toasts are shared by the whole module and
 * outlive a mounted page. That is why they are emptied after each test, and also why several tests
 * can unmount the page and check what a new one still knows.
 */
import { mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { initAuth } from '@/auth'
import { resetRunStore, useRunStore } from '@/stores/run'
import { useCompanyBlacklist } from '@shared/components/filters/useCompanyBlacklist'
import { useToastState } from '@shared/composables/useToast'
import { dismissToasts } from '../../../test/ui/dismissToasts'
import { json } from '../../../test/ui/fakeService'
import { fakeSidecar, refusal } from '../../../test/ui/fakeSidecar'
import LocalRunPage from './LocalRunPage.vue'

/**
 * The two accounts differ in their letter mode on purpose: a task started for the first carries
 * `use_cover_letter: false`, one for the second carries `true`, so the flag shows which account
 * was used. `is_active` is a number, 1 or 0, and later replies that move the active account keep
 * that form.
 */
const ACCOUNTS = [
  { id: 1, is_active: 1, label: 'Основной', cover_letter_mode: 'off' },
  {
    id: 2,
    is_active: 0,
    display_name: 'Анна',
    cover_letter_mode: 'fixed',
    fixed_cover_letter: 'Письмо Анны',
  },
]

const store = useRunStore()
let sidecar: ReturnType<typeof fakeSidecar>

/**
 * The async variant lets pending promises run between timers, so a chain of request, answer and
 * re-render completes within one call. 300 ms is enough for ordinary loading; tests about
 * deadlines pass their own span.
 */
const settle = (ms = 300) => vi.advanceTimersByTimeAsync(ms)
const toasts = () => useToastState().toasts.value.map(({ message }) => message)

beforeEach(async () => {
  vi.useFakeTimers()
  sidecar = fakeSidecar()
  // These are the replies of a healthy service with all boards signed in. Starting a task is
  // refused by default: the attempt is still recorded, but no task comes into being that would
  // block the next start, so one test can start several times in a row.
  Object.assign(sidecar.on, {
    'GET /health': () => ({
      ok: true,
      hh_session: 'saved',
      linkedin_session: 'saved',
      avito_session: 'saved',
    }),
    'GET /hh-accounts': () => ({ accounts: ACCOUNTS }),
    'GET /filters': () => ({}),
    'GET /linkedin/cover-letter': () => ({ mode: 'ai', fixed_cover_letter: '' }),
    'GET /linkedin/schedule': () => ({ enabled: false, time: '10:00', days: [0] }),
    'POST /tasks': () => ({ ok: false, error: 'run_start_busy' }),
  })
  // Comes after the handlers are in place, so that whatever the connection asks for at once meets
  // the replies above.
  await initAuth()
})
afterEach(() => {
  resetRunStore()
  dismissToasts()
  vi.useRealTimers()
})

/**
 * Attached to the document because an element outside it cannot take focus, which the test on the
 * empty letter checks through `document.activeElement`. The settle lets the first round of loading
 * finish, so handlers that matter for loading must be replaced before this call.
 */
async function openPage() {
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: {} }] })
  const page = mount(LocalRunPage, { attachTo: document.body, global: { plugins: [router] } })
  await settle()
  return page
}

const boards = (page: VueWrapper) => page.findAll<HTMLInputElement>('input[name="platform"]')
/**
 * Matches the whole trimmed text, counters such as "(2)" included. The `!` only quiets the type
 * checker: when no button matches, the result is undefined, and one test relies on that to show
 * that a button has gone.
 */
const button = (page: VueWrapper, name: string) =>
  page.findAll('button').find((element) => element.text() === name)!
/**
 * Finds a control by how its label begins, so a label that ends in changing text needs only its
 * stable part. A label with `for` leads to the element of that id, one without it must contain its
 * input. The id is matched as an attribute, since characters such as a colon would need escaping
 * in a `#id` selector.
 */
const field = <T extends HTMLElement = HTMLInputElement>(page: VueWrapper, label: string) => {
  const named = page.findAll('label').find((element) => element.text().startsWith(label))!
  const id = named.attributes('for')
  return id ? page.get<T>(`[id="${id}"]`) : named.get<T>('input')
}
/**
 * Submits the form itself instead of pressing the button, so a disabled button would not hold the
 * run back. Where a test then expects no task, the page's submit handling has to be what refuses.
 */
async function start(page: VueWrapper) {
  await page.get('form').trigger('submit')
  await settle()
}
/**
 * Lists attempts, not successes: a start that the sidecar refused is in here too.
 */
const startedWith = () => sidecar.sent('POST /tasks').map((task) => (task as { params: object }).params)

it('takes the first board with a sign-in, and offers none as long as their state is unknown', async () => {
  sidecar.on['GET /health'] = () => refusal(500)
  const page = await openPage()
  expect(boards(page).map(({ element }) => element.disabled)).toEqual([true, true, true])
  expect(toasts()).toEqual(['Не удалось проверить подключения площадок.'])
  // Avito stands first in this reply, yet LinkedIn is expected below, so the choice must not
  // follow the order of the answer's keys.
  sidecar.on['GET /health'] = () => ({
    avito_session: 'saved',
    linkedin_session: 'saved',
    hh_session: 'none',
  })
  await button(page, 'Проверить снова').trigger('click')
  await settle()
  expect(store.form.platform).toBe('linkedin')
  expect(page.text()).toContain('Не подключена')
})

it('lets Enter start only from what is searched for', async () => {
  const page = await openPage()
  // `dispatchEvent` returns false once a listener has called `preventDefault`, so the filter below
  // keeps just the fields where Enter retains its normal effect of submitting. Without
  // `cancelable` the call would have no effect and each label would pass.
  const startsFrom = (label: string) => {
    const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true })
    return field(page, label).element.dispatchEvent(enter)
  }
  const labels = ['Поисковый запрос', 'Сколько вакансий', 'Своё название', 'Заполнять анкеты', 'От, ₽']
  expect(labels.filter(startsFrom)).toEqual(['Поисковый запрос', 'Сколько вакансий'])
})

it('adds one task for a double press, however quick the answer', async () => {
  const page = await openPage()
  await field(page, 'Поисковый запрос').setValue('аналитик')
  sidecar.on['POST /tasks'] = () => ({ ok: true, task: { task_id: 'new', kind: 'apply', platform: 'hh' } })
  // On the fake clock the presses come at 0, 300 and 1600 ms. The answer to the first is there at
  // once, so the second cannot be held back by an open request alone; the page needs a pause that
  // is over by the third.
  await start(page)
  await start(page)
  expect(startedWith()).toHaveLength(1)
  await settle(1000)
  await start(page)
  expect(startedWith()).toHaveLength(2)
})

it('waits for companies that were excluded on another page, unless the service says nothing', async () => {
  let answer: (reply: object) => void = () => {}
  // `answer` holds the resolve function of the latest request, which lets the test decide when the
  // service replies.
  sidecar.on['POST /api/blacklist'] = () => new Promise((resolve) => (answer = resolve))
  // The composable runs outside a component here, so the scope takes over the ownership of its
  // effects. Registering the stop with the test runner ends them even when an expectation fails.
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const blacklist = scope.run(() => useCompanyBlacklist(() => null))!
  blacklist.typed = 'Вектор; Кедр'
  // Not awaited, because it cannot finish before `answer` is called further down.
  void blacklist.add()
  const page = await openPage()
  await field(page, 'Поисковый запрос').setValue('аналитик')
  await start(page)
  expect(page.text()).toContain('сохраняем чёрный список')
  expect(startedWith()).toEqual([])
  // The second one stays without an answer.
  answer({ ok: true })
  // Counted from the first answer, the start at 14 seconds is still held back and the one at 16.3
  // seconds goes through (14 + 0.3 from the start's own settle + 2). The page text checked after
  // that shows that saving goes on; it has merely stopped blocking the run.
  await settle(14_000)
  await start(page)
  expect(startedWith()).toEqual([])
  await settle(2000)
  await start(page)
  expect(startedWith()).toHaveLength(1)
  expect(page.text()).toContain('сохраняем чёрный список')
  answer({ ok: true })
  await settle()
})

it('starts with the letters of the chosen board, whatever was chosen before', async () => {
  const page = await openPage()
  await field(page, 'Поисковый запрос').setValue('аналитик')
  // The default refusal makes three starts possible. The active HH account has letters off and
  // LinkedIn is set to `ai`, hence false, true, false. The last start follows its switch without a
  // settle, so a flag left over from LinkedIn would show up here.
  await start(page)
  await boards(page)[1]!.setValue(true)
  await settle()
  await start(page)
  await boards(page)[0]!.setValue(true)
  await start(page)
  expect(startedWith()).toMatchObject([
    { platform: 'hh', use_cover_letter: false },
    { platform: 'linkedin', use_cover_letter: true },
    { platform: 'hh', use_cover_letter: false },
  ])
  expect(toasts()[0]).toBe(
    'Другой запуск ещё освобождает ресурсы. Подожди несколько секунд и попробуй снова.',
  )
})

it('sends letters to Avito although the active HH account has them off', async () => {
  // Set before the page opens: with all boards signed in, the page has to keep this choice and not
  // fall back to the first board.
  Object.assign(store.form, { platform: 'avito', query: 'курьер' })
  await start(await openPage())
  expect(startedWith()).toMatchObject([{ platform: 'avito', use_cover_letter: true }])
})

it('stores a letter before its account is left, and stays when there is nothing to store', async () => {
  const page = await openPage()
  const account = field<HTMLSelectElement>(page, 'Аккаунт для откликов')
  const choose = async (select: typeof account, place: number) => {
    await select.setValue(String(place))
    await settle()
  }
  // Both selects use positions as values. In the letter select 1 is the fixed text, as the `fixed`
  // in the request below shows; in the account select 1 is the second account.
  await choose(field<HTMLSelectElement>(page, 'Письмо для аккаунта «Основной'), 1)
  await choose(account, 1)
  // A fixed letter without text cannot be stored, so the switch is refused and the select has to
  // return to 0. Otherwise it would name an account that was not activated.
  expect([toasts(), account.element.value]).toEqual([['Введи текст сопроводительного письма.'], '0'])

  await field<HTMLTextAreaElement>(page, 'Текст письма').setValue(' Моё ')
  await choose(account, 1)
  // The order is part of the expectation: the letter goes to account 1 first, trimmed from " Моё "
  // to "Моё", and only then is account 2 activated.
  expect(
    sidecar.calls.filter(({ method }) => method === 'PUT').map(({ path, body }) => [path, body]),
  ).toEqual([
    ['/hh-accounts/1/cover-letter', { mode: 'fixed', fixed_cover_letter: 'Моё' }],
    ['/hh-accounts/2/activate', undefined],
  ])
  expect(field<HTMLTextAreaElement>(page, 'Текст письма').element.value).toBe('Письмо Анны')
})

it('leads to the empty letter that keeps the run from starting, also when its section is closed', async () => {
  const page = await openPage()
  await field(page, 'Поисковый запрос').setValue('аналитик')
  await field<HTMLSelectElement>(page, 'Письмо для аккаунта «Основной').setValue('1')
  await button(page, 'сначала напиши письмо').trigger('click')
  await settle()
  expect(document.activeElement).toBe(field(page, 'Текст письма').element)
  await field(page, 'Текст письма').setValue('Здравствуйте!')
  expect(button(page, 'сначала напиши письмо')).toBeUndefined()
})

it('keeps a letter that was not saved for its account, and asks before the window closes', async () => {
  // A listener asks for the browser's question by cancelling the event, and `dispatchEvent` then
  // returns false; the negation turns that into true for "asks".
  const hasQuestion = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const page = await openPage()
  await field<HTMLSelectElement>(page, 'Письмо для аккаунта «Основной').setValue('1')
  expect(hasQuestion()).toBe(false)
  await field<HTMLTextAreaElement>(page, 'Текст письма').setValue('Половина')
  // The draft must live outside the page, since the question is still due when no page is mounted.
  page.unmount()
  expect(hasQuestion()).toBe(true)

  // Another account was chosen elsewhere, and the stored letter was changed.
  const [first, second] = ACCOUNTS
  // The arguments are the `is_active` flags of the two accounts. The first account also comes back
  // with another letter mode, so "Половина" can reappear only if the draft takes precedence over
  // what is stored.
  const answer = (one: number, two: number) => () => ({
    accounts: [
      { ...first, is_active: one, cover_letter_mode: 'server' },
      { ...second, is_active: two },
    ],
  })
  const text = (page: VueWrapper) => field<HTMLTextAreaElement>(page, 'Текст письма').element.value
  sidecar.on['GET /hh-accounts'] = answer(0, 1)
  const elsewhere = await openPage()
  expect(text(elsewhere)).toBe('Письмо Анны')
  elsewhere.unmount()
  sidecar.on['GET /hh-accounts'] = answer(1, 0)
  expect(text(await openPage())).toBe('Половина')

  // Resetting the store discards the drafts, and with them the reason to ask.
  resetRunStore()
  expect(hasQuestion()).toBe(false)
})

describe('when another HH account becomes active elsewhere', () => {
  const second = () => ({
    accounts: ACCOUNTS.map((account) => ({ ...account, is_active: Number(account.id === 2) })),
  })

  it('starts nothing before the user has seen it', async () => {
    const page = await openPage()
    await field(page, 'Поисковый запрос').setValue('аналитик')
    // Replaced after the page has loaded, so the page still shows the first account and can learn
    // of the change only by reading the accounts again as part of the start.
    sidecar.on['GET /hh-accounts'] = second
    await start(page)
    expect(startedWith()).toEqual([])
    expect(toasts()).toEqual([
      'Для откликов теперь выбран аккаунт Анна, поэтому ничего не запущено. Если так и нужно, нажми ещё раз.',
    ])
    expect(page.text()).toContain('hh.ru · Анна')
    // The warning is given once; the repeated press counts as consent. `use_cover_letter: true`
    // shows that the second account's settings are in force, as the first has letters off.
    await start(page)
    expect(startedWith()).toMatchObject([{ use_cover_letter: true }])
  })

  it('applies to none of the vacancies that were found for the former one', async () => {
    sidecar.on['POST /review/collect'] = sidecar.on['POST /review/start'] = () => ({ ok: true })
    sidecar.on['GET /review/status'] = () => ({ state: 'ready', items: [{ vid: 'a' }] })
    const page = await openPage()
    await field(page, 'Поисковый запрос').setValue('аналитик')
    await field(page, 'Сначала показать').setValue(true)
    await start(page)
    // The event carries no vacancies. It tells the page that the result can be fetched from `GET
    // /review/status`, which supplies the one item counted in the button below.
    sidecar.emit({ type: 'review_ready' })
    await settle()
    sidecar.on['GET /hh-accounts'] = second
    await store.refreshHhAccounts()
    // Returns the total of review starts so far, not those of this press. The pair [0, 1]
    // therefore means that the first press only warned and the second one sent the request.
    const press = async () => {
      await button(page, 'Откликнуться на выбранные (1)').trigger('click')
      await settle()
      return sidecar.sent('POST /review/start').length
    }
    // A press that fails for another reason has told the user nothing about the account.
    sidecar.on['GET /hh-accounts'] = () => refusal(500)
    expect(await press()).toBe(0)
    sidecar.on['GET /hh-accounts'] = second
    expect([await press(), await press()]).toEqual([0, 1])
  })

  it('shows its settings, and keeps what was typed for the former one', async () => {
    const page = await openPage()
    const label = () => field(page, 'Своё название').element.value
    await field(page, 'Своё название').setValue('Продажи')
    sidecar.on['GET /hh-accounts'] = second
    await store.refreshHhAccounts()
    await settle()
    expect([label(), field<HTMLTextAreaElement>(page, 'Текст письма').element.value]).toEqual([
      '',
      'Письмо Анны',
    ])
    sidecar.on['GET /hh-accounts'] = () => ({ accounts: ACCOUNTS })
    await store.refreshHhAccounts()
    await settle()
    expect(label()).toBe('Продажи')
    // Only a switch made in the page's own select stores what was typed. When the account changes
    // elsewhere, the text is kept locally and nothing is written.
    expect(sidecar.calls.filter(({ method }) => method === 'PUT')).toEqual([])
  })
})

it('knows what was saved although the answer is lost', async () => {
  const page = await openPage()
  // Simulates a change that was stored although its answer got lost: the next read already returns
  // the new fields, while the request rejects the way a browser's `fetch` does on a network
  // failure. The page can tell this from a real failure only by reading the accounts again.
  const lose = (fields: object) => () => {
    sidecar.on['GET /hh-accounts'] = () => ({ accounts: [{ ...ACCOUNTS[0], ...fields }] })
    return Promise.reject(new TypeError('Failed to fetch'))
  }
  sidecar.on['PUT /hh-accounts/1/questionnaire'] = lose({ answer_employer_questions: false })
  await field(page, 'Заполнять анкеты').setValue(false)
  await settle()
  expect(field(page, 'Заполнять анкеты').element.checked).toBe(false)

  sidecar.on['PUT /hh-accounts/1/blacklist'] = lose({ blacklisted_companies: ['Рога и копыта'] })
  const company = page.get('[aria-label="Название компании"]')
  // Typed with two spaces, while the list that is read back has one. The page must still recognise
  // the company as saved, or the check for no toasts would fail.
  await company.setValue('Рога  и копыта')
  await company.trigger('keydown', { key: 'Enter' })
  await settle()
  expect(page.find('[aria-label="Удалить Рога и копыта"]').exists()).toBe(true)
  expect(toasts()).toEqual([])

  store.form.platform = 'linkedin'
  await settle()
  // The next read returns exactly the body that was sent, so comparing the two shows the page that
  // the letter has arrived, and it reports success despite the rejection.
  sidecar.on['PUT /linkedin/cover-letter'] = ({ body }) => {
    sidecar.on['GET /linkedin/cover-letter'] = () => body as object
    return Promise.reject(new TypeError('Failed to fetch'))
  }
  await field<HTMLSelectElement>(page, 'Сопроводительное письмо').setValue('1')
  await field<HTMLTextAreaElement>(page, 'Текст письма').setValue('Моё')
  await button(page, 'Сохранить').trigger('click')
  await settle()
  expect(toasts()).toEqual(['Настройка письма LinkedIn сохранена.'])
})

it('says that the HH accounts could not be read, and starts nothing until they are', async () => {
  sidecar.on['GET /hh-accounts'] = () => refusal(500)
  const page = await openPage()
  await field(page, 'Поисковый запрос').setValue('аналитик')
  await start(page)
  expect(startedWith()).toEqual([])
  expect(page.text()).toContain('Не удалось загрузить HH-аккаунты.')
  sidecar.on['GET /hh-accounts'] = () => ({ accounts: ACCOUNTS })
  await button(page, 'Повторить загрузку').trigger('click')
  await settle()
  expect(page.text()).toContain('hh.ru · Основной')
})

it('keeps what was typed while a letter was being stored', async () => {
  let answer = () => {}
  // The request stays open until `answer` is called, which gives the test time to change the text
  // in between.
  sidecar.on['PUT /linkedin/cover-letter'] = () => new Promise((resolve) => (answer = () => resolve({})))
  const page = await openPage()
  await boards(page)[1]!.setValue(true)
  await settle()
  await field<HTMLSelectElement>(page, 'Сопроводительное письмо').setValue('1')
  const text = field<HTMLTextAreaElement>(page, 'Текст письма')
  await text.setValue('Первое')
  await button(page, 'Сохранить').trigger('click')
  await text.setValue('Первое и второе')
  answer()
  await settle()
  expect(text.element.value).toBe('Первое и второе')
  // "Первое" is stored but the field now holds more, so there is still something to save. Taking
  // the field's current text as stored would wrongly disable the button.
  expect(button(page, 'Сохранить').attributes('disabled')).toBeUndefined()
})

it('reads filters again that a start has missed, before anything replaces them', async () => {
  sidecar.on['GET /filters'] = () => refusal(500)
  const page = await openPage()
  await field(page, 'Поисковый запрос').setValue('аналитик')
  await start(page)
  expect(page.text()).toContain('Не удалось загрузить сохранённые фильтры. Повтори загрузку перед запуском.')
  sidecar.on['GET /filters'] = () => ({ salary_min: 100 })
  await button(page, 'Повторить загрузку').trigger('click')
  await settle()
  await start(page)
  expect(startedWith()).toMatchObject([{ filters: { salary_min: 100 } }])
})

it('collects at the pace that it names, with every vacancy picked at first and no former result; the choice survives another page', async () => {
  // The pace cannot be stored here, yet the vacancies must still be collected.
  sidecar.on['PUT /run/settings'] = () => refusal(500)
  sidecar.on['POST /review/collect'] = () => ({ ok: true })
  sidecar.on['GET /review/status'] = () => ({
    state: 'ready',
    items: [{ vid: 'a' }, { vid: 'b' }, { vid: 'c' }],
  })
  const page = await openPage()
  sidecar.emit({ type: 'run_finished', message: 'Прежний отклик', result: { applied: 3 } })
  await settle()
  expect(page.text()).toMatch(/Прежний отклик.*Запуск завершён/)
  await field(page, 'Поисковый запрос').setValue('аналитик')
  await field(page, 'Быстро').setValue(true)
  await field(page, 'Сначала показать').setValue(true)
  await start(page)
  const sent = sidecar.calls.map(({ method, path }) => `${method} ${path}`)
  expect(sidecar.sent('PUT /run/settings')).toMatchObject([{ speed: 'fast' }])
  // If nothing were collected, the second index would be -1 and the comparison would fail. That
  // the pace was sent at all is settled by the expectation before, as its own -1 would pass here.
  expect(sent.indexOf('PUT /run/settings')).toBeLessThan(sent.indexOf('POST /review/collect'))

  expect(page.text()).not.toMatch(/Прежний отклик|Запуск завершён/)

  sidecar.emit({ type: 'review_ready' })
  await settle()
  // Index 1 is vacancy `b`. All three are picked at first, so clearing it leaves `a` and `c`, the
  // 2 in the button and the two ids in the request.
  await page.findAll('input[type="checkbox"]')[1]!.setValue(false)
  // A refused start must not cost the user the list: it is still shown afterwards, and a newly
  // opened page has the same two picked.
  sidecar.on['POST /review/start'] = () => json({ ok: false, error: 'auth_required' })
  await button(page, 'Откликнуться на выбранные (2)').trigger('click')
  await settle()
  expect(sidecar.sent('POST /review/start')).toEqual([{ selected_ids: ['a', 'c'], use_cover_letter: false }])
  expect(page.text()).toContain('Найдено 3')

  page.unmount()
  const again = await openPage()
  expect(button(again, 'Откликнуться на выбранные (2)')).toBeDefined()
})

it('shows vacancies first until the user decides otherwise, whatever pages and tasks come between', async () => {
  const choice = (page: VueWrapper) => field(page, 'Сначала показать').element
  const taskIn = async (state: string) => {
    sidecar.emit({ type: 'task_update', task: { task_id: 'a', kind: 'apply', platform: 'hh', state } })
    await settle()
  }
  const page = await openPage()
  await field(page, 'Сначала показать').setValue(true)
  await taskIn('running')
  // While a task runs the box is off and locked, but that is only what is displayed. The user's
  // own choice has to be kept apart from it, or it would be lost by the time the task ends.
  expect([choice(page).checked, choice(page).disabled]).toEqual([false, true])
  page.unmount()
  // Arrives while no page is mounted, so the store has to take note of the end itself; otherwise
  // the next page would find the box still locked.
  await taskIn('completed')

  const again = await openPage()
  expect(choice(again).checked).toBe(true)
  await field(again, 'Поисковый запрос').setValue('аналитик')
  await start(again)
  expect([sidecar.sent('POST /review/collect').length, startedWith()]).toEqual([1, []])
  again.unmount()
  resetRunStore()
  expect(choice(await openPage()).checked).toBe(false)
})
