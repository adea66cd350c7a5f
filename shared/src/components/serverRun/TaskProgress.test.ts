/*
 * Checks what the progress card shows and emits while it follows a run on the server. `follow`
 * mounts the card with a first status; after that a test sets the next answer, lets fake time pass
 * and reads the card's text. The fake service reads `status` and `cancelAnswer` at each request,
 * so both can change between polls. `sent` counts the requests to one apply path, which shows
 * whether polling or cancelling has stopped.
 */
import { flushPromises, mount, RouterLinkStub } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApplyStatus } from '@shared/api'
import { confettiBurst } from '@shared/lib/confettiBurst'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, json, type RecordedCall } from '../../../../test/ui/fakeService'
import TaskProgress from './TaskProgress.vue'

vi.mock('@shared/lib/confettiBurst')
// The rest of vue-router stays real. The fixed route and the link stub let the card render without
// a router installed.
vi.mock('vue-router', async (original) => ({
  ...(await original<object>()),
  useRoute: () => ({ path: '/platform' }),
  RouterLink: RouterLinkStub,
}))

let status: ApplyStatus | 'lost'
let cancelAnswer: () => Response | object | Promise<object>
let calls: RecordedCall[]
/**
 * The number of confetti bursts at the moment when `done` is emitted. A count taken after the
 * test's steps could not show that the burst came before the event.
 */
let burstsAtDone: number
beforeEach(() => {
  vi.useFakeTimers()
  cancelAnswer = () => ({ ok: true })
  calls = fakeService(({ path }) => {
    if (path === '/api/apply/cancel') return cancelAnswer()
    if (path === '/api/captcha') return { has_captcha: false }
    // `lost` stands for a failed poll: the server answers 503 instead of giving a status.
    return status === 'lost' ? json({}, 503) : status
  })
})
afterEach(() => {
  vi.useRealTimers()
})

const sent = (path: string) => calls.filter((call) => call.path === `/api/apply/${path}`).length
const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000).then(flushPromises)
/**
 * Reads the live regions that are direct children of the body, outside the card, so `card.text()`
 * doesn't cover them.
 */
const region = (role: string) =>
  [...document.querySelectorAll(`body > [role="${role}"]`)].map((node) => node.textContent).join('')

async function follow(first: ApplyStatus | 'lost') {
  status = first
  const onDone = () => (burstsAtDone = vi.mocked(confettiBurst).mock.calls.length)
  const card = mount(TaskProgress, { props: { autoStart: true, onDone }, attachTo: document.body })
  await wait(0.1)
  // Clicks the first button whose text contains the words. If there is none, this throws and the
  // test fails.
  const press = async (words: string) => {
    await card
      .findAll('button')
      .find((button) => button.text().includes(words))!
      .trigger('click')
    await flushPromises()
  }
  /** What the card says after the next poll. */
  const next = async (answer: ApplyStatus | 'lost', seconds = 2) => {
    status = answer
    await wait(seconds)
    return card.text()
  }
  return { card, press, next }
}

const running = { state: 'running', progress: 40, stats: { applied: 3, error: 1, processed_vacancies: 4 } }

it('follows a run from the queue to its result, which stays until it is closed', async () => {
  // The wait is shown in whole minutes, rounded down: 119 seconds give 1 minute, not 2.
  const { card, press, next } = await follow({ state: 'queued', queue_position: 3, queue_wait_seconds: 119 })
  expect(card.text()).toMatch(/Место в очереди: 3.*В очереди уже 1 мин/s)
  await next({ ...running, message: 'Первый' })
  await next({ ...running, message: 'Второй' })
  // Differs from the last message just by spaces, so it must not add a line. The list has the
  // newest message first.
  await next({ ...running, message: ' Второй ' })
  expect(card.findAll('.events > li').map((line) => line.text())).toEqual(['Второй', 'Первый'])
  expect(region('status')).toBe('Автоотклик запущен')

  await next({ state: 'captcha' })
  expect(region('alert')).toMatch('Проверка «я не робот». hh.ru просит')
  const stats = { applied: 5, error: 2 }
  expect(await next({ state: 'done', stats, message: 'Автоотклик завершен' })).toMatch('Разобрать ошибки (2)')
  // The launch page removes the card at this event.
  expect(burstsAtDone).toBe(1)
  expect(card.emitted('done')).toEqual([[stats, 'done']])

  // After the result, 30 seconds must pass without another status request.
  const asked = sent('status')
  await wait(30)
  expect(sent('status')).toBe(asked)
  await press('Закрыть')
  expect([card.text(), card.emitted('dismissed')?.length, region('status')]).toEqual(['', 1, ''])
})

// The last column tells whether the end counts as a result, which emits `done`. An unknown or
// absent state is shown as a lost connection and emits nothing.
it.each([
  [{ state: 'error', message: 'Session expired' }, /Ошибка.*подключите аккаунт заново/s, true],
  [{ state: 'error' }, /Неизвестная ошибка/, true],
  [{ state: 'failed' }, /Автоотклик прерван.*Задача прервана/s, true],
  [{ state: 'daily_limit', message: 'Завтра' }, /Лимит Zelvora: 200.*Завтра/s, true],
  [{ state: 'hh_limit_paused' }, /Лимит откликов hh\.ru.*Посмотреть аккаунт/s, true],
  [{ state: 'no_resume', message: 'Нет резюме' }, /Резюме не найдено.*Создай резюме на hh\.ru/s, true],
  [{ state: 'no_resume', message: 'Выбранное резюме скрыто' }, /недоступно.*Выбранное резюме скрыто/s, true],
  [{ state: 'unknown' }, /Связь с задачей потеряна/, false],
  [{}, /Связь с задачей потеряна/, false],
])('explains the end %j', async (end, words, isResult) => {
  const { card } = await follow(end)
  expect(card.text()).toMatch(words)
  expect(card.text()).toMatch('Закрыть')
  expect(card.emitted('done')?.length ?? 0).toBe(isResult ? 1 : 0)
  expect(confettiBurst).not.toHaveBeenCalled()
})

it('says that the connection is lost after three failed polls, until the next answer', async () => {
  const { next } = await follow(running)
  expect(await next('lost')).not.toMatch('Связь потеряна')
  // The first failure came within the 2 seconds before. These 4 seconds leave time for two more,
  // which makes three.
  expect(await next('lost', 4)).toMatch('Связь потеряна')
  expect(await next(running, 30)).not.toMatch('Связь потеряна')
})

it('says when stopping failed, also if the server refused with status 200; a stopped run needs no such words', async () => {
  const { card, press, next } = await follow(running)
  // One refusal is an HTTP error, the other a normal response with `ok: false`. Both must show the
  // same message.
  for (const refusal of [() => json({}, 500), () => ({ ok: false, error: 'busy' })]) {
    cancelAnswer = refusal
    await press('Остановить')
    await wait(0.1)
    expect(card.text()).toMatch('Не удалось остановить')
  }
  // The server stops the run, but its answer is lost.
  cancelAnswer = () => {
    // The state changes before the request fails, so the next poll finds the run cancelled
    // although the click got an error.
    status = { state: 'cancelled' }
    return Promise.reject(new TypeError('Failed to fetch'))
  }
  await press('Остановить')
  // The lookahead rejects the failure message anywhere in the text, since the `s` flag lets the
  // dot match line breaks too.
  expect(await next({ state: 'cancelled' }, 0.1)).toMatch(/^(?!.*Не удалось).*Отменено/s)
})

it('says that the run is being stopped until its new state is known', async () => {
  const { card, press, next } = await follow(running)
  // Polls fail from here on, so the card can't learn the new state and must keep saying that it is
  // stopping.
  status = 'lost'
  await press('Остановить')
  await wait(1)
  expect(card.text()).toMatch('Остановка…')
  // A second click in this state must not send another cancel request.
  await press('Остановка…')
  expect(sent('cancel')).toBe(1)
  expect(await next(running, 5)).toMatch('Остановить')
})

it('shows the run of the new HH account after a switch, and nothing after a sign-out', async () => {
  const { card, next } = await follow(running)
  notifyServerStateEvent('hh-session-switched')
  await flushPromises()
  // The old account's progress must be gone at once, before a poll has answered for the new one.
  expect(card.text()).toMatch('Получаем статус')
  expect(await next({ state: 'queued' })).toMatch('В очереди')
  notifyServerStateEvent('session-reset')
  await flushPromises()
  // The count is taken after the sign-out and must be the same 10 seconds later: the card is empty
  // and no longer polls.
  const asked = sent('status')
  await wait(10)
  expect([card.text(), sent('status')]).toEqual(['', asked])
})
