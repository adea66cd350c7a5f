/*
 * Tests the health check of the service with a fake server and a fake clock. A failed check sets
 * the verdict to down and starts repeated checks, which end once the service answers well. The
 * module keeps its verdict and timers between tests, so the setup and the cleanup must bring it
 * back to a known state. The later tests cover what changes the rhythm: a hidden page, a lost
 * network and leaving the page.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeService, HUNG, json, type RecordedCall } from '../../../test/ui/fakeService'
import {
  checkServiceAvailability,
  recheckServiceAfterReconnect,
  serviceSilent,
  serviceUnavailable,
} from './serviceAvailability'

const URL = 'https://zelvora.test/api/health'
const HEALTHY = { status: 'ok' }
let answer: () => object | Promise<object>
let calls: RecordedCall[]
let now = 0

beforeEach(() => {
  // Each test starts an hour after the start of the one before, so times that the module remembers
  // lie in the past.
  vi.useFakeTimers({ now: (now += 3_600_000) })
  answer = () => ({ status: 'degraded' })
  calls = fakeService(() => answer())
})
afterEach(async () => {
  // Comes first, so that a mocked hidden page or lost network can't hold up the checks that
  // follow.
  vi.restoreAllMocks()
  answer = () => HEALTHY
  // Gives the repeated checks time to find a healthy service and stop; this needs the fake timers,
  // which are therefore removed last.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(serviceUnavailable.value).toBe(false)
  vi.useRealTimers()
})

const fire = (type: string) => window.dispatchEvent(new Event(type))

it.each([
  ['says that it isn’t well', () => ({ status: 'starting' })],
  ['fails', () => json(HEALTHY, 503)],
  ['answers with a page', () => new Response('<html>')],
  ['says nothing for four seconds', () => HUNG],
])('the service counts as down when it %s, until it is back', async (_title, down) => {
  answer = down
  // Three checks at the same time must share one request.
  const checks = [1, 2, 3].map(() => checkServiceAvailability(URL))
  // Needed for the silent service, which counts as down only after four seconds.
  await vi.advanceTimersByTimeAsync(4000)
  await Promise.all(checks)
  expect(serviceUnavailable.value).toBe(true)
  expect(calls).toHaveLength(1)
  // While the service is down, a further check sends nothing: the repeated checks are already
  // taking care of it.
  await checkServiceAvailability(URL)
  expect(calls).toHaveLength(1)

  answer = () => HEALTHY
  await vi.advanceTimersByTimeAsync(10_000)
  expect(calls).toHaveLength(2)
  expect(serviceUnavailable.value).toBe(false)
  // Once the service is back, the repetition must end, so a minute adds no request.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(calls).toHaveLength(2)
})

it.each([7, 3600])(
  'sees the service return although the clock has been put back by %i s',
  async (seconds) => {
    await checkServiceAvailability(URL)
    // Moves only the date; timers that are already set still fire after their full time. A wait
    // measured by the date alone would last longer by the time put back.
    vi.setSystemTime(now - seconds * 1000)
    answer = () => HEALTHY
    await vi.advanceTimersByTimeAsync(10_000)
    expect(serviceUnavailable.value).toBe(false)
  },
)

it('notices a connection that breaks right after a good check, and sees it return', async () => {
  answer = () => HEALTHY
  await checkServiceAvailability(URL)
  answer = () => Promise.reject(new TypeError('Failed to fetch'))
  // The good check just before must not keep this one from noticing the break.
  await checkServiceAvailability(URL)
  await vi.advanceTimersByTimeAsync(5000)
  expect([serviceUnavailable.value, serviceSilent.value]).toEqual([true, true])
  answer = () => HEALTHY
  await vi.advanceTimersByTimeAsync(10_000)
  expect(serviceUnavailable.value).toBe(false)
})

it('asks more rarely while nobody looks', async () => {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  await checkServiceAvailability(URL)
  // A visible page asks again within 10 seconds, a hidden one only after 30.
  await vi.advanceTimersByTimeAsync(29_000)
  expect(calls).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(1000)
  expect(calls).toHaveLength(2)
})

it('leaves the verdict alone while offline and asks at once when the network is back', async () => {
  await checkServiceAvailability(URL)
  const online = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(calls).toHaveLength(1)
  expect(serviceUnavailable.value).toBe(true)

  online.mockReturnValue(true)
  answer = () => HEALTHY
  recheckServiceAfterReconnect()
  // No time passes here, so the request must have gone out at once and not with the next
  // repetition.
  await vi.advanceTimersByTimeAsync(0)
  expect(serviceUnavailable.value).toBe(false)
})

it('stops when the page is left, and goes on if it still stands a second later', async () => {
  await checkServiceAvailability(URL)
  fire('beforeunload')
  // After `pagehide` the page is really gone, so the checks rest until `pageshow`.
  fire('pagehide')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(calls).toHaveLength(1)
  fire('pageshow')
  await vi.advanceTimersByTimeAsync(0)
  expect(calls).toHaveLength(2)

  // The third request stays open, so that leaving the page has something to abort.
  answer = () => HUNG
  await vi.advanceTimersByTimeAsync(10_000)
  // Without a `pagehide` after it, the user may have chosen to stay, so the checks go on a second
  // later.
  fire('beforeunload')
  expect(calls[2]?.init.signal?.aborted).toBe(true)
  answer = () => HEALTHY
  await vi.advanceTimersByTimeAsync(1000)
  expect(serviceUnavailable.value).toBe(false)
})
