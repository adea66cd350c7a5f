/*
 * Checks the shared run status against a fake service and a fake clock: when it asks the server,
 * which answers it accepts, and what it forgets when the account changes. Each test gets new
 * module instances, because the store keeps its loop, timer and counters at module level. A test
 * sets `answer`, moves the clock, and then compares the number of status requests with the shared
 * refs. `hold` keeps a request open, so that something else can happen before its answer arrives.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import { reconnect } from '../../../test/ui/reconnect'

let calls: RecordedCall[]
/** Returns the service's answer; a pending promise keeps the request open. */
let answer: () => object | Promise<object>
/**
 * Replaced, not reset, before each test: the loop of an earlier test goes on reading its own ref,
 * which stays empty.
 */
let authorization = ref('')
let hidden = false

/** A fresh copy of the module for each test. */
let store: typeof import('./applyStatusStore')
/**
 * Must be the instance that the store itself has imported, or its listeners would not hear the
 * events sent here.
 */
let bus: typeof import('./serverStateBus')
let i18n: typeof import('@shared/i18n')

beforeEach(async () => {
  vi.useFakeTimers()
  // Has to come before the imports below, which would otherwise return the modules of the previous
  // test with a loop already started.
  vi.resetModules()
  const { setAuthHeaderProvider } = await import('@shared/api/config')
  // The provider closes over `own` and not over the outer variable. With the latter, the loop of
  // an earlier test would be signed in again as soon as this test assigns its ref.
  const own = (authorization = ref('Bearer token'))
  setAuthHeaderProvider(() => own.value)
  bus = await import('./serverStateBus')
  i18n = await import('@shared/i18n')
  store = await import('./applyStatusStore')
  vi.spyOn(document, 'visibilityState', 'get').mockImplementation(() => (hidden ? 'hidden' : 'visible'))
  hidden = false
  answer = () => ({ state: 'running', progress: 10 })
  calls = fakeService((call) => (call.path === '/api/apply/status' ? answer() : { status: 'ok' }))
})
afterEach(async () => {
  // The loop keeps running after the test, but sends nothing while signed out.
  authorization.value = ''
  // Watchers run asynchronously, so the store notices the sign-out here, while the clock is still
  // fake.
  await nextTick()
  vi.useRealTimers()
})

/**
 * Moving the clock by nothing runs the pending promise callbacks without reaching the next poll.
 */
const settle = async () => void (await vi.advanceTimersByTimeAsync(0))
const asked = () => calls.filter(({ path }) => path === '/api/apply/status').length

/** Holds the next answers back until the returned function is called. */
function hold(value: object): () => Promise<void> {
  // The promise below replaces this function at once, as its executor runs synchronously. After
  // the release `answer` still returns the same resolved promise, so later requests get this value
  // too until the test sets another.
  let release = () => {}
  const wait = new Promise<object>((resolve) => (release = () => resolve(value)))
  answer = () => wait
  return () => {
    release()
    return settle()
  }
}

const show = (value: boolean) => {
  hidden = !value
  document.dispatchEvent(new Event('visibilitychange'))
}

it('readers share one request; one can withdraw alone, and the last takes it along', async () => {
  const release = hold({ state: 'captcha' })
  const [first, second] = [new AbortController(), new AbortController()]
  const early = store.readApplyStatusSnapshot(first.signal)
  const patient = store.readApplyStatusSnapshot()
  // The second reader still waits, so the request itself must go on: one request in all, and its
  // answer reaches `patient`.
  first.abort()
  await expect(early).rejects.toMatchObject({ name: 'AbortError' })
  await release()
  expect(await patient).toEqual({ state: 'captcha' })
  expect([asked(), store.applyActive.value, store.applyStatusStale.value]).toEqual([1, true, false])

  // Never released: only the abort can end this request. Its single reader leaves, so the request
  // is aborted as well.
  hold({})
  const alone = store.readApplyStatusSnapshot(second.signal)
  second.abort()
  await expect(alone).rejects.toMatchObject({ name: 'AbortError' })
  expect(calls.at(-1)?.init.signal?.aborted).toBe(true)
  // A signal that is already aborted is refused before a request is made, hence still two.
  await expect(store.readApplyStatusSnapshot(second.signal)).rejects.toMatchObject({ name: 'AbortError' })
  expect(asked()).toBe(2)
})

it('asks often while a run is alive and seldom otherwise, and keeps what it knew when an answer fails', async () => {
  store.ensureApplyStatusPolling()
  store.ensureApplyStatusPolling()
  await settle()
  expect(asked()).toBe(1)
  // The failed answer leaves `running` in place, so the loop keeps its short interval of 5 seconds
  // and asks a third time after it.
  answer = () => json({ detail: 'нет' }, 403)
  await vi.advanceTimersByTimeAsync(5000)
  expect([asked(), store.applyStatus.value?.state, store.applyStatusStale.value]).toEqual([
    2,
    'running',
    true,
  ])
  answer = () => ({ state: 'unknown' })
  await vi.advanceTimersByTimeAsync(5000)
  expect([asked(), store.applyActive.value, store.applyStatusStale.value]).toEqual([3, false, false])
  // `unknown` isn't an alive state, so the next request is due after 60,000 ms: none at 59,999,
  // one at the next millisecond.
  await vi.advanceTimersByTimeAsync(59_999)
  expect(asked()).toBe(3)
  await vi.advanceTimersByTimeAsync(1)
  expect(asked()).toBe(4)
})

it('is silent while nobody looks or nobody is signed in, and current at once afterwards and after an outage', async () => {
  store.ensureApplyStatusPolling()
  await settle()
  show(false)
  // The loop's timer goes on firing during this minute, but each step skips its request while the
  // window is hidden.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await store.refreshApplyStatusNow()).toBe(false)
  expect(asked()).toBe(1)
  answer = () => ({ state: 'done' })
  show(true)
  await settle()
  expect([asked(), store.applyStatus.value?.state]).toEqual([2, 'done'])
  await reconnect()
  await settle()
  expect(asked()).toBe(3)

  authorization.value = ''
  await settle()
  expect(await store.refreshApplyStatusNow()).toBe(false)
  expect(asked()).toBe(3)
  authorization.value = 'Bearer other'
  await settle()
  expect(asked()).toBe(4)
})

it('a start that was just accepted is not undone by an older answer', async () => {
  const release = hold({ state: 'done' })
  store.ensureApplyStatusPolling()
  // Comes while the loop's first request is open. It raises the store's version, so the `done`
  // released next is dropped and the status stays stale until a later poll succeeds.
  store.recordApplyQueued()
  await release()
  expect([store.applyActive.value, store.applyStatusStale.value]).toEqual([true, true])
  expect(store.applyStatus.value).toMatchObject({ state: 'queued', message: 'Запуск принят в очередь' })
  i18n.installInterfaceTranslations({ 'Запуск принят в очередь': 'Queued' })
  i18n.setInterfaceLanguage('en')
  // The message is a getter, so the same status object follows a change of language.
  expect(store.applyStatus.value?.message).toBe('Queued')
  await vi.advanceTimersByTimeAsync(5000)
  expect(store.applyStatus.value).toEqual({ state: 'done' })
})

it('leaves the polling to a card as long as one holds it', async () => {
  hold({ state: 'done' })
  store.ensureApplyStatusPolling()
  const [release, releaseOther] = [
    store.acquireDetailedApplyStatusPolling(),
    store.acquireDetailedApplyStatusPolling(),
  ]
  // The first card has made the store ignore the request under way, and the loop sets no timer
  // while a card holds it. So there is one request and still no status after two minutes.
  await vi.advanceTimersByTimeAsync(120_000)
  expect([asked(), store.applyStatus.value]).toEqual([1, null])
  answer = () => ({ state: 'running' })
  await store.readDetailedApplyStatus()
  expect(store.applyActive.value).toBe(true)
  release()
  // A second call of the same release must not count, or it would end the other card's hold. The
  // loop resumes at `releaseOther`, with a request at once.
  release()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked()).toBe(2)
  releaseOther()
  await settle()
  expect(asked()).toBe(3)
  await vi.advanceTimersByTimeAsync(5000)
  expect(asked()).toBe(4)
})

it('a check before an irreversible step never takes an answer to an older question', async () => {
  const release = hold({ state: 'done' })
  const older = store.readApplyStatusSnapshot()
  const checks = [store.refreshApplyStatusNow(), store.refreshApplyStatusNow()]
  await settle()
  // Set before the release: the old request still gets `done`, while the one that both checks
  // share is sent afterwards and gets `running`. That makes two requests.
  answer = () => ({ state: 'running' })
  await release()
  expect([await older, ...(await Promise.all(checks))]).toEqual([{ state: 'done' }, true, true])
  expect([asked(), store.applyActive.value]).toEqual([2, true])
})

// After a switch the store asks again by itself and learns `done`. After a reset it only forgets,
// so the state stays undefined.
it.each([
  ['hh-session-switched', 'done'],
  ['session-reset', undefined],
] as const)('forgets the account before at "%s"', async (event, known) => {
  store.ensureApplyStatusPolling()
  await settle()
  const release = hold({ state: 'running' })
  const check = store.refreshApplyStatusNow()
  await settle()
  // The held request would still say `running`. Only a request sent after the event can bring
  // `done`, which shows whose answer was kept.
  answer = () => ({ state: 'done' })
  bus.notifyServerStateEvent(event)
  expect([store.applyStatus.value, store.applyActive.value, store.applyStatusStale.value]).toEqual([
    null,
    false,
    true,
  ])
  await release()
  expect(await check).toBe(false)
  expect(store.applyStatus.value?.state).toBe(known)
})

it('lets a start be a new one after a run was seen whose answer had been lost', async () => {
  const { api } = await import('@shared/api')
  const start = () => api.startApply({ query: 'vue', target_vacancies: 10 }).catch(() => {})
  calls = fakeService(({ path }) => (path === '/api/apply' ? json({}, 503) : { state: 'running' }))
  await start()
  await start()
  // Seeing a live run settles the starts whose answers were lost. The second start repeats the key
  // of the first, as it may be the same one; the third needs a new key.
  await store.readApplyStatusSnapshot()
  await start()
  const keys = calls
    .filter(({ path }) => path === '/api/apply')
    .map(({ headers }) => headers.get('Idempotency-Key'))
  expect(keys[1]).toBe(keys[0])
  expect(keys[2]).not.toBe(keys[0])
})
