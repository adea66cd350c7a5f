/*
 * Tests the shared queries through a fake server that numbers its answers, so a value tells which
 * request it came from. Fake time decides when an answer goes stale, and answers held back let an
 * event fall in the middle of a read. Together the tests show the difference between an
 * invalidation, which keeps the old data, and a reset, which drops it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { interfaceLanguage } from '@shared/i18n'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import { dashboardQuery, modelsQuery, resumesQuery, settingsQuery } from './serverQueries'
import { resetServerQueries } from './serverQuery'
import { notifyServerStateEvent } from './serverStateBus'

let calls: RecordedCall[]
let answer: () => object | Promise<object>

beforeEach(() => {
  vi.useFakeTimers()
  resetServerQueries()
  let number = 0
  answer = () => ({ number: ++number })
  // Health checks get an answer of their own, so that they don't use up a number.
  calls = fakeService((call) => (call.path === '/api/health' ? { status: 'ok' } : answer()))
})
afterEach(() => void vi.useRealTimers())

/** Holds the next answer back until the returned function is called. */
function held(value: object): () => void {
  let release = () => {}
  const wait = new Promise<object>((resolve) => {
    release = () => resolve(value)
  })
  answer = () => wait
  return release
}

it('one request serves everybody for a while', async () => {
  // The second call joins the request of the first, hence the very same object.
  const [a, b] = await Promise.all([dashboardQuery.ensure(), dashboardQuery.ensure()])
  expect(a).toBe(b)
  // An answer is fresh while its age is below 15,000 ms: at 14,999 it is still served, and one
  // millisecond later a new request goes out.
  vi.advanceTimersByTime(14_999)
  expect(await dashboardQuery.ensure()).toBe(a)
  expect(calls).toHaveLength(1)
  vi.advanceTimersByTime(1)
  expect(await dashboardQuery.ensure()).toEqual({ number: 2 })
  // `refresh` doesn't look at the age, so it asks again right after answer 2.
  expect(await dashboardQuery.refresh()).toEqual({ number: 3 })
})

it('a change during a read makes its answer stale, not lost', async () => {
  const release = held({ filters: {}, version: 'old' })
  const read = settingsQuery.ensure()
  // The event arrives while the read is under way: its answer is still stored, but without a fetch
  // time, so the next `ensure` asks again.
  notifyServerStateEvent('settings-mutated')
  release()
  await read
  expect(settingsQuery.data.value).toEqual({ filters: {}, version: 'old' })
  answer = () => ({ filters: {}, version: 'new' })
  expect(await settingsQuery.ensure()).toEqual({ filters: {}, version: 'new' })
})

it.each(['session-reset', 'hh-session-switched'] as const)(
  'after "%s" no late answer brings back what belonged to the scope before',
  async (event) => {
    // Fills two other queries first, to show that the event empties them as well.
    await Promise.all([modelsQuery.ensure(), resumesQuery.ensure()])
    const release = held({ filters: {}, interface_language: 'en' })
    const read = settingsQuery.ensure()
    notifyServerStateEvent(event)
    expect([modelsQuery.data.value, resumesQuery.data.value]).toEqual([null, null])
    const theirs = { filters: {}, owner: 'new' }
    answer = () => theirs
    const next = settingsQuery.ensure()
    // The old answer arrives only after the next read has begun, so it could overwrite the new
    // owner's data if the reset didn't make it count as outdated.
    release()
    // After a switch the user is the same, and the late reader gets the settings of the new account.
    expect(await read).toEqual(
      event === 'hh-session-switched' ? theirs : { filters: {}, interface_language: 'en' },
    )
    await next
    // Lets work that nobody awaits finish, such as setting the interface language.
    await vi.advanceTimersByTimeAsync(0)
    expect(settingsQuery.data.value).toEqual(theirs)
    // The late answer asked for 'en', which must not reach the new scope.
    expect(interfaceLanguage.value).toBe('ru')
  },
)

it('a failed read keeps the old answer and is tried again', async () => {
  await modelsQuery.ensure()
  notifyServerStateEvent('llm-provider-mutated')
  const answerWell = answer
  answer = () => json({}, 500)
  // The event made the cached answer stale, so `ensure` sends a request; `refresh` joins it, and
  // both fail.
  const reads = await Promise.allSettled([modelsQuery.ensure(), modelsQuery.refresh()])
  expect(reads.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  expect(modelsQuery.data.value).toEqual({ number: 1 })
  answer = answerWell
  // The failure left no fetch time and no request behind, so this call asks again. The failed
  // answer took no number, hence 2.
  expect(await modelsQuery.ensure()).toEqual({ number: 2 })
})
