/*
 * Runs the sign-in controller against a fake server on a fake clock, so that waits of seconds pass
 * at once and polls fall on exact milliseconds. `setUp` builds the controller with mocks for
 * everything it reaches outside itself, and a test overrides the mock whose failure it needs.
 * `start` returns before the first poll, so tests advance the clock afterwards and then look at
 * `onEvent`.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { DeviceLoginController } from './DeviceLoginController'
import { parseSession } from './deviceSession'

/**
 * With these values a flow polls 2, 4, 6, 8 and 10 seconds after its start. The times in the tests
 * below depend on that.
 */
const START = {
  device_code: 'device',
  user_code: 'ABCD',
  verification_url: 'https://service.example/confirm',
  interval: 2,
  expires_in: 10,
}

beforeEach(() => {
  // Must run before `setUp`, which takes `Date.now` from the clock that is installed at that
  // moment. Vitest calls the returned function after each test.
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

/** A controller on a fake server; `tokens` are its answers to the polls, the last one repeated. */
function setUp(...tokens: object[]) {
  const start = vi.fn(() => Response.json(START))
  // Builds a new response for each poll, because a response body can be read only once.
  const poll = vi.fn(() => Response.json(tokens.length > 1 ? tokens.shift() : tokens[0]))
  const http = vi.fn((url: unknown) =>
    Promise.resolve(String(url).endsWith('/device/start') ? start() : poll()),
  )
  const outer = {
    openExternal: vi.fn(() => Promise.resolve()),
    pushToken: vi.fn<(jwt: string) => Promise<void>>(() => Promise.resolve()),
    clearSidecarToken: vi.fn(() => Promise.resolve()),
    getSavedToken: vi.fn<() => Promise<string | null>>(() => Promise.resolve(null)),
    saveToken: vi.fn(() => Promise.resolve()),
    onEvent: vi.fn(),
  }
  const controller = new DeviceLoginController({
    apiOrigin: 'https://service.example',
    http: http,
    headers: {},
    sleep: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
    now: Date.now,
    ...outer,
  })
  return { controller, start, poll, ...outer }
}

it('opens the confirmation page, then hands the token to the sidecar before it is stored', async () => {
  const test = setUp({ status: 'pending' }, { status: 'approved', token: 'jwt' })
  expect(await test.controller.start()).toEqual({
    mode: 'device',
    userCode: 'ABCD',
    verificationUrl: START.verification_url,
  })
  expect(test.openExternal).toHaveBeenCalledWith(START.verification_url)
  // The first poll, at 2 seconds, is pending, and the second, at 4 seconds, brings the token.
  await vi.advanceTimersByTimeAsync(4000)
  expect(test.pushToken).toHaveBeenCalledWith('jwt')
  expect(test.saveToken).toHaveBeenCalledWith('jwt')
  expect(test.pushToken.mock.invocationCallOrder[0]).toBeLessThan(test.saveToken.mock.invocationCallOrder[0]!)
  expect(test.onEvent.mock.calls).toEqual([[{ phase: 'success' }]])
})

it.each([
  [404, 'legacy'],
  [503, 'legacy'],
  [429, 'Сервер отклонил запрос входа (429)'],
])('answers a start refused with %i by %j', async (status, outcome) => {
  const { controller, start } = setUp()
  start.mockReturnValue(new Response(null, { status }))
  const answer = await controller.start().then(
    ({ mode }) => mode,
    (error: Error) => error.message,
  )
  expect(answer).toBe(outcome)
})

// An interval of 0 or a missing lifetime gets a default, while 0.5 is raised to 1 second. An
// answer without a usable code gives null, which `start` turns into the legacy mode.
it.each([
  [
    { ...START, interval: 0, expires_in: undefined },
    { interval: 2, expiresIn: 600 },
  ],
  [
    { ...START, interval: 0.5 },
    { interval: 1, expiresIn: 10 },
  ],
  [{ ...START, user_code: '' }, null],
  ['text', null],
])('reads the start answer %j', (answer, session) => {
  const parsed = parseSession(answer)
  if (session) expect(parsed).toMatchObject(session)
  else expect(parsed).toBeNull()
})

it('fails without polling when no browser opens', async () => {
  const { controller, openExternal, poll } = setUp({ status: 'pending' })
  openExternal.mockRejectedValue(new Error('no browser'))
  await expect(controller.start()).rejects.toThrow('no browser')
  // Well past the 10 second lifetime, so a poll that had been started would have shown up.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(poll).not.toHaveBeenCalled()
})

// In the second case the poll at 10 seconds still runs. Its answer doesn't end the loop, but the
// deadline is then reached.
it.each([
  ['the server says so', { status: 'expired' }, 2000],
  ['its time is over, whatever the polls answer', { status: 'slow_down' }, 10_000],
])('expires when %s', async (_when, answer, after) => {
  const { controller, onEvent } = setUp(answer)
  await controller.start()
  await vi.advanceTimersByTimeAsync(after - 1)
  expect(onEvent).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(onEvent.mock.calls).toEqual([[{ phase: 'expired' }]])
})

it('ends an older flow without a word, and stores nothing after a cancel', async () => {
  const { controller, poll, onEvent, saveToken } = setUp({ status: 'approved', token: 'jwt' })
  await controller.start()
  await vi.advanceTimersByTimeAsync(1000)
  await controller.start()
  // The clock is now at 2.5 seconds. The older flow woke at 2 and left without polling, and the
  // newer one is due at 3, after the cancel.
  await vi.advanceTimersByTimeAsync(1500)
  expect(poll).not.toHaveBeenCalled()
  controller.cancel()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(poll).not.toHaveBeenCalled()
  expect(onEvent).not.toHaveBeenCalled()
  expect(saveToken).not.toHaveBeenCalled()
})

it('opens no page for a start that a newer one has replaced', async () => {
  const { controller, openExternal } = setUp({ status: 'pending' })
  // The expectation is attached before the next await, so the rejection is handled when it comes.
  // The second `start` replaces the flow while the first still waits for its response.
  const older = expect(controller.start()).rejects.toThrow('начат новый вход')
  await controller.start()
  await older
  expect(openExternal).toHaveBeenCalledOnce()
})

it.each([
  ['sidecar 409: {"detail":"tasks_unfinished"}', 'Сначала заверши или отмени задачи'],
  ['sidecar_unavailable', 'Локальный движок не принял вход'],
])('says why the sidecar refused with %s', async (refusal, message) => {
  const { controller, pushToken, saveToken, onEvent } = setUp({ status: 'approved', token: 'jwt' })
  pushToken.mockRejectedValue(new Error(refusal))
  await controller.start()
  await vi.advanceTimersByTimeAsync(2000)
  expect(onEvent).toHaveBeenCalledWith({ phase: 'error', message: expect.stringContaining(message) })
  expect(saveToken).not.toHaveBeenCalled()
})

// By then the sidecar already holds the new token. An earlier token is pushed again, and without
// one the sidecar is cleared.
it.each([null, 'jwt-old'])('gives the sidecar back its token (%s) when storing fails', async (saved) => {
  const test = setUp({ status: 'approved', token: 'jwt' })
  test.getSavedToken.mockResolvedValue(saved)
  test.saveToken.mockRejectedValue(new Error('auth_session_changed'))
  await test.controller.start()
  await vi.advanceTimersByTimeAsync(2000)
  if (saved) expect(test.pushToken).toHaveBeenLastCalledWith(saved)
  else expect(test.clearSidecarToken).toHaveBeenCalledOnce()
  expect(test.onEvent.mock.calls).toEqual([
    [{ phase: 'error', message: 'Не удалось подтвердить вход. Попробуй ещё раз.' }],
  ])
})
