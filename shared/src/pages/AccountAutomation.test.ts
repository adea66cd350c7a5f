/*
 * Tests the automation page, where the resume is moved up by interval or by hours and
 * notifications are switched, against a fake service and a partly frozen clock. Requests are
 * answered from `special` first and then from defaults built on `status`, so a test plays a change
 * on the server by replacing either one. Clicks go through `click`, which moves the clock, and
 * hours are sent after a pause that tests step over by hand. Much of it deals with lost answers:
 * the page then has to read the state again before it tells the user what holds.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter, RouterView } from 'vue-router'
import type { ResumeBoostStatus } from '@shared/api'
import { localToUtcHourRounded } from '@shared/lib/scheduleTime'
import { resetServerQueries } from '@shared/lib/serverQuery'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import AccountAutomation from './AccountAutomation.vue'

const STATUS: ResumeBoostStatus = { enabled: true, has_session: true, boost_hours: null }
/**
 * `fetch` rejects with a TypeError when the connection fails, so the page can't tell whether the
 * server has carried out the request.
 */
const LOST = () => Promise.reject(new TypeError('Failed to fetch'))

/**
 * Read anew at each `GET /resume-boost`, so assigning it changes what the page learns at its next
 * read, not what it already shows.
 */
let status: ResumeBoostStatus
/** Takes the place of an answer. */
let special: Record<string, () => Response | object | Promise<Response | object>>
let calls: RecordedCall[]

beforeEach(() => {
  // Just these three are replaced. Other ways to schedule work stay real, so promises can still be
  // flushed while the clock stands still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  resetServerQueries()
  status = STATUS
  special = {}
  calls = fakeService(({ method, path }) => {
    const name = `${method} ${path.replace('/api', '')}`
    // Checked before the defaults, so a test can override any request, and deleting the entry
    // brings the default back. Settings have no line of their own: the last answer has `filters`
    // for them and `ok` for saves.
    if (special[name]) return special[name]()
    if (name === 'GET /resume-boost') return status
    if (name === 'GET /notifications') return { schedule_complete: true, new_vacancies: true }
    return { ok: true, filters: {} }
  })
})
afterEach(() => {
  vi.useRealTimers()
})

/** Vue ignores clicks from the moment in which it added the listener, and the clock stands still. */
async function click(element: HTMLElement | undefined) {
  vi.advanceTimersByTime(1)
  element?.click()
  await flushPromises()
}

async function openPage() {
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/', component: AccountAutomation },
      { path: '/:page(.*)', component: { render: () => null } },
    ],
  })
  // The address is set before the mount, so the first render already shows the page. Rendering
  // through `RouterView` means that leaving the address really removes the page.
  await router.push('/')
  const page = mount(RouterView, { attachTo: document.body, global: { plugins: [router] } })
  await flushPromises()
  return {
    page,
    router,
    // The buttons are taken by position: the one at index 9 stands for 09:00 local time.
    pressHour: (hour: number) => click(page.findAll<HTMLElement>('.hour')[hour]?.element),
    chosen: () => page.findAll('.hour[aria-pressed=true]').map((each) => each.text()),
    toggle: () => page.get<HTMLInputElement>('[role=switch]').element,
    alerts: () => page.findAll('[role=alert]').map((alert) => alert.text()),
    /** Presses the last button of that name, also in a dialog. */
    async press(name: string) {
      // The whole document is searched because a dialog can be rendered outside the page's own
      // element. Throwing for a missing name makes `press` a check of its own, which some tests
      // use for labels.
      const found = [...document.querySelectorAll('button')].filter(
        (each) => each.textContent.trim() === name,
      )
      if (!found.length) throw new Error(`no button "${name}" in: ${document.body.textContent}`)
      await click(found.at(-1))
    },
  }
}

const sentHours = () => calls.filter(({ path }) => path.endsWith('/hours')).map(({ body }) => body)

it('sends hours that are chosen quickly at once, in UTC, also from a time zone with half an hour', async () => {
  // An offset of -330 minutes is UTC+5:30. Local 01:00 is 19:30 UTC and is sent as 20; local 09:00
  // is 03:30 UTC and is sent as 4.
  vi.spyOn(Date.prototype, 'getTimezoneOffset').mockReturnValue(-330)
  const { press, pressHour, chosen, page } = await openPage()
  await press('По часам')
  await pressHour(1)
  // Chosen hours must lie at least four hours apart, also across midnight. Around 01 this blocks
  // 22, 23, 00, 02, 03 and 04, while 21 and 05 stay free.
  expect(page.findAll('.hour:disabled').map((each) => each.text())).toEqual([
    '00',
    '02',
    '03',
    '04',
    '22',
    '23',
  ])
  await pressHour(9)
  // Hours go out after a pause without clicks, so both choices arrive in one request.
  await vi.advanceTimersByTimeAsync(800)
  expect(sentHours()).toEqual([{ hours: [20, 4] }])
  expect(chosen()).toEqual(['01', '09'])

  // A second press takes an hour back. With none left, null is sent instead of an empty list, yet
  // the 24 hours stay on show for a new choice.
  for (const number of [1, 9]) await pressHour(number)
  await vi.advanceTimersByTimeAsync(800)
  expect(sentHours().at(-1)).toEqual({ hours: null })
  expect(page.findAll('.hour')).toHaveLength(24)
})

it('saves hours before the page is left, and asks only when that fails', async () => {
  const { press, pressHour, router } = await openPage()
  await press('По часам')
  await pressHour(9)
  special['PUT /resume-boost/hours'] = () => json({}, 500)
  // Not awaited, because the navigation stays pending while the dialog asks what to do about the
  // failed save.
  void router.push('/next')
  await flushPromises()
  await press('Остаться')
  expect(router.currentRoute.value.path).toBe('/')

  void router.push('/next')
  await flushPromises()
  delete special['PUT /resume-boost/hours']
  await press('Повторить сохранение')
  expect(router.currentRoute.value.path).toBe('/next')
  // Both attempts to leave tried to save and failed, and the repeat from the dialog was the third
  // request. The clock never reached the pause, so none of them came from the timer.
  expect(sentHours()).toHaveLength(3)
})

it.each([
  ['arrived all the same', { ...STATUS, enabled: false }, false, 0],
  ['did not arrive', STATUS, true, 1],
])(
  'reads the state of the switch when the answer is lost: the request %s',
  async (_name, after, on, alerts) => {
    const page = await openPage()
    special['PUT /resume-boost'] = LOST
    // Set before the click, because the page reads the status again as soon as the answer is lost.
    // A switch found off means success and no alert; one still on means a single alert.
    status = after
    await click(page.toggle())
    await flushPromises()
    expect([page.toggle().checked, page.alerts().length]).toEqual([on, alerts])
  },
)

it.each([
  ['arrived all the same', true, []],
  ['did not arrive', false, ['Нет связи', 'Нет связи']],
])('reads what holds when the answer to a save is lost: it %s', async (_name, arrives, problems) => {
  let notifications: unknown = { schedule_complete: true, new_vacancies: true, id: 1 }
  // Builds an answer that is lost after the server may have acted. `carryOut` gets the body of the
  // latest recorded call, which is the request being answered.
  const lose = (carryOut: (body: unknown) => void) => () => {
    if (arrives) carryOut(calls.at(-1)?.body)
    return LOST()
  }
  special = {
    'GET /notifications': () => notifications as object,
    'PUT /notifications': lose((body) => (notifications = body)),
    'PUT /resume-boost/hours': lose((body) => {
      const { hours } = body as { hours: number[] }
      // The server returns the same hours in another order. The page must compare them as a set,
      // or it would report a failure for hours that were saved.
      status = { ...STATUS, boost_hours: hours.toReversed() }
    }),
  }
  const { page, press, pressHour, alerts } = await openPage()
  await press('По часам')
  for (const hour of [1, 9]) await pressHour(hour)
  await vi.advanceTimersByTimeAsync(800)
  await click(page.findAll<HTMLInputElement>('[role=switch]').at(-1)?.element)
  await press('Сохранить')
  // When neither request arrives there are two alerts, one for the hours and one for the
  // notifications.
  expect(alerts()).toEqual(problems.map((text) => expect.stringContaining(text) as string))
})

it('shows hours that were changed elsewhere when the user comes back to the window', async () => {
  const { chosen } = await openPage()
  // Converted with the page's own helper, so that 09 is expected in whatever time zone the tests
  // run.
  status = { ...STATUS, boost_hours: [localToUtcHourRounded(9)] }
  const visibility = vi.spyOn(document, 'visibilityState', 'get')
  // The window is first hidden and then visible, with a minute passing after each event, so that
  // the return comes after a real absence.
  for (const state of ['hidden', 'visible'] as const) {
    visibility.mockReturnValue(state)
    document.dispatchEvent(new Event('visibilitychange'))
    vi.advanceTimersByTime(60_000)
  }
  await flushPromises()
  expect(chosen()).toEqual(['09'])
})

it('a changed notification switch leaves the other one as it has been set elsewhere', async () => {
  const { page, press } = await openPage()
  // Changed after the page has loaded `schedule_complete` as true. The save must send false, so
  // the page has to take the untouched switch from a fresh read and not from what it loaded.
  special['GET /notifications'] = () => ({ schedule_complete: false, new_vacancies: true })
  await click(page.findAll<HTMLInputElement>('[role=switch]').at(-1)?.element)
  await press('Сохранить')
  expect(calls.find(({ method, path }) => method === 'PUT' && path === '/api/notifications')?.body).toEqual({
    schedule_complete: false,
    new_vacancies: false,
  })
})

it.each([
  ['none is connected', null, 'Сначала подключи свой аккаунт'],
  ['its sign-in has expired', 7, 'Вход на hh.ru истёк'],
])('says why no HH account can be used: %s', async (_name, account, reason) => {
  // `has_session` is false in both cases. The account id tells them apart: null means that none is
  // connected, while 7 is an account whose sign-in no longer works.
  status = { ...STATUS, has_session: false }
  special['GET /settings'] = () => ({ filters: {}, hh_session_id: account })
  const { page } = await openPage()
  expect(page.get('.notice').text()).toContain(reason)
  expect(page.get('.notice a').attributes('href')).toBe('/hh-accounts')
})

it('does not flip the switch again while its state is unknown', async () => {
  const page = await openPage()
  // Neither the change nor the read after it gets an answer, so the switch could be in either
  // state. It stays disabled until a repeated read succeeds.
  special = { 'PUT /resume-boost': LOST, 'GET /resume-boost': LOST }
  await click(page.toggle())
  expect(page.toggle().disabled).toBe(true)
  special = {}
  await page.press('Повторить')
  expect(page.toggle().disabled).toBe(false)
})

it('a status from before a change does not bring the old state back', async () => {
  const page = await openPage()
  let answer!: (status: object) => void
  // Holds back the status that is read after moving the resume up. It says `enabled: true` and is
  // released after the switch has been turned off, so the page must recognise it as outdated.
  special['GET /resume-boost'] = () => new Promise<object>((resolve) => (answer = resolve))
  special['PUT /resume-boost'] = () => ({ enabled: false })
  await page.press('Поднять сейчас')
  await click(page.toggle())
  delete special['GET /resume-boost']
  status = { ...STATUS, enabled: false }
  answer(STATUS)
  await flushPromises()
  expect(page.toggle().checked).toBe(false)
})

/**
 * 65.5 minutes are shown as 1 h 6 min, so the remaining time is rounded up. The half minute leaves
 * room: the label stays the same while up to 30 seconds pass between loading this module and the
 * test.
 */
const LATER = { ...STATUS, next_available: new Date(Date.now() + 65.5 * 60_000).toISOString() }

it.each([
  ['success', () => ({ ok: true }), [], 'Через 1 ч 6 мин'],
  ['lost answer', LOST, [expect.stringContaining('подъём мог пройти')], 'Через 1 ч 6 мин'],
  ['refusal', () => ({ ok: false, message: 'Резюме скрыто' }), ['Резюме скрыто'], 'Через 1 ч 6 мин'],
])('moves the resume up at once, and shows what holds then: %s', async (_name, answer, alerts, label) => {
  const page = await openPage()
  special['POST /resume-boost/now'] = answer
  // Assigned after the page has opened, since the button for moving up is needed first. In all
  // three cases the page reads the status again, even after a refusal.
  status = LATER
  await page.press('Поднять сейчас')
  expect(page.alerts()).toEqual(alerts)
  await page.press(label)
  // The message goes with the user's next change.
  await page.press('По часам')
  await page.pressHour(9)
  expect(page.alerts()).toEqual([])
})

it('a resume that was moved up is not called a failure because its status did not load', async () => {
  const page = await openPage()
  // The move itself gets the default answer and succeeds; only the read after it fails. The text
  // about the status must therefore not appear as an alert.
  special['GET /resume-boost'] = LOST
  await page.press('Поднять сейчас')
  expect(page.alerts()).toEqual([])
  expect(page.page.text()).toContain('Не удалось загрузить статус автоподъёма.')
})
