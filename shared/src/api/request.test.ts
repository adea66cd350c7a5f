/*
 * Checks how `request`, `sseRequest` and `fetchJson` build their headers, turn failures into
 * errors, end hung calls and go on asking after an outage. Each test replaces the server with
 * `fakeService`, whose list of calls shows what was really sent. The clock is fake, so limits of
 * many minutes pass at once, and follow-up questions come only when a test advances the time. The
 * base address, token, version and 401 handler are module state, so they are set again before each
 * test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { connectionRepeats, repeatsElsewhere } from '@shared/lib/brokenConnections'
import { fakeService, HUNG, json } from '../../../test/ui/fakeService'
import {
  ApiError,
  createApi,
  fetchJson,
  PAYLOAD_TOO_LARGE_MESSAGE,
  request,
  type RequestOptions,
  setApiBase,
  setClientVersion,
  setUnauthorizedHandler,
  sseRequest,
} from '.'

const HEALTH = '/api/health'
const TIMED_OUT = 'Превышено время ожидания запроса. Проверь соединение и попробуй ещё раз.'
const onUnauthorized = vi.fn()
/**
 * Kept outside the hook because the clock must go on from test to test: the first starts at
 * 3,600,000, the second at 7,200,000.
 */
let now = 0

beforeEach(() => {
  // Each test starts after the pause between two health checks.
  vi.useFakeTimers({ now: (now += 3_600_000) })
  // The slash at the end must not be doubled: `/settings` is expected at `/api/settings`.
  setApiBase('https://zelvora.test/')
  createApi(() => 'Bearer secret')
  // The spaces must not reach the header, which is expected to be `1.2.3`.
  setClientVersion(' 1.2.3 ')
  setUnauthorizedHandler(onUnauthorized)
})
afterEach(() => {
  vi.useRealTimers()
  onUnauthorized.mockReset()
})

/**
 * Resolves to the error of a call. Both handlers go into one `then`, so the second can't catch the
 * `expect.fail` of the first, and a call that succeeds fails the test.
 */
const failure = (call: Promise<unknown>) =>
  call.then(
    () => expect.fail('the call should have failed'),
    (error: unknown) => error,
  )
const goOffline = () => vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)

it('names the client and the user, and lets the caller replace a header', async () => {
  const calls = fakeService((call) =>
    call.path === '/api/stream' ? new Response('data: [DONE]\n\n') : { a: 1 },
  )
  expect(await request('/settings')).toEqual({ a: 1 })
  await sseRequest('/stream')
  // A form must go without a JSON content type, because `fetch` itself adds one with the boundary
  // between the parts.
  await request('/upload', { method: 'POST', body: new FormData() })
  // Header names ignore case, so these lower-case ones replace the usual values instead of being
  // added to them.
  await request('/x', { headers: { authorization: 'Other', 'content-type': 'text/plain' } })
  // The host is the same, but `fetchJson` adds neither the token nor the client headers, hence the
  // empty object below.
  await fetchJson('https://zelvora.test/parser-api/vacancies')

  const sent = calls.map(({ path, headers }) => [
    path,
    Object.fromEntries([...headers].map(([name, value]) => [name.toLowerCase(), value])),
  ])
  const client = { 'x-client-platform': 'desktop', 'x-client-version': '1.2.3' }
  const user = { ...client, authorization: 'Bearer secret' }
  expect(sent).toEqual([
    ['/api/settings', { ...user, 'content-type': 'application/json' }],
    ['/api/stream', user],
    ['/api/upload', user],
    ['/api/x', { ...client, authorization: 'Other', 'content-type': 'text/plain' }],
    ['/parser-api/vacancies', {}],
  ])
})

// `error` lists only the properties to compare. `probes` is the number of health checks expected:
// one for a lost connection or a status from 500, otherwise none.
it.each([
  {
    title: 'a silent 503',
    answer: () => new Response('', { status: 503 }),
    error: {
      status: 503,
      message: 'Ошибка сервера (503). Повтори попытку через минуту, а если не пройдёт — напиши в поддержку.',
      body: null,
    },
    probes: 1,
  },
  {
    title: 'a 404 with a proxy’s page',
    answer: () => new Response('<html>', { status: 404 }),
    error: { status: 404, message: 'Ошибка сервера (404)', body: null },
  },
  {
    title: 'refused fields',
    // The form's part of the location, `body`, is dropped, so the field is called just `query`.
    answer: () => json({ detail: [{ loc: ['body', 'query'], type: 'missing' }] }, 422),
    error: {
      status: 422,
      message: 'Заполни обязательные поля.',
      code: 'validation_error',
      fields: [{ loc: 'query', type: 'missing' }],
    },
  },
  {
    title: 'a step that failed',
    // An empty `detail` counts as missing, so the message comes from `error`, and the code is its
    // part before the colon.
    answer: () => json({ detail: '', error: 'ai_timeout: 60s', stage: 'ai' }, 504),
    error: { status: 504, message: 'ai_timeout: 60s', code: 'ai_timeout', stage: 'ai' },
    probes: 1,
  },
  {
    title: 'a limit without words',
    answer: () => json({}, 429, { 'Retry-After': '30' }),
    error: { status: 429, message: 'Слишком много запросов. Повтори через 30 с.', retryAfter: 30 },
  },
  {
    title: 'an upload that the proxy refused',
    answer: () => new Response('<html>', { status: 413 }),
    error: { status: 413, message: PAYLOAD_TOO_LARGE_MESSAGE },
  },
  {
    title: 'a lost connection',
    answer: () => Promise.reject(new TypeError('fetch failed')),
    error: {
      status: 0,
      network: true,
      message: 'Нет связи с сервером. Проверь интернет и попробуй ещё раз.',
    },
    probes: 1,
  },
])('turns $title into words and machine fields', async ({ answer, error, probes = 0 }) => {
  const calls = fakeService((call) => (call.path === HEALTH ? { status: 'ok' } : answer()))
  const thrown = await failure(request('/x'))
  expect(thrown).toBeInstanceOf(ApiError)
  expect(thrown).toMatchObject(error)
  expect(calls.filter(({ path }) => path === HEALTH)).toHaveLength(probes)
})

it('keeps still while offline', async () => {
  goOffline()
  const calls = fakeService()
  for (const call of [request('/x'), sseRequest('/x'), fetchJson('https://zelvora.test/x')]) {
    expect(await failure(call)).toMatchObject({ status: 0, offline: true, network: true })
  }
  // No health check is sent either, since `probed` passes over offline errors.
  expect(calls).toEqual([])
})

it('a network that goes away during the call is told apart from a server that does', async () => {
  // The network goes away only after the check at the start has passed. `sent` then marks a
  // request that may have reached the server.
  fakeService(() => {
    goOffline()
    return Promise.reject(new TypeError('fetch failed'))
  })
  expect(await failure(request('/x'))).toMatchObject({ offline: true, sent: true, network: true })
})

it.each<{ title: string; options: RequestOptions; cancelAt?: number; ended: number; error: object }>([
  { title: 'the usual limit', options: {}, ended: 30_000, error: { timeout: true, message: TIMED_OUT } },
  { title: 'a limit of its own', options: { timeoutMs: 5000 }, ended: 5000, error: { timeout: true } },
  {
    title: 'its caller',
    options: {},
    cancelAt: 1000,
    ended: 1000,
    error: { aborted: true, message: 'Запрос отменён' },
  },
  {
    title: 'its caller alone',
    options: { timeoutMs: 0 },
    cancelAt: 900_000,
    ended: 900_000,
    error: { aborted: true },
  },
])('a hung call is ended by $title', async ({ options, cancelAt, ended, error }) => {
  const calls = fakeService((call) => (call.path === HEALTH ? { status: 'ok' } : HUNG))
  const caller = new AbortController()
  if (cancelAt) setTimeout(() => caller.abort(), cancelAt)
  const thrown = failure(request('/x', { ...options, signal: caller.signal }))
  const settled = vi.fn()
  void thrown.then(settled)
  // Stops one millisecond early, for example at 29,999 of 30,000, to show that the call isn't
  // ended too soon.
  await vi.advanceTimersByTimeAsync(ended - 1)
  expect(settled).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(await thrown).toMatchObject({ status: 0, ...error })
  // The health check runs only if the server didn't answer.
  expect(calls).toHaveLength(cancelAt ? 1 : 2)
})

it.each([
  [
    'another server',
    (search: string) => fetchJson(`https://zelvora.test/parser-api${search}`),
    repeatsElsewhere,
  ],
  ['the service', (search: string) => request(search), connectionRepeats],
])(
  'lets the pages hear when %s works again after a 503, also if it refuses one search',
  async (_, read, repeats) => {
    let status = 503
    // `path` includes the query, so one search can go on failing with 500 while the other
    // recovers.
    fakeService(({ path }) =>
      path === HEALTH ? { status: 'ok' } : json([], path.endsWith('refused') ? 500 : status),
    )
    const before = repeats.value
    // Each search is followed under its full address. Under a shared one, the refused search could
    // hide that the accepted one works again.
    for (const query of ['refused', 'accepted']) await failure(read(`/market?query=${query}`))
    await vi.advanceTimersByTimeAsync(3000)
    expect(repeats.value).toBe(before)
    status = 200
    await vi.advanceTimersByTimeAsync(6000)
    // One step, not two: only the accepted search has recovered.
    expect(repeats.value).toBe(before + 1)
  },
)

// A limit of 30,000 isn't above the default, so that read is repeated itself. At 90,000 the health
// is asked instead, and only if the body isn't the service's own JSON.
it.each([
  ['a read that failed, itself', '/radars', 30_000, '{"detail":"db"}', '/api/radars'],
  ['a long one that a proxy has answered, by the health', '/vacancies', 90_000, '<html>', HEALTH],
  ['a long one that failed, not at all', '/ai', 90_000, '{"detail":"ai"}', undefined],
])('asks again for %s', async (_, path, timeoutMs, body, asked) => {
  const calls = fakeService((call) =>
    call.path === HEALTH ? { status: 'ok' } : new Response(body, { status: 502 }),
  )
  await failure(request(path, { timeoutMs }))
  await vi.advanceTimersByTimeAsync(1000)
  // Drops the request and the immediate health check, so that `calls[0]` is the first follow-up.
  // The array is emptied in place because the fake service keeps adding to it.
  calls.length = 0
  await vi.advanceTimersByTimeAsync(2000)
  expect(calls[0]?.path).toBe(asked)
})

it('what still fails just after an outage is asked for again soon', async () => {
  let health = 'down'
  let status = 502
  fakeService(({ path }) => (path === HEALTH ? { status: health } : json({}, status)))
  await failure(request('/limits'))
  await vi.advanceTimersByTimeAsync(60_000)
  health = 'ok'
  await vi.advanceTimersByTimeAsync(10_000)
  // The health is good again, but this read still gets a 502.
  await failure(request('/limits'))
  status = 200
  // Read only now, so that signals from the first 70 seconds don't count.
  const before = connectionRepeats.value
  await vi.advanceTimersByTimeAsync(3000)
  expect(connectionRepeats.value).toBe(before + 1)
})

it('a stream may go on for longer than the wait for its headers', async () => {
  const slowStream = () =>
    new Response(
      new ReadableStream({
        start(controller) {
          setTimeout(() => {
            controller.enqueue(new TextEncoder().encode('{"late":true}'))
            controller.close()
          }, 400_000)
        },
      }),
    )
  fakeService((call) => (call.path === HEALTH ? { status: 'ok' } : slowStream()))
  // Resolves at the headers and stops the timer there. If the timer ran on, it would abort the
  // body, which ends only after 400 seconds.
  const stream = await sseRequest('/roast')
  const text = stream.text()
  await vi.advanceTimersByTimeAsync(400_000)
  expect(await text).toBe('{"late":true}')
})

it('hands a 401 to the session, unless the call must not end it', async () => {
  fakeService(() => json({ detail: 'Войди заново' }, 401))
  const spared = await failure(request('/track', { no401Redirect: true }))
  expect(spared).toMatchObject({ status: 401, message: 'Войди заново' })
  expect(onUnauthorized).not.toHaveBeenCalled()

  // These get the error that `handle401` returns, which isn't an `ApiError`, so `probed` starts no
  // health check for it.
  for (const call of [request('/x'), sseRequest('/x')]) {
    const refused = await failure(call)
    expect(refused).not.toBeInstanceOf(ApiError)
    expect(refused).toMatchObject({ message: 'Войди заново' })
  }
  // Once for each refused call. The spared one adds nothing.
  expect(onUnauthorized).toHaveBeenCalledTimes(2)
})
