/*
 * Tests the history of applications: slices pinned in the address, paging, search and filters,
 * steps to be done on HH, and repeating failed applications. `openPage` mounts the page at an
 * address and returns helpers that press buttons and read the recorded requests. The answers are
 * functions looked up by path at each request, so a test can change them between two steps.
 * `activeAccount` is what the settings report, and changing it without an event plays a switch
 * made in another window.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { ApplicationRecord } from '@shared/api'
import { settingsQuery } from '@shared/lib/serverQueries'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, HUNG, json, type RecordedCall } from '../../../test/ui/fakeService'
import Applications from './Applications.vue'

const record = (id: number, values: Partial<ApplicationRecord> = {}): ApplicationRecord => ({
  id,
  vacancy_id: id,
  vacancy_title: `Вакансия ${id}`,
  status: 'applied',
  applied_at: '2026-03-01T10:00:00Z',
  ...values,
})
/**
 * Ids count down from `from`, newest first: `records(53, 3)` gives 53, 52 and 51.
 */
const records = (from: number, count: number) =>
  Array.from({ length: count }, (_, index) => record(from - index))

type Answer = (call: RecordedCall) => Response | object | Promise<Response | object>
/** The service's answers by path, without the query. */
let answers: Record<string, Answer>
let activeAccount: number

/** Reports every element as visible. */
class AllNear implements Pick<IntersectionObserver, 'observe' | 'unobserve'> {
  constructor(private readonly listen: (entries: object[]) => void) {}
  /**
   * Calls the listener at once from within `observe`, so whatever waits to be scrolled into view
   * acts without layout, which a test document doesn't have.
   */
  observe(target: Element) {
    this.listen([{ target, isIntersecting: true, boundingClientRect: {} }])
  }
  unobserve() {}
}

beforeEach(() => {
  vi.stubGlobal('IntersectionObserver', AllNear)
  notifyServerStateEvent('session-reset')
  activeAccount = 3
  answers = {
    '/applications': () => ({ items: records(100, 50) }),
    '/settings': () => ({ filters: {}, hh_session_id: activeAccount }),
  }
})

async function openPage(address = '/applications') {
  // The pattern removes both the prefix and the query: `/api/applications?limit=50` is looked up
  // as `/applications`. Paths without an entry get an empty list.
  const calls = fakeService((call) => answers[call.path.replace(/^\/api|\?.*/g, '')]?.(call) ?? { items: [] })
  const router = createRouter({
    history: createMemoryHistory(),
    routes: ['/applications', '/run', '/radars'].map((path) => ({ path, component: {} })),
  })
  await router.push(address)
  const page = mount(Applications, { attachTo: document.body, global: { plugins: [router] } })
  // One answer can lead to a further request, as when a slice is pinned and then loaded again, so
  // promises are flushed twice.
  const settled = async () => {
    await flushPromises()
    await flushPromises()
  }
  await settled()
  return {
    page,
    router,
    settled,
    // The question mark in the prefix keeps out requests such as
    // `/api/applications/manual-actions`. What remains is the query of each list request, in the
    // order of sending.
    lists: () =>
      calls.filter(({ path }) => path.startsWith('/api/applications?')).map(({ path }) => path.split('?')[1]),
    events: () =>
      calls
        .filter(({ path }) => path === '/api/track/event')
        .map(({ body }) => (body as { event: string }).event),
    async press(name: string) {
      const button = page
        .findAll('button')
        .find((other) => other.text() === name || other.attributes('aria-label') === name)
      // Fails with the page's text, so pressing a button also proves that it is there.
      if (!button) throw new Error(`no button “${name}” in: ${page.text()}`)
      await button.trigger('click')
      await settled()
    },
  }
}

it('pins a slice that names only a period before it shows a record', async () => {
  const history_context = { period: '7d', as_of: '2026-03-02T09:00:00Z', session_id: 3, owner_id: 7 }
  // The first request has no `as_of` and gets record 1 with the moment to pin. The page puts that
  // into the address and asks again, and the record from this second answer is the one shown.
  answers['/applications'] = ({ path }) => ({
    items: [record(path.includes('as_of') ? 2 : 1)],
    history_context,
  })
  const { page, router, lists } = await openPage('/applications?status=applied&period=7d')
  expect(router.currentRoute.value.query).toEqual({
    ...{ status: 'applied', period: '7d', as_of: '2026-03-02T09:00:00Z' },
    ...{ session_id: '3', owner_id: '7' },
  })
  expect(lists()).toHaveLength(2)
  expect(page.text()).toContain('Вакансия 2')
  expect(page.text()).toMatch(/За 7 дней на 2 мар.* · аккаунт из выбранного счётчика/)
})

it.each([
  ['?period=30d', 0, 'Не удалось распознать срез', 'Некорректный срез истории'],
  ['?session_id=4', 1, 'Срез истории изменился', 'За всё время · аккаунт'],
])(
  'shows no history for the slice %s that is invalid or not confirmed',
  async (query, requests, error, banner) => {
    // The server confirms account 3. A slice for account 4 is therefore requested once and then
    // refused, while the unknown period of 30 days is refused before any request is made.
    answers['/applications'] = () => ({ items: [record(1)], history_context: { session_id: 3, owner_id: 7 } })
    const { page, router, lists, press } = await openPage(`/applications${query}`)
    expect(lists()).toHaveLength(requests)
    expect(page.get('[role=alert]').text()).toContain(error)
    expect(page.text()).toContain(banner)
    expect(page.text()).not.toContain('Вакансия 1')
    await press('Сбросить срез')
    expect(router.currentRoute.value.fullPath).toBe('/applications')
    expect(page.text()).toContain('Вакансия 1')
  },
)

it('loads more without repeating records that new ones have pushed down', async () => {
  // While the first page is read, 50 new applications arrive, and later three more.
  const pages: Record<string, ApplicationRecord[]> = {
    0: records(100, 50),
    50: records(100, 50),
    100: [...records(53, 3), ...records(50, 47)],
    150: [],
  }
  answers['/applications'] = ({ path }) => ({ items: pages[/offset=(\d+)/.exec(path)?.[1] ?? ''] })
  const { page, lists, press } = await openPage()
  // One press makes two requests. The first returns just the 50 known records, so the page goes on
  // to offset 100, where 53 to 51 are repeats and 47 are new: 50 and 47 make 97.
  await press('Загрузить ещё')
  expect(lists()).toEqual(['limit=50&offset=0', 'limit=50&offset=50', 'limit=50&offset=100'])
  await vi.waitFor(() => expect(page.findAll('li')).toHaveLength(97), { timeout: 20_000 })
  // The next answer is empty, so the button disappears. A browser moves the focus to the body when
  // the focused element is removed, and the page has to place it elsewhere.
  page.get<HTMLElement>('footer button').element.focus()
  await press('Загрузить ещё')
  expect(page.text()).not.toContain('Загрузить ещё')
  expect(page.findAll('li')).toHaveLength(97)
  expect(document.activeElement).not.toBe(document.body)
})

it('keeps the records when more of them fail to load', async () => {
  const { page, press } = await openPage()
  // Replaced after the first page has loaded, so just the further records fail. The button stays,
  // which lets the user try again.
  answers['/applications'] = () => json({ detail: 'Сервис на обслуживании.' }, 503)
  await press('Загрузить ещё')
  expect(page.get('[role=alert]').text()).toContain('Сервис на обслуживании.')
  expect(page.text()).toContain('Вакансия 100')
  expect(page.text()).toContain('Загрузить ещё')
})

it('takes an answer without records for a failure, not for an empty history', async () => {
  // An answer without `items` doesn't prove that there are no applications, so the text for an
  // empty history would mislead.
  answers['/applications'] = () => ({})
  const { page } = await openPage()
  expect(page.text()).toContain('Не удалось загрузить историю')
  expect(page.text()).not.toContain('Здесь будет история откликов')
})

it('shows the steps on HH once the server has listed them, and reports each once', async () => {
  const step = record(5, { status: 'skipped', cover_letter: 'Skipped: required questions' })
  answers['/applications'] = () => ({ items: [step, record(4)] })
  let list: (answer: object) => void = () => {}
  // Each request gets a new promise, and `list` resolves the latest. This lets the test look at
  // the page while the record is loaded but its step is not yet confirmed.
  answers['/applications/manual-actions'] = () => new Promise<object>((resolve) => (list = resolve))
  const { page, settled, events, press } = await openPage()
  await expect.poll(() => page.text()).toContain('Вакансия 5')
  expect(page.text()).not.toContain('Нужно пройти тест работодателя')
  expect(events()).toEqual([])

  list({ items: [step] })
  await settled()
  expect(page.text()).toContain('Нужно пройти тест работодателя')
  // The filter shows the same step a second time. The event must still have been sent just once.
  await press('Пропущено')
  list({ items: [step] })
  await settled()
  expect(page.text()).toContain('Нужно пройти тест работодателя')
  expect(events()).toEqual(['manual_hh_action_shown'])
})

it('keeps a half-typed search while a filter changes, and drops late answers', async () => {
  // The search in the address has a space on each side, and the field shows it trimmed.
  const { page, router, lists, press } = await openPage('/applications?q=%20кит%20')
  const field = page.get<HTMLInputElement>('input')
  expect(field.element.value).toBe('кит')
  await field.setValue('маяк')
  // The request for errors is left hanging, and the next filter is chosen before it is done. Both
  // filters must end up in the address, while the typed text stays out of it until the form is
  // submitted.
  answers['/applications'] = () => HUNG
  await press('Ошибки')
  answers['/applications'] = () => ({ items: [] })
  await press('hh.ru')
  expect(field.element.value).toBe('маяк')
  await page.get('form').trigger('submit')
  await flushPromises()
  expect(router.currentRoute.value.query).toEqual({ q: 'маяк', status: 'error', platform: 'hh' })
  expect(lists().at(-1)).toContain('status=error&platform=hh&query=%D0%BC%D0%B0%D1%8F%D0%BA')
  // Submitting the same search again doesn't change the address, so a page that loads on address
  // changes alone would do nothing. One more request is expected.
  const before = lists().length
  await page.get('form').trigger('submit')
  await flushPromises()
  expect(lists()).toHaveLength(before + 1)
  await press('Сбросить поиск')
  expect(field.element.value).toBe('')
  // The filter for errors is still on after the search is cleared, so an empty list is good news
  // and is worded that way.
  expect(page.text()).toContain('Все отклики прошли успешно.')
})

it.each([
  [{ ok: true, count: 3 }, 'Повтор запущен: 3 вакансии'],
  [{ ok: false, error: 'no_errors' }, 'Нет ошибок для повтора'],
  [{ ok: false, error: 'already_active', message: 'Автоотклик уже идёт.' }, 'Автоотклик уже идёт.'],
  [json({ detail: 'Слишком часто.' }, 429), 'Слишком часто.'],
])('repeats failed applications: %o is told as “%s”', async (answer, text) => {
  answers['/applications/retry-errors'] = () => answer
  const { page, press } = await openPage('/applications?status=error')
  await press('Повторить все ошибки hh.ru')
  expect(page.text()).toContain(text)
  // The button goes away once a retry has started, which is the one text here that begins with
  // `Повтор`. After a refusal it stays for another try.
  expect(page.text().includes('Повторить все ошибки hh.ru')).toBe(!text.startsWith('Повтор'))
})

it.each(['Загрузить ещё', 'Повторить все ошибки hh.ru'])(
  '“%s” does nothing for an account that has become active elsewhere, but shows its history',
  async (button) => {
    // The ids tell the accounts apart: account 3 begins at 3500 and account 4 at 4500. At offset
    // 50 account 4 would begin at 4450, so seeing 4500 proves that the list was read from the
    // start.
    answers['/applications'] = ({ path }) => ({
      items: records(activeAccount * 1000 + 500 - Number(/offset=(\d+)/.exec(path)?.[1]), 50),
    })
    let retries = 0
    answers['/applications/retry-errors'] = () => ({ ok: true, count: ++retries })
    // The account has to be known as 3 before the page opens, so that there is something to
    // compare with when the settings report 4.
    await settingsQuery.refresh()
    const { page, press, settled } = await openPage('/applications?status=error')
    expect(page.text()).toContain('Вакансия 3500')
    activeAccount = 4
    await press(button)
    await settled()
    expect(page.text()).toContain('Вакансия 4500')
    expect(page.text()).not.toMatch(/Вакансия 3\d{3}/)
    // A message appears for the retry alone, as it was an action that the user must decide on
    // again. Loading more simply ends in the other account's history.
    expect(page.text().includes('Аккаунт HH сменился')).toBe(button === 'Повторить все ошибки hh.ru')
    expect(retries).toBe(0)
  },
)

it('repeats no errors while the account can’t be read, even if another run is going', async () => {
  // Without the settings the page can't check whose errors it would repeat. The run reported below
  // is not the retry's, so it must not be taken as a sign that one has started.
  answers['/settings'] = () => json({}, 500)
  answers['/apply/status'] = () => ({ state: 'running' })
  const { page, press, settled } = await openPage('/applications?status=error')
  await press('Повторить все ошибки hh.ru')
  await settled()
  expect(page.text()).toContain('Ошибка сервера')
  expect(page.text()).not.toContain('Запуск принят')
})

// Filtered by another job board, the list still has records but no button, since the retry is for
// errors on hh.ru.
it.each([
  ['hh', true],
  ['linkedin', false],
  ['avito', false],
])('offers to repeat the errors among those of %s: %s', async (platform, isOffered) => {
  const { page } = await openPage(`/applications?status=error&platform=${platform}`)
  expect(page.text()).toContain('Вакансия 100')
  expect(page.text().includes('Повторить все ошибки hh.ru')).toBe(isOffered)
})

it('an explanation that names the button for retries leads to it', async () => {
  answers['/applications'] = () => ({
    items: [record(1, { status: 'error', cover_letter: 'Apply timed out after 30000 ms' })],
  })
  // Opened without a filter, the page has no retry button, so the explanation links to the list of
  // errors. There the button is on the page and the link is gone; the last `press` would throw if
  // the button were missing.
  const { page, router, press, settled } = await openPage()
  await press('Причина ошибки')
  await page.get('.details a').trigger('click')
  await settled()
  expect(router.currentRoute.value.query).toEqual({ status: 'error' })
  await press('Причина ошибки')
  expect(page.find('.details a').exists()).toBe(false)
  await press('Повторить все ошибки hh.ru')
})

it('an explanation that names a setting leads to it', async () => {
  // The reason is stored in the field for the letter. This one is about the questionnaire, so the
  // link opens the platform settings at `questionnaires`.
  const reason = 'Skipped: unfilled required questions'
  answers['/applications'] = () => ({ items: [record(1, { status: 'skipped', cover_letter: reason })] })
  const { page, press } = await openPage()
  await press('Почему пропущено')
  expect(page.get('.details a').attributes('href')).toBe('/platform?setting=questionnaires')
})

it('finds out whether a retry has started when its answer is lost', async () => {
  // The connection fails after the request was made, so the outcome is unknown. The page asks for
  // the state of the run, and `running` lets it say that the retry was accepted.
  answers['/applications/retry-errors'] = () => Promise.reject(new TypeError('Failed to fetch'))
  answers['/apply/status'] = () => ({ state: 'running' })
  const { page, press, settled } = await openPage('/applications?status=error')
  await press('Повторить все ошибки hh.ru')
  await settled()
  expect(page.text()).toContain('Запуск принят в очередь')
})
