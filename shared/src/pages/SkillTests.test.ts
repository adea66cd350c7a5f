/*
 * Mounts the skill test page against a faked service and checks what the user sees and which
 * requests go out. `status`, `list` and `start` hold the service's answers: `beforeEach` resets
 * them, a test swaps them as it goes on, and `answer` reads them at the moment of each request.
 * `openPage` mounts the page, waits for its first requests and returns helpers to press buttons,
 * move the clock and count requests. Timers are fake, so an answer has to be swapped before the
 * press or the wait that makes the page ask for it.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { SkillTestStatus } from '@shared/api'
import { variantsLabel } from '@shared/components/skillTests/testTexts'
import { requireHhAccount } from '@shared/lib/requireHhAccount'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import { reconnect } from '../../../test/ui/reconnect'
import SkillTests from './SkillTests.vue'

const variant = (level: string, more = {}) => ({
  level,
  kind: 'theory',
  level_label: level,
  kind_label: 'Теория',
  ...more,
})
/**
 * One variant is passed and one is not, so one of two is left. The tests start “Средний”, the one
 * that is still open.
 */
const SQL = { index: 4, name: 'SQL', variants: [variant('Базовый', { passed: true }), variant('Средний')] }
/**
 * The name is that of a test which isn't in the list, so “Python” on the page can only come from
 * the status.
 */
const RUNNING: SkillTestStatus = { state: 'running', progress: 40, stats: { test_name: 'Python' } }
const PASSED: SkillTestStatus = {
  state: 'done',
  screenshot: 'QUJD',
  stats: { test_name: 'SQL', passed_status: 'passed', questions_answered: 20 },
}

/** What the service answers; a test changes it as it goes on. */
let status: () => SkillTestStatus | Response | Promise<SkillTestStatus>
let list: () => object
let start: () => object
/** The HH account that is active on the server. */
let account = 7

beforeEach(() => {
  // Waits of up to fifteen minutes pass at once this way. `afterEach` has to bring the real clock
  // back.
  vi.useFakeTimers()
  status = () => ({ state: 'unknown' })
  list = () => ({ items: [SQL] })
  start = () => ({})
})
afterEach(() => vi.useRealTimers())

/**
 * The order matters: a POST is taken for a start whatever its path, and any GET that isn't named
 * here is answered as a question for the status.
 */
function answer({ method, path }: RecordedCall) {
  if (method === 'POST') return start()
  if (path === '/api/settings') return { hh_session_id: account, filters: {} }
  if (path === '/api/health') return { status: 'ok' }
  return path === '/api/skill-tests' ? list() : status()
}

async function openPage() {
  const calls = fakeService(answer)
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:page(.*)', component: { render: () => null } }],
  })
  const page = mount(SkillTests, { global: { plugins: [router] } })
  await flushPromises()
  return {
    page,
    // Puts the common prefix in place of the space: 'GET /status' becomes 'GET
    // /api/skill-tests/status', and 'GET ' with its trailing space becomes the list itself. Paths
    // are compared whole, so requests for the status don't count as requests for the list.
    count: (address: string) =>
      calls.filter(
        ({ method, path }) => `${method} ${path}` === `${address.replace(' ', ' /api/skill-tests')}`,
      ).length,
    // Takes the first button whose text contains the name. If there is none, nothing is clicked
    // and nothing is thrown, so a test has to check the outcome itself.
    async press(name: string) {
      await page
        .findAll('button')
        .find((button) => button.text().includes(name))
        ?.trigger('click')
      await flushPromises()
    },
    // The async variant lets promises settle between timers, so that a timer set only after an
    // answer has arrived still fires within the same wait.
    async pass(ms: number) {
      await vi.advanceTimersByTimeAsync(ms)
      await flushPromises()
    },
  }
}

it('follows a test from its start to the result, which is there again later', async () => {
  const { page, press, pass, count } = await openPage()
  await press('SQL')
  await press('Базовый')
  // The one request is from the opening of the page. Pressing the level that is already passed has
  // asked for nothing.
  expect(count('GET /status')).toBe(1)
  await press('Средний')
  expect(page.text()).toContain('SQL · Средний · Теория')
  // A running test may come without `stats`; the progress must show all the same.
  status = () => ({ ...RUNNING, stats: null })
  await pass(2000)
  expect(page.get('[role=progressbar]').attributes('aria-valuenow')).toBe('40')
  status = () => PASSED
  await pass(2000)
  expect(page.text()).toContain('Тест пройден')
  const asked = count('GET /status')
  // Once the result is there, the count has to stand still: a finished test isn't polled any more.
  await pass(10_000)
  expect(count('GET /status')).toBe(asked)

  // A second page with a call record of its own. It knows the result only from the service's
  // answer to its first request for the status.
  const later = await openPage()
  expect(later.page.text()).toContain('Вопросов: 20')
  await later.press('Назад к списку')
  expect(later.page.text()).toContain('1 из 2 вариантов')
})

it('starts no test when the user goes back before the status has come', async () => {
  const { page, press, pass, count } = await openPage()
  await press('SQL')
  // The promise's executor assigns `finish` when the page asks, which TypeScript can't see; hence
  // the `!`. The answer stays open until the user has gone back.
  let finish!: (late: SkillTestStatus) => void
  status = () => new Promise<SkillTestStatus>((resolve) => (finish = resolve))
  await press('Средний')
  await page.get('[aria-label="Назад"]').trigger('click')
  finish({ state: 'unknown' })
  await pass(5000)
  expect(page.text()).toContain('Выбери тест')
  expect(count('POST /start')).toBe(0)
})

it.each([
  ['another test is under way', () => RUNNING, 'Python'],
  ['the status is not known', () => json({}, 500), 'Не удалось проверить статус'],
])('starts no test when %s', async (_, now, shown) => {
  const { page, press, count } = await openPage()
  await press('SQL')
  // Swapped only after the page has opened. Otherwise the first request would already show this
  // state, and there would be no level to press.
  status = now
  await press('Средний')
  expect(page.text()).toContain(shown)
  expect(count('POST /start')).toBe(0)
})

it('starts no test for an HH account that became active elsewhere', async () => {
  const { page, press, count } = await openPage()
  // Asks for the active account while it is still 7, so that the press further down meets a
  // different one.
  await requireHhAccount()
  await press('SQL')
  // Only the service's answer changes; no event tells the page of it. `beforeEach` doesn't set the
  // number back, so later tests run with the raised one.
  account++
  await press('Средний')
  expect(count('POST /start')).toBe(0)
  expect(page.text()).toContain('Выбери тест')
  expect(page.text()).toContain('Аккаунт HH сменился, поэтому ничего не сделано.')
})

it.each([
  [
    'refused with a reason',
    () => ({ ok: false, error: 'later', message: 'Через месяц.' }),
    null,
    'Выбери уровень',
    'Через месяц.',
  ],
  ['refused without one', () => ({ ok: false }), null, 'Попробовать ещё раз', 'Не удалось запустить тест'],
  ['refused for another test', () => ({ error: 'already_active' }), RUNNING, '40%', 'Тест уже выполняется'],
  [
    'lost',
    () => json({ detail: 'Сервис недоступен.' }, 502),
    null,
    'Попробовать ещё раз',
    'Сервис недоступен.',
  ],
  ['carried out, and only its answer lost', () => json({}, 502), RUNNING, '40%', 'Python'],
])('a start that is %s', async (_, result, then, view, text) => {
  const { page, press } = await openPage()
  await press('SQL')
  start = () => {
    // The status changes before the start is answered, so a check that follows a failed start
    // already finds the running test. With null it stays “unknown”, and the page has to show the
    // failure.
    if (then) status = () => then
    return result()
  }
  await press('Средний')
  expect(page.text()).toContain(view)
  expect(page.text()).toContain(text)
})

it.each([
  ['the server can’t be reached', () => json({}, 500), 'Связь с сервером потеряна'],
  ['the test takes too long', () => RUNNING, 'Тест не ответил за 15 минут'],
])('stops asking when %s, until the user checks the status', async (_, then, shown) => {
  status = () => RUNNING
  const { page, press, pass, count } = await openPage()
  status = then
  // Fifteen minutes are 900 000 ms; the five seconds on top carry the page past its limit.
  await pass(905_000)
  expect(page.text()).toContain(shown)
  expect(page.text()).toContain('К списку тестов')
  const asked = count('GET /status')
  // Another minute without a request shows that the page has really given up, and isn't just
  // between two requests.
  await pass(60_000)
  expect(count('GET /status')).toBe(asked)
  status = () => PASSED
  await press('Проверить статус')
  expect(page.text()).not.toContain(shown)
  expect(page.text()).toContain('Тест пройден')
})

it.each([
  ['no_resume', '/account/ai'],
  ['session_expired', '/hh-accounts'],
])('leads from %s to where that is mended', async (state, address) => {
  status = () => ({ state })
  const { page } = await openPage()
  expect(page.get('a').attributes('href')).toBe(address)
})

it('forgets the test of the former user, and whatever arrives late', async () => {
  status = () => RUNNING
  const { page, press, pass, count } = await openPage()
  await pass(1000)
  // Comes while the test is being followed. From here on neither a request nor the name of the
  // running test may appear, although the service would still answer with it.
  notifyServerStateEvent('session-reset')
  const asked = count('GET /status')
  await pass(10_000)
  expect(count('GET /status')).toBe(asked)
  expect(page.text()).toContain('Аккаунт изменился. Открой тесты заново.')
  expect(page.text()).not.toContain('Python')
  await press('Попробовать ещё раз')
  expect(page.text()).toContain('SQL')
})

it('loads what had failed when the connection is back, and leaves a test alone that is open or running', async () => {
  const broken = () => Promise.reject(new TypeError('Failed to fetch'))
  // Both requests fail as `fetch` does without a network: with a rejected promise, not with an
  // error status.
  status = list = broken
  const { page, press, count } = await openPage()
  expect(page.text()).toContain('Нет связи с сервером')
  status = () => ({ state: 'unknown' })
  list = () => ({ items: [SQL] })
  const comeBack = () => reconnect().then(flushPromises)
  await comeBack()
  await press('SQL')
  expect(page.text()).toContain('Выбери уровень')
  await comeBack()
  expect(page.text()).toContain('Выбери уровень')
  await press('Средний')
  await comeBack()
  expect(page.text()).toContain('SQL · Средний')
  // One request that failed and one after the first reconnection. The two later reconnections,
  // with a level choice and then a test on the screen, must not load the list again.
  expect(count('GET ')).toBe(2)
})

it('an answer without a list is a failure: the tests may not all be passed', async () => {
  list = () => ({})
  const { page } = await openPage()
  expect(page.text()).toContain('Не удалось загрузить тесты')
})

it.each([
  [{ error: 'no_session' }, 'сначала войди на hh.ru'],
  [{ ok: false, error: 'no_session' }, 'сначала войди на hh.ru'],
  [{ ok: false, error: 'session_expired' }, 'Сессия HH истекла'],
])('asks for a sign-in on the job board until another account has one: %j', async (refusal, text) => {
  list = () => refusal
  const { page } = await openPage()
  expect(page.text()).toContain(text)
  expect(page.get('a').attributes('href')).toBe('/hh-accounts')
  list = () => ({ items: [SQL] })
  notifyServerStateEvent('hh-session-switched')
  await flushPromises()
  expect(page.text()).toContain('SQL')
})

it.each([
  ['SQL', true],
  ['Python', false],
])('keeps the picture of a result only for the same test: %s', async (name, kept) => {
  // Brings a picture together with a state that the page doesn't know, and leaves the user a
  // button to check again.
  status = () => ({ ...PASSED, state: 'unheard_of' })
  const { page, press } = await openPage()
  // This answer has no picture, so an image on the page can only be the one from the answer
  // before. It may stay for “SQL”, but not under the name of another test.
  status = () => ({ state: 'done', stats: { test_name: name } })
  await press('Проверить статус')
  expect(page.find('img').exists()).toBe(kept)
})

it.each([
  [1, 0, '1 из 1 варианта'],
  [3, 1, '2 из 3 вариантов'],
  [21, 21, '0 из 21 варианта'],
])('counts the variants that are left: of %i without %i', (all, passed, label) => {
  // The first `passed` variants count as done, so 3 with 1 passed leaves “2 из 3”. The noun
  // follows the total and not the rest: 21 takes “варианта” even with 0 left.
  const variants = Array.from({ length: all }, (_, index) => variant('', { passed: index < passed }))
  expect(variantsLabel({ ...SQL, variants })).toBe(label)
})
