/*
 * Mounts the vacancy feed against a faked service and plays whole sessions on it: searching,
 * deciding on cards, undoing, applying to what was liked and editing the settings. `open` merges a
 * test's answers with the usual ones and returns helpers that act on the page or read the recorded
 * requests; `openSheet` builds on it for the settings dialog. Many tests hold an answer back in a
 * promise, or change a variable that plays the server's state, to put events in an exact order.
 * Cards leave by timers, so a decision is complete only after the fake clock has moved and pending
 * promises have been flushed.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import { request } from '../api'
import { resetServerQueries } from '../lib/serverQuery'
import { notifyServerStateEvent } from '../lib/serverStateBus'
import SwipeFeed from './SwipeFeed.vue'

/**
 * The keys are method and path, such as 'GET /vacancies/liked'. A handler gets the recorded call,
 * so it can tell pages, headers and bodies apart.
 */
type Answers = Record<string, (call: RecordedCall) => object | Promise<object>>

/**
 * Ids and titles follow from the number: `cards(2)` and `like(2)` are the same vacancy, “v2” with
 * the title “Вакансия 2”, once in the feed and once in the liked list.
 */
const cards = (...ids: number[]) =>
  ids.map((id) => ({ id: `v${id}`, title: `Вакансия ${id}`, url: '', employer: 'Синий Кит' }))
const like = (id: number) => ({ id, vacancy_id: `v${id}`, vacancy_title: `Вакансия ${id}`, vacancy_url: '' })
const account = (id: number) => ({ hh_session: { id, email: `${id}@example.com`, is_valid: true } })
/**
 * `filters` is spread last, so a test can replace the search mode as well as add filters.
 */
const settings = (id: number, filters = {}) => ({
  hh_session_id: id,
  use_cover_letter: true,
  filters: { search_mode: 'wide', ...filters },
})

/** Opens the page. `answers` are the service's answers by method and path, without `/api` and the query. */
async function open(answers: Answers = {}) {
  const usual: Answers = {
    'GET /settings': () => settings(1),
    'GET /dashboard': () => account(1),
    'GET /vacancies': () => ({ items: cards(1, 2, 3, 4, 5), has_more: false }),
    'GET /vacancies/liked': () => ({ items: [] }),
  }
  const calls = fakeService((call) => {
    const key = `${call.method} ${call.path.replace('/api', '').replace(/\?.*/, '')}`
    // A test's own answer goes before the usual one. What neither names succeeds with `ok: true`,
    // so likes, skips and saving work unless a test says otherwise.
    return (answers[key] ?? usual[key])?.(call) ?? { ok: true }
  })
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:page(.*)', component: { render: () => null } }],
  })
  // The page has to be in the document: the tests look at the focused element, and they find
  // buttons and the dialog through `document`.
  const page = mount(SwipeFeed, { attachTo: document.body, global: { plugins: [router] } })
  await flushPromises()
  // Looks through the whole document for a button whose text or label starts with the name. So
  // “Откликнуться на 1” is enough for a longer text, and a missing button fails at once instead of
  // being skipped.
  const button = (name: string) => {
    const found = [...document.querySelectorAll('button')].find((one) =>
      [one.textContent?.trim(), one.getAttribute('aria-label')].some((text) => text?.startsWith(name)),
    )
    if (!found) throw new Error(`no button "${name}"`)
    return found
  }
  return {
    calls,
    leave: () => page.unmount(),
    // Compares only the start of the path. '/vacancies?' therefore means searches, while
    // '/vacancies/' takes in whatever lies below it, such as likes and skips.
    sent: (method: string, path: string) =>
      calls.filter((call) => call.method === method && call.path.startsWith(`/api${path}`)),
    button,
    // The stack can hold several cards at once. The one that isn't inert is the one the user can
    // act on.
    current: () => page.get('.vacancy-card:not([inert])'),
    card: () => page.get('.vacancy-card:not([inert]) h2').text(),
    text: () => page.text(),
    field: () => page.get<HTMLInputElement>('input[type=search]'),
    async click(name: string) {
      button(name).click()
      await flushPromises()
    },
    async search(query = 'аналитик') {
      await page.get('input[type=search]').setValue(query)
      await page.get('form[role=search]').trigger('submit')
      await flushPromises()
    },
    // Plays one decision to its end: a pause, the press, then 450 ms for the card to leave. Use
    // `click` instead where a test needs the moment in between.
    async decide(name: 'Нравится' | 'Пропустить') {
      // The user looks at the card first.
      vi.advanceTimersByTime(200)
      button(name).click()
      await flushPromises()
      vi.advanceTimersByTime(150)
      vi.advanceTimersByTime(300)
      await flushPromises()
    },
  }
}

// Only these are faked; `Date` and `setInterval` stay real. `vi.waitFor` moves a faked clock on
// with each of its checks, so the tests that use it needn't advance the timers themselves.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }))
afterEach(() => {
  vi.useRealTimers()
  resetServerQueries()
})

it('sends a decision whose card is still leaving when the user searches anew, or leaves the page', async () => {
  const feed = await open()
  await feed.search()
  await feed.click('Нравится')
  // The first card is still on its way out here. The new search must not swallow its like.
  await feed.search('тестировщик')
  await feed.click('Пропустить')
  feed.leave()
  // The timers of both cards would have run out by now. The exact list below shows that neither
  // decision is sent a second time after the page is gone.
  vi.advanceTimersByTime(450)
  await flushPromises()
  const decided = feed.sent('POST', '/vacancies/').map(({ path }) => path)
  expect(decided).toEqual(['/api/vacancies/v1/like', '/api/vacancies/v1/skip'])
})

it('takes quick presses for the card that the user sees, and none for one that has just appeared', async () => {
  // Set once the page asks for its second page. Until the test calls it, the feed runs dry after
  // three cards.
  let answerPage: ((answer: object) => void) | undefined
  const feed = await open({
    'GET /vacancies': ({ path }) =>
      path.endsWith('page=0')
        ? { items: cards(1, 2, 3), has_more: true }
        : new Promise((resolve) => (answerPage = resolve)),
  })
  const wait = async (ms: number) => {
    vi.advanceTimersByTime(ms)
    await flushPromises()
  }
  const decided = () => feed.sent('POST', '/vacancies/').map(({ path }) => path.split('/')[3])
  await feed.search()
  await feed.click('Пропустить')
  await wait(150)
  await wait(100)
  // The first card still covers most of the second one.
  await feed.click('Пропустить')
  // 250 ms after the first press nothing has been sent: the decision waits for its card to leave,
  // and the second press was ignored.
  expect(decided()).toEqual([])
  await wait(100)
  // At 350 ms the second card counts as seen. Pressing for it sends the first decision at once,
  // without waiting for the rest of that card's time.
  await feed.click('Пропустить')
  expect(decided()).toEqual(['v1'])
  await wait(150)
  await wait(300)
  await feed.decide('Пропустить')
  expect(decided()).toEqual(['v1', 'v2', 'v3'])

  answerPage?.({ items: cards(4, 5), has_more: false })
  await flushPromises()
  // Card 4 has appeared this very moment, so the press was meant for what was there before. The
  // feed has to stay on card 4 with three decisions sent.
  await feed.click('Пропустить')
  await wait(450)
  expect([feed.card(), decided().length]).toEqual(['Вакансия 4', 3])
  await feed.decide('Пропустить')
  expect(decided()).toEqual(['v1', 'v2', 'v3', 'v4'])
})

it('asks for the next page at three cards, and shows no vacancy twice', async () => {
  // Vacancy 2 is there twice within a page, and 5 and 1 come again on the next one. Of nine
  // entries six are left to show.
  const pages = [cards(1, 2, 2, 3, 4, 5), cards(5, 1, 6)]
  const feed = await open({
    'GET /vacancies': ({ path }) => {
      const page = Number(new URLSearchParams(path.split('?')[1]).get('page'))
      return { items: pages[page], has_more: page === 0 }
    },
  })
  await feed.search()
  await feed.decide('Пропустить')
  // Five different cards came and one is decided on. Four are left, one too many to ask for more;
  // the next decision makes it three.
  expect(feed.sent('GET', '/vacancies?')).toHaveLength(1)
  const seen = [feed.card()]
  for (let left = 4; left > 0; left--) {
    await feed.decide('Пропустить')
    seen.push(feed.card())
  }
  expect(seen).toEqual([2, 3, 4, 5, 6].map((id) => `Вакансия ${id}`))
  await feed.decide('Пропустить')
  expect(feed.text()).toContain('Вакансии закончились.')
})

it('a search and the next cards that the connection has kept away come with it', async () => {
  const online = vi.spyOn(navigator, 'onLine', 'get')
  // The property has to change before the event, so that a listener which reads `navigator.onLine`
  // finds the new state.
  const connect = async (state: boolean) => {
    online.mockReturnValue(state)
    window.dispatchEvent(new Event(state ? 'online' : 'offline'))
    await flushPromises()
  }
  let isBroken = true
  const feed = await open({
    'GET /health': () => ({ status: 'ok' }),
    'GET /vacancies': ({ path }) => {
      if (path.endsWith('page=0')) return { items: cards(1), has_more: true }
      // The first page holds a single card, so the feed wants the second page early and runs into
      // this failure. The message shows once that card is gone.
      return isBroken ? Promise.reject(new TypeError('Failed to fetch')) : { items: cards(2) }
    },
  })
  await connect(false)
  feed.field().element.focus()
  await feed.search()
  expect(feed.text()).toContain('Нет соединения с интернетом')
  await connect(true)
  expect(feed.card()).toBe('Вакансия 1')
  // Arrow keys still move the cursor in the query, and decide nothing.
  expect(document.activeElement).toBe(feed.field().element)

  await feed.decide('Пропустить')
  expect(feed.text()).toContain('Не удалось загрузить ещё вакансии.')
  await connect(false)
  // Mended while still offline: the “online” event is what makes the page ask again, and it must
  // find a working service.
  isBroken = false
  await connect(true)
  expect(feed.card()).toBe('Вакансия 2')
  online.mockRestore()
})

it.each([
  ['the server has failed itself isn’t sent again', () => json({ detail: 'search_failed' }, 500), 1],
  ['a proxy has answered is sent again once', () => new Response('', { status: 502 }), 2],
])('a search that %s, whatever else works again', async (_, fail, times) => {
  let isBroken = true
  const feed = await open({
    'GET /health': () => ({ status: 'ok' }),
    'GET /vacancies': fail,
    'GET /limits': () => (isBroken ? json({}, 500) : {}),
  })
  await feed.search()
  // An unrelated request fails and recovers twice. Each round adds two calls to '/limits', the
  // failed one and its repetition, so the expected counts are 2 and 4.
  for (const recovery of [1, 2]) {
    isBroken = true
    await expect(request('/limits')).rejects.toThrow()
    isBroken = false
    await vi.advanceTimersByTimeAsync(6000)
    expect(feed.sent('GET', '/limits')).toHaveLength(recovery * 2)
  }
  // Two recoveries, yet at most one repetition: the server's own error leaves it at 1 request, the
  // bare 502 makes it 2.
  expect(feed.sent('GET', '/vacancies?')).toHaveLength(times)
  // What has failed isn't asked for any more.
  notifyServerStateEvent('session-reset')
})

it('after a search the arrow keys are for the cards, unless the user is in a field', async () => {
  let answer: ((found: object) => void) | undefined
  const feed = await open({ 'GET /vacancies': () => new Promise((resolve) => (answer = resolve)) })
  // Searches from the field, lets something happen while the answer is on its way, and returns the
  // label of whatever has the focus afterwards. Each search puts a new function into `answer`, so
  // it can be used again on the same page.
  const focusAfter = async (meanwhile: () => void) => {
    feed.field().element.focus()
    await feed.search()
    meanwhile()
    answer?.({ items: cards(1) })
    await flushPromises()
    return document.activeElement?.getAttribute('aria-label')
  }
  expect(await focusAfter(() => {})).toBe('Вакансии')
  // Moving the cursor to the third position keeps the focus without leaving the field: it shows
  // that the user is still at work on the query.
  expect(await focusAfter(() => feed.field().element.setSelectionRange(3, 3))).toBe('Поиск вакансий')
  const press = () => feed.field().element.dispatchEvent(new Event('pointerdown'))
  expect(await focusAfter(press)).toBe('Поиск вакансий')
  await feed.click('+ Сохранить запрос')
  const name = document.querySelector<HTMLInputElement>('[aria-label="Название запроса"]')!
  name.value = 'аналитик'
  expect(await focusAfter(() => name.focus())).toBe('Название запроса')
})

it('shows HTML entities as the characters they stand for, also in what it tells the server about a like', async () => {
  const coded = {
    title: 'C&amp;A &lt;b&gt;',
    employer: 'A&amp;amp;B',
    salary: '100&nbsp;&#8381;',
    area: 'Орёл&#33;',
  }
  // Decoded exactly once: 'A&amp;amp;B' becomes 'A&amp;B' and not 'A&B', and '&lt;b&gt;' ends up
  // as visible text, not as an element.
  const texts = ['C&A <b>', 'A&amp;B', '100\xA0₽', 'Орёл!']
  const feed = await open({ 'GET /vacancies': () => ({ items: [{ id: 'v1', url: '', ...coded }] }) })
  await feed.search()
  for (const text of texts) expect(feed.current().element.textContent).toContain(text)
  await feed.decide('Нравится')
  const [title, employer, salary] = texts
  expect(feed.sent('POST', '/vacancies/v1')[0]?.body).toMatchObject({ title, employer, salary })
})

it('stops after three more empty pages, and goes on when asked to', async () => {
  const feed = await open({ 'GET /vacancies': () => ({ items: [], has_more: true }) })
  await feed.search()
  const pages = () => feed.sent('GET', '/vacancies?').map(({ path }) => path.split('page=')[1])
  // The page asked for plus three more, all empty although each promises more. Without the limit
  // such a service would be asked forever.
  expect(pages()).toEqual(['0', '1', '2', '3'])
  await feed.click('Искать дальше')
  // “Искать дальше” gets the same allowance again: one page and three more make 8 in all.
  expect(pages()).toHaveLength(8)
  expect(feed.text()).toContain('Следующие страницы')
})

it('brings a card back when its like fails, but not when only the answer was lost', async () => {
  let held: object[] = []
  const feed = await open({
    'POST /vacancies/v1/like': () => json({ detail: 'Сервис занят.' }, 409),
    'POST /vacancies/v2/like': () => {
      // The server keeps the like and only its answer is lost. The page can learn that from the
      // liked list alone, so `held` changes before the 502 is returned.
      held = [like(2)]
      return json({}, 502)
    },
    'GET /vacancies/liked': () => ({ items: held }),
  })
  await feed.search()
  await feed.decide('Нравится')
  expect(feed.card()).toBe('Вакансия 1')
  expect(feed.text()).toContain('Сервис занят.')
  await feed.decide('Пропустить')
  // The card that came back can be decided on again, and the old error goes with that decision.
  expect(feed.text()).not.toContain('Сервис занят.')
  await feed.decide('Нравится')
  expect(feed.card()).toBe('Вакансия 3')
  expect(feed.text()).toContain('Откликнуться на 1 вакансию')
})

it('takes a skip back only after the server has heard of it, and keeps it after a failure', async () => {
  let answerSkip: ((answer: object) => void) | undefined
  let fails = true
  const feed = await open({
    'POST /vacancies/v1/skip': () => new Promise((resolve) => (answerSkip = resolve)),
    'DELETE /vacancies/v1/like': () => (fails ? json({}, 409) : { ok: true }),
  })
  await feed.search()
  await feed.decide('Пропустить')
  await feed.click('Вернуть предыдущую вакансию')
  // The undo waits for the skip. Sent earlier, it could reach the server first, and the skip would
  // then stand.
  expect(feed.sent('DELETE', '/vacancies')).toHaveLength(0)
  answerSkip?.({ ok: true })
  await flushPromises()
  // The undo is sent now but refused, so card 2 stays on top. That it can be tried again shows
  // that the skip wasn't forgotten.
  expect([feed.sent('DELETE', '/vacancies').length, feed.card()]).toEqual([1, 'Вакансия 2'])
  fails = false
  await feed.click('Вернуть предыдущую вакансию')
  expect(feed.card()).toBe('Вакансия 1')
})

it('decides on the card that was swiped, even if an undo has put another one on top meanwhile', async () => {
  let answerUndo: ((answer: object) => void) | undefined
  const feed = await open({
    'DELETE /vacancies/v1/like': () => new Promise((resolve) => (answerUndo = resolve)),
  })
  await feed.search()
  await feed.decide('Пропустить')
  await feed.click('Вернуть предыдущую вакансию')
  // A swipe of 200 px to the right is a like. It happens on card 2 while the undo of card 1 is
  // unanswered, and `as const` keeps each pair a tuple, so that `clientX` is a number.
  for (const [event, clientX] of [
    ['touchstart', 0],
    ['touchmove', 200],
    ['touchend', 200],
  ] as const)
    await feed.current().trigger(event, { touches: [{ clientX, clientY: 0 }] })
  // Card 1 returns while card 2 is flying off. The like must still go to v2, and card 1 must stay
  // undecided.
  answerUndo?.({ ok: true })
  await flushPromises()
  vi.advanceTimersByTime(300)
  await flushPromises()
  expect(feed.card()).toBe('Вакансия 1')
  expect(feed.sent('POST', '/vacancies/').map(({ path }) => path)).toEqual([
    '/api/vacancies/v1/skip',
    '/api/vacancies/v2/like',
  ])
})

it('drops the card in the hand when a failed like puts another one on top', async () => {
  let answerLike: ((answer: object) => void) | undefined
  const feed = await open({
    'POST /vacancies/v1/like': () => new Promise((resolve) => (answerLike = resolve)),
  })
  await feed.search()
  await feed.decide('Нравится')
  // Kept as an element, because `current` would find another card after the failure. A touch ends
  // on the element where it began.
  const held = feed.current()
  await held.trigger('touchstart', { touches: [{ clientX: 300, clientY: 0 }] })
  await held.trigger('touchmove', { touches: [{ clientX: 100, clientY: 0 }] })
  answerLike?.(json({}, 409))
  await flushPromises()
  await held.trigger('touchend', { touches: [] })
  // Leaves time for a late decision to go out. One POST in total means that only the failed like
  // was sent, and nothing for the card that was dropped.
  for (let step = 0; step < 3; step++) {
    vi.advanceTimersByTime(300)
    await flushPromises()
  }
  expect(feed.card()).toBe('Вакансия 1')
  expect(feed.sent('POST', '/vacancies/')).toHaveLength(1)
})

// Each row holds the answer, the list the server has afterwards and the message. Null leaves the
// three likes as they were; an empty message matches any text, so that row rests on the other
// checks.
it.each([
  [{ ok: true, count: 2 }, [like(3)], 'Отправлено откликов: 2 из 3.'],
  [{ ok: true, count: 3 }, [], ''],
  [{ ok: true, count: 0 }, [like(9)], 'Все выбранные вакансии уже обработаны'],
  [{ ok: false, error: 'no_liked' }, [], 'Понравившихся вакансий не осталось'],
  [{ ok: false, error: 'operation_in_progress' }, null, 'Предыдущий запрос ещё выполняется.'],
])('after the answer %j to "apply" the list is what the server holds', async (answer, left, message) => {
  let held: object[] = [like(1), like(2), like(3)]
  const feed = await open({
    'GET /vacancies/liked': () => ({ items: held }),
    'POST /vacancies/apply-liked': () => {
      // `??` lets an empty array through, so only null keeps the old list.
      held = left ?? held
      return answer
    },
    'GET /apply/status': () => ({ state: 'queued', progress: 0 }),
  })
  await feed.click('Откликнуться на 3 вакансии')
  await vi.waitFor(() => {
    expect(feed.text()).not.toContain('Запуск…')
    expect(feed.text()).toContain(message)
    expect(document.querySelectorAll('[aria-label^="Убрать «"]')).toHaveLength(held.length)
    const isFollowed = feed.sent('GET', '/apply/status').length > 0
    // A run is followed only if something was sent. With a count of 0 or a refusal there is none,
    // and the page must not ask for its status.
    expect(isFollowed).toBe('count' in answer && answer.count > 0)
  })
})

it.each([
  ['how many applications it would send', 'Отправлено откликов: 2 из 3.', false],
  ['that it is going on', 'Автоотклик уже идёт.', true],
])('once a run was stopped, no longer says %s', async (_, message, pressesAgain) => {
  let held = [like(1), like(2), like(3)]
  let run: object = { state: 'queued' }
  const feed = await open({
    'GET /vacancies/liked': () => ({ items: held }),
    'POST /vacancies/apply-liked': () => {
      // The first press leaves one like in the list, so a length of 1 means that a run is under
      // way and the second press is refused.
      if (held.length === 1) return { ok: false, error: 'already_active', message: 'Автоотклик уже идёт.' }
      held = [like(3)]
      return { ok: true, count: 2 }
    },
    'GET /apply/status': () => run,
  })
  await feed.click('Откликнуться на 3 вакансии')
  await vi.waitFor(() => expect(feed.text()).toContain('Откликнуться на 1 вакансию'))
  if (pressesAgain) await feed.click('Откликнуться на 1 вакансию')
  await vi.waitFor(() => expect(feed.text()).toContain(message))
  // Of the two vacancies in the run one was applied to and the other is back in the list, which
  // makes two with the one left over. The message about “2 из 3” no longer holds.
  held = [like(2), like(3)]
  run = { state: 'cancelled', stats: { applied: 1 } }
  // The default limit of `waitFor` is one second. This needs longer, because the page learns of
  // the end only when it asks for the status again.
  await vi.waitFor(() => expect(feed.text()).toContain('Откликнуться на 2 вакансии'), { timeout: 10_000 })
  expect(feed.text()).not.toContain(message)
})

it('offers the vacancies of a run again only if the server has lost the run', async () => {
  let run: object = { state: 'queued' }
  // The list still names both vacancies during the run. The page has to leave them out by itself,
  // or the user could apply to them twice.
  const feed = await open({
    'GET /vacancies/liked': () => ({ items: [like(1), like(2)] }),
    'POST /vacancies/apply-liked': () => ({ ok: true, count: 2 }),
    'GET /apply/status': () => run,
  })
  await feed.click('Откликнуться на 2 вакансии')
  await vi.waitFor(() => expect(feed.text()).toContain('В очереди'))
  expect(feed.text()).not.toContain('Откликнуться на')
  // An unknown run won't apply to anything any more, so the same two vacancies are on offer again.
  run = { state: 'unknown' }
  await vi.waitFor(() => expect(feed.text()).toContain('Откликнуться на 2 вакансии'), { timeout: 10_000 })
})

it.each([
  ['goes on', 'queued', 'В очереди'],
  ['has ended', 'idle', ''],
])('shows the run that %s although the answer to "apply" was lost', async (_, state, text) => {
  // The server empties its list before the answer is lost, so the run did start. The page has to
  // find that out from the list and the status, and must not report an error.
  let held: object[] = [like(1), like(2), like(3)]
  const feed = await open({
    'GET /vacancies/liked': () => ({ items: held }),
    'POST /vacancies/apply-liked': () => {
      held = []
      return json({}, 503)
    },
    'GET /apply/status': () => ({ state, progress: 0 }),
  })
  await feed.click('Откликнуться на 3 вакансии')
  await vi.waitFor(() => {
    expect(document.querySelectorAll('[aria-label^="Убрать «"]')).toHaveLength(0)
    // An ended run has no text to look for, and the empty string matches anything. That row is
    // decided by the empty list and the missing “Ошибка”.
    expect(feed.text()).toContain(text)
  })
  expect(feed.text()).not.toContain('Ошибка')
})

/**
 * With all three unanswered, the page can't learn in any way how the run ended.
 */
const ALL_ABOUT_RUN = ['/vacancies/apply-liked', '/apply/status', '/vacancies/liked']
it.each([
  ['its end is found out', ['/vacancies/apply-liked'], true],
  ['its end stays unknown', ALL_ABOUT_RUN, true],
  ['the page still lists its vacancies', ALL_ABOUT_RUN, false],
])('likes after a run whose answer was lost get a run of their own, if %s', async (_, unanswered, leaves) => {
  let held = [like(1)]
  let lost: string[] = []
  /** The server repeats its answer to an operation that it knows. */
  const known = new Map<string | null, object>()
  // The body is worked out before this is called, so the operation takes effect on the server even
  // if its answer is lost.
  const answer = (path: string, body: object) => (lost.includes(path) ? json({}, 503) : body)
  const answers: Answers = {
    'GET /vacancies/liked': () => answer('/vacancies/liked', { items: held }),
    'GET /apply/status': () => answer('/apply/status', { state: 'done' }),
    'POST /vacancies/apply-liked': ({ headers }) => {
      const id = headers.get('Idempotency-Key')
      // Only a new key applies to what is held; a known one gets the old answer and changes
      // nothing. If the page used the first run's key for the later likes, v2 would stay in `held`
      // and the last check would fail.
      if (!known.has(id)) {
        known.set(id, { ok: true, count: held.length })
        held = []
      }
      return answer('/vacancies/apply-liked', known.get(id)!)
    },
    'POST /vacancies/v2/like': () => {
      held = [like(2)]
      return { ok: true }
    },
  }
  const feed = await open(answers)
  lost = unanswered
  await feed.click('Откликнуться на 1 вакансию')
  await vi.waitFor(() => expect(feed.text()).not.toContain('Запуск…'))
  lost = []
  if (leaves) feed.leave()
  const later = leaves ? await open(answers) : feed
  await later.search()
  await later.decide('Пропустить')
  await later.decide('Нравится')
  // A new page lists only the new like. The page that stayed open still shows vacancy 1, whose
  // fate it doesn't know, so its button counts two.
  await later.click(`Откликнуться на ${leaves ? 1 : 2}`)
  await vi.waitFor(() => expect(later.text()).not.toContain('Вакансия 2'))
  expect(held).toEqual([])
})

/**
 * `change` flips the first checkbox of the dialog, which is `only_with_salary`. `isOpen` is a
 * function because it has to look at the document anew each time.
 */
async function openSheet(answers: Answers) {
  const feed = await open(answers)
  await feed.click('Настройки')
  const change = async () => {
    document.querySelector<HTMLInputElement>('[role=dialog] input[type=checkbox]')?.click()
    await flushPromises()
  }
  return { ...feed, change, isOpen: () => document.querySelector('[role=dialog]') !== null }
}

it('saves what was changed, and nothing for a look', async () => {
  const sheet = await openSheet({})
  await sheet.click('Закрыть')
  expect([sheet.isOpen(), sheet.sent('PUT', '/settings')]).toEqual([false, []])
  await sheet.click('Настройки')
  await sheet.change()
  await sheet.click('Сохранить настройки')
  expect(sheet.isOpen()).toBe(false)
  // Only the changed field goes out. Sending all of them could overwrite what has been changed
  // elsewhere in the meantime.
  expect(sheet.sent('PUT', '/settings')[0]?.body).toEqual({ only_with_salary: true })
})

it('shows that the AI writes the letters if the sheet was closed without a letter of one’s own', async () => {
  const sheet = await openSheet({})
  await sheet.click('Своё')
  await sheet.click('Закрыть')
  await sheet.click('Настройки')
  // “Своё” with no text leaves nothing to send, so on reopening the sheet shows what really
  // applies: letters are on and none is fixed.
  expect(sheet.button('AI').getAttribute('aria-pressed')).toBe('true')
})

it('unsaved edits come back after an expired session, over what was saved since', async () => {
  const before = await openSheet({})
  await before.change()
  await before.click('Своё')
  notifyServerStateEvent('session-reset')
  before.leave()
  // Nobody presses “Настройки” here: the sheet opens by itself with the unsaved edits. The minimum
  // salary was saved in between and has to show beneath them.
  const after = await open({ 'GET /settings': () => settings(1, { salary_min: 300_000 }) })
  const field = document.querySelector<HTMLInputElement>('[role=dialog] input[placeholder="От"]')
  expect([field?.value, after.button('Своё').getAttribute('aria-pressed')]).toEqual(['300000', 'true'])
  await after.click('Сохранить настройки')
  // The salary comes from the server and is no edit of the user's, so it isn't sent back.
  expect(after.sent('PUT', '/settings')[0]?.body).toEqual({ only_with_salary: true })
})

it('after a change of filters only the current card stays; the others come back if they fit', async () => {
  const pages: (string | null)[] = []
  const feed = await openSheet({
    'GET /vacancies': ({ path }) => {
      pages.push(new URLSearchParams(path.split('?')[1]).get('page'))
      // The page number is noted first, so the first search sees a length of 1 and gets 1 to 4,
      // and any later one gets 9, 1 and 3.
      return { items: pages.length > 1 ? cards(9, 1, 3) : cards(1, 2, 3, 4), has_more: false }
    },
  })
  await feed.click('Закрыть')
  await feed.search()
  await feed.click('Настройки')
  await feed.click('Своё')
  await feed.click('Сохранить настройки')
  // The letter is no filter: saving the sheet with it chosen must not search again.
  expect(pages).toEqual(['0'])
  await feed.click('Настройки')
  await feed.change()
  await feed.click('Сохранить настройки')
  const seen = [feed.card()]
  for (let count = 0; count < 2; count++) {
    await feed.decide('Пропустить')
    seen.push(feed.card())
  }
  // Card 1 was on the screen and stays, and isn't shown again when the new answer repeats it.
  // Cards 2 and 4 no longer fit, and 3 comes back in its new place after 9.
  expect([seen, pages]).toEqual([[1, 9, 3].map((id) => `Вакансия ${id}`), ['0', '0']])
})

it.each([
  ['Ослабить фильтры', 'аналитик'],
  ['Настройки', 'тестировщик'],
])('with filters changed through “%s” the search field holds “%s”', async (button, held) => {
  const feed = await open({
    'GET /settings': () => settings(1, { search_mode: 'strict' }),
    'GET /vacancies': () => ({ items: [], has_more: false }),
  })
  await feed.search('аналитик')
  const field = feed.field()
  // Typed but not submitted, so the results on the page still belong to “аналитик”.
  await field.setValue('тестировщик')
  await feed.click(button)
  await feed.click('Закрыть')
  // Opening and closing the sheet without a change leaves the typed text alone, whichever button
  // was used.
  expect(field.element.value).toBe('тестировщик')
  await feed.click(button)
  document.querySelector<HTMLInputElement>('[role=dialog] input[type=checkbox]')?.click()
  await flushPromises()
  await feed.click('Сохранить настройки')
  expect(field.element.value).toBe(held)
  // The prefix is the encoded start of the submitted query, which the typed one doesn't share. So
  // the search after the change was for “аналитик” again, even where the field keeps the other
  // text.
  expect(feed.sent('GET', '/vacancies?query=%D0%B0')).toHaveLength(2)
})

it('stays open when the server refuses, and closes with what the server holds', async () => {
  let held = settings(1)
  const sheet = await openSheet({
    'GET /settings': () => held,
    'PUT /settings': () => {
      // The server refuses and yet holds something new. Only reading the settings again tells the
      // page so; going back to what it had loaded would show the wrong state.
      held = settings(1, { search_mode: 'strict' })
      return { ok: false, reason: 'resume_not_found', error: 'Этого резюме нет.' }
    },
  })
  await sheet.change()
  await sheet.click('Сохранить настройки')
  expect(document.querySelector('[role=dialog] [role=alert]')?.textContent).toBe('Этого резюме нет.')
  await sheet.click('Закрыть без сохранения')
  expect(sheet.isOpen()).toBe(false)
  // The badge would count the "wide" search mode, which the server no longer has.
  expect(sheet.button('Настройки').textContent.trim()).toBe('Настройки')
})

it('after a refusal, an edit that the server took all the same can still be undone', async () => {
  const held = { ...settings(1) }
  let refuses = true
  const sheet = await openSheet({
    'GET /settings': () => held,
    'PUT /settings': ({ body }) => {
      // Splits the body as this server stores it: the letter switch on one side, the filters on
      // the other. A field that wasn't sent keeps its old value.
      const { use_cover_letter: used = held.use_cover_letter, ...filters } = body as Partial<typeof held>
      // Taken before the refusal, so the failed save has already switched the letters off, while
      // the filters are still the old ones.
      held.use_cover_letter = used
      if (refuses) return { ok: false, reason: 'no_active_session', error: 'Подключите HH-аккаунт' }
      held.filters = { ...held.filters, ...filters }
      return { ok: true }
    },
  })
  await sheet.change()
  await sheet.click('Выкл')
  await sheet.click('Сохранить настройки')
  refuses = false
  // This is the value the page had loaded at first. Compared with that, nothing would have changed
  // and `use_cover_letter` would not be sent; it has to be compared with what the server holds
  // now.
  await sheet.click('AI')
  await sheet.click('Повторить')
  expect([sheet.isOpen(), held.use_cover_letter]).toEqual([false, true])
})

it('shows what belongs to the HH account that becomes active; a letter that is being written stays', async () => {
  let active = 1
  const sheet = await openSheet({
    'GET /settings': () => settings(active, active === 2 ? { only_with_salary: true } : {}),
    'GET /saved-queries': () => ({ items: [{ id: active, name: `Запрос ${active}`, search_query: '' }] }),
    'GET /vacancies/liked': () => ({ items: [like(active)] }),
  })
  const isOnly = () => document.querySelector<HTMLInputElement>('[role=dialog] input[type=checkbox]')?.checked
  await sheet.click('Своё')
  const letter = () => document.querySelector<HTMLTextAreaElement>('[role=dialog] textarea[aria-busy]')!
  letter().value = 'Моё письмо'
  // Setting `value` from a script fires no event, so the page would not notice the text without
  // this one.
  letter().dispatchEvent(new Event('input', { bubbles: true }))
  active = 2
  notifyServerStateEvent('hh-session-switched')
  // The user goes on typing while the request is on its way.
  letter().value += ' пишется'
  letter().dispatchEvent(new Event('input', { bubbles: true }))
  await flushPromises()
  expect([isOnly(), letter().value]).toEqual([true, 'Моё письмо пишется'])
  expect(sheet.text()).toContain('Запрос 2')
  expect(sheet.text()).toContain('Вакансия 2')
  expect(sheet.text()).not.toContain('Вакансия 1')
  await sheet.click('Сохранить настройки')
  // The checkbox is on because of account 2's own settings, not through an edit, so only the
  // letter is sent.
  expect(sheet.sent('PUT', '/settings')[0]?.body).toEqual({
    use_cover_letter: true,
    fixed_cover_letter: 'Моё письмо пишется',
  })
})

it('never saves the settings of one HH account to another', async () => {
  let active = 1
  const sheet = await openSheet({
    'GET /settings': () => settings(active),
    'GET /dashboard': () => account(active),
  })
  await sheet.change()
  // No event announces the switch. The page can find it out only by asking the server when the
  // user saves, and then it has to hold the edit back.
  active = 2
  await sheet.click('Сохранить настройки')
  expect(sheet.sent('PUT', '/settings')).toEqual([])
  expect(document.querySelector('[role=dialog]')?.textContent).toContain('Аккаунт HH сменился')
  expect(document.querySelector('[role=dialog]')?.textContent).toContain('2@example.com')
  // The refused edit isn't carried over. An edit made after the notice is meant for the new
  // account, and this one is saved.
  await sheet.change()
  await sheet.click('Сохранить настройки')
  expect(sheet.sent('PUT', '/settings')).toHaveLength(1)
})

it.each([
  ['a failure', () => json({}, 500)],
  ['an answer without filters', () => ({ hh_session_id: 1 })],
])('searches and applies with nothing until the saved settings are read: %s', async (_what, failure) => {
  let fails = true
  const feed = await open({ 'GET /settings': () => (fails ? failure() : settings(1)) })
  await feed.search()
  // Without the saved filters the search would bring vacancies that the user has ruled out, so no
  // request may go out at all.
  expect(feed.sent('GET', '/vacancies?')).toEqual([])
  fails = false
  await feed.click('Повторить загрузку')
  await feed.search()
  expect(feed.card()).toBe('Вакансия 1')
})
