/*
 * Tests the reply report page from its user's side: the component is mounted with a memory router,
 * and its requests meet a fake service. The clock stands at 01:30 on 1 January 2027 in Moscow
 * while UTC still has 31 December, so a mix-up of the two days shows. A test sets `answer` to
 * decide what the service says next, acts through the helpers from `openPage`, then compares the
 * query strings from `asked` and the visible text. `answer` is shared by the tests and returns to
 * the plain report before each one.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { DailyReplyReport, ReplyEvent } from '@shared/api'
import { shiftDay } from '@shared/components/replies/moscowDay'
import { fakeService, HUNG, json, type RecordedCall } from '../../../test/ui/fakeService'
import ReplyReport from './ReplyReport.vue'

const event = (id: number, values: Partial<ReplyEvent> = {}): ReplyEvent => ({
  id,
  kind: 'invited',
  happened_at: '2026-12-31T21:30:00Z',
  vacancy_title: `Вакансия ${id}`,
  ...values,
})
/**
 * Leaves out the total, so a test that spreads these counts has to state a total that suits its
 * own items.
 */
const summary = {
  replies: 0,
  conversations: 0,
  invited: 1,
  interview: 0,
  offer: 0,
  declined: 0,
  historical: 0,
}
/**
 * `values` replaces whole properties: a test that passes `accounts` or `summary` keeps nothing of
 * the defaults for them.
 */
const report = (values: DailyReplyReport = {}): DailyReplyReport => ({
  items: [event(1)],
  as_of: '2026-12-31T22:30:00Z',
  accounts: [
    { id: 5, label: 'Основной' },
    { id: null, label: 'Другие' },
  ],
  summary: { ...summary, total: 1 },
  ...values,
})

/**
 * Looked up again at each request, so reassigning it in the middle of a test changes what a page
 * that is already mounted gets next.
 */
let answer: (call: RecordedCall) => Response | object | Promise<object>

beforeEach(() => {
  // Date alone is faked, so timers keep running for code that waits on them.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-31T22:30:00Z') })
  answer = () => report()
})
afterEach(() => vi.useRealTimers())

async function openPage() {
  const calls = fakeService((call) => answer(call))
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/:any*', component: {} }] })
  const page = mount(ReplyReport, { global: { plugins: [router] } })
  await flushPromises()
  const button = (name: string) =>
    page.findAll('button').find((other) => other.text() === name || other.attributes('aria-label') === name)
  return {
    page,
    button,
    // A name that matches no button does nothing here and throws nothing; a misspelt one shows up
    // in a later expectation.
    press: async (name: string) => {
      await button(name)?.trigger('click')
      await flushPromises()
    },
    setDay: async (day: string) => {
      await page.get('input[type=date]').setValue(day)
      await flushPromises()
    },
    // What an earlier test has left behind may still ask for other things.
    asked: () =>
      calls
        .filter(({ path }) => path.startsWith('/api/robot-reply/report'))
        .map(({ path }) => path.split('?')[1]),
  }
}

// Covers the ends of months and years: 2026 has no 29 February, 2024 has one, and the day after 31
// December changes all three parts of the date.
it.each([
  ['2026-03-01', -1, '2026-02-28'],
  ['2024-02-28', 1, '2024-02-29'],
  ['2026-12-31', 1, '2027-01-01'],
])('%s and %i days are %s', (day, days, result) => {
  expect(shiftDay(day, days)).toBe(result)
})

it('opens with the day in Moscow, where the next year has begun', async () => {
  const { page, button, press, asked } = await openPage()
  expect(asked()).toEqual(['day=2027-01-01&offset=0&limit=50'])
  expect(page.get('input[type=date]').attributes('max')).toBe('2027-01-01')
  expect(button('День отчёта: 1 января 2027')).toBeDefined()
  // The event happened at 21:30 UTC, which is 00:30 of the next day in Moscow (UTC+3).
  expect(page.get('li').text()).toContain('00:30')
  expect(button('Следующий день')?.attributes('disabled')).toBeDefined()

  // This is midnight in Moscow, the first moment of 2 January. The report on screen is still that
  // of 1 January, so a next day now exists.
  vi.setSystemTime(new Date('2027-01-01T21:00:00Z'))
  await press('Обновить')
  expect(button('Следующий день')?.attributes('disabled')).toBeUndefined()
  await press('Сегодня')
  expect(asked().at(-1)).toContain('day=2027-01-02')
})

// A cleared field and tomorrow are both refused on the page itself: the one request counted is
// that of the opening.
it.each(['', '2027-01-02'])('asks for no report of the day “%s”', async (day) => {
  const { page, setDay, asked } = await openPage()
  await setDay(day)
  expect(page.get('[role=alert]').text()).toContain('Выберите дату не позднее сегодняшней')
  expect(asked()).toHaveLength(1)
})

it('offers an account without a name by its number', async () => {
  answer = () => report({ accounts: [{ id: 7, label: '' }] })
  const { page } = await openPage()
  expect(page.findAll('option').map((option) => option.text())).toEqual(['Все аккаунты', 'Аккаунт #7'])
})

it('loads more of the same report, also after a failure', async () => {
  answer = () => report({ has_more: true })
  const { page, press, asked } = await openPage()
  answer = () => json({ detail: 'Сервис на обслуживании.' }, 503)
  await press('Показать ещё')
  expect(page.get('[role=alert]').text()).toBe('Сервис на обслуживании.')
  answer = () => report({ items: [event(2)] })
  await press('Повторить загрузку')
  // The offset is 1 because one event is loaded, and the failed attempt must not move it. `as_of`
  // repeats the time of the first report, which keeps both parts on the same state of the data.
  expect(asked().at(-1)).toBe('day=2027-01-01&offset=1&limit=50&as_of=2026-12-31T22%3A30%3A00Z')
  expect(page.findAll('h3').map((title) => title.text())).toEqual(['Вакансия 1', 'Вакансия 2'])
})

it('shows only what the latest filters have found', async () => {
  const { page, press, asked } = await openPage()
  // This request stays open while the next filter is chosen, so the page must go on without its
  // answer.
  answer = () => HUNG
  await press('Отказы')
  answer = () => report({ items: [], accounts: [], summary: { ...summary, total: 0 } })
  // Option values are positions, not ids: 1 is the first account, whose id is 5, and the query
  // below carries that id.
  await page.get('select').setValue('1')
  await flushPromises()
  expect(asked().at(-1)).toContain('&kind=declined&session_id=5')
  // The account has gone from the list meanwhile.
  expect(page.text()).toContain('Сводка и события: Отказы · Аккаунт из истории')
  expect(page.text()).toContain('В выбранном срезе нет событий')
  await press('Сбросить фильтры')
  // The opening, the kind, the account and the reset make four requests.
  expect(asked()).toHaveLength(4)
  expect(page.text()).toContain('Посмотреть предыдущий день')
})

it('asks for events without an account in their own way', async () => {
  const { page, asked } = await openPage()
  // Position 2 is the account whose id is null. It has no id to send, so the query says
  // `unassigned=true` in place of `session_id`.
  await page.get('select').setValue('2')
  expect(asked().at(-1)).toBe('day=2027-01-01&offset=0&limit=50&unassigned=true')
})

it('tells what is known of each event', async () => {
  const saved = event(1, { is_snapshot: true, account_label: 'Основной', employer: 'Кит', source: 'manual' })
  // An event with gaps: no title, so a general heading stands in; no message text, which the page
  // must admit next to the answer; and a script address, which must not become a link.
  const reply = event(2, { kind: 'reply', vacancy_title: '', answer_text: 'Да.', url: 'javascript:alert(1)' })
  answer = () => report({ items: [saved, reply], history_started_at: '2027-01-01T10:00:00Z' })
  const { page, press } = await openPage()
  await press('Вопрос и ответ AI')
  const [first, second] = page.findAll('li').map((row) => row.text())
  expect(first).toContain('Кит · Основной · Отмечено вами · Последний сохранённый статус')
  expect(first).toContain('Сохранённый статус: Приглашение')
  expect(second).toContain('Диалог с работодателем')
  expect(second).toMatch(/Текст сообщения не сохранился.*Да\./)
  expect(page.find('li a').exists()).toBe(false)
  expect(page.text()).toContain('История изменений статусов ведётся с 1 января 2027')
})
