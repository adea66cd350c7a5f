/*
 * Runs the repeat logic on fake time, with questions that fail until a flag is switched, and
 * compares when they were sent with how far the shared counter rose. Pauses and counter outlive a
 * test, so each test uses its own addresses and counts from `before`.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { json } from '../../../test/ui/fakeService'
import { connectionRepeats, followBrokenConnection, recordAnswer } from './brokenConnections'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('asks again for what broke off, ever more rarely, and tells the pages only of an answer', async () => {
  const start = Date.now()
  const seconds: number[] = []
  let isBroken = true
  const ask = () => {
    seconds.push((Date.now() - start) / 1000)
    if (isBroken) return Promise.reject(new TypeError('Failed to fetch'))
    // The answer takes 300 ms, so questions sent together are still under way together.
    return new Promise<Response>((resolve) => setTimeout(() => resolve(json([])), 300))
  }
  const before = connectionRepeats.value
  followBrokenConnection('/radars', ask)
  followBrokenConnection('/radars', ask)
  await vi.advanceTimersByTimeAsync(200_000)
  // The pauses are 3, 6, 12, 24 and 48 s, then 60 at most. The second call above adds no question,
  // since the address is already waiting.
  expect(seconds).toEqual([3, 9, 21, 45, 93, 153])
  expect(connectionRepeats.value).toBe(before)
  isBroken = false
  await vi.advanceTimersByTimeAsync(100_000)
  expect([seconds.length, connectionRepeats.value]).toEqual([7, before + 1])

  // Several addresses that are back together make the pages ask once.
  followBrokenConnection('/limits', ask)
  followBrokenConnection('/resumes', ask)
  await vi.advanceTimersByTimeAsync(3300)
  expect([seconds.length, connectionRepeats.value]).toEqual([9, before + 2])

  // A page has got its answer.
  recordAnswer('/radars')
  // Without `recordAnswer` the pause would still be 60 s, and nothing would be asked within 3.3 s.
  followBrokenConnection('/radars', ask)
  await vi.advanceTimersByTimeAsync(3300)
  expect([seconds.length, connectionRepeats.value]).toEqual([10, before + 3])
})

it('a page that may ask only once more hears of the first answer, however late it is', async () => {
  let isBroken = true
  const ask = () => (isBroken ? Promise.reject(new TypeError('Failed to fetch')) : Promise.resolve(json([])))
  const before = connectionRepeats.value
  const breakOff = () => followBrokenConnection('/recommendations', ask, { once: true })
  breakOff()
  await vi.advanceTimersByTimeAsync(5000)
  isBroken = false
  await vi.advanceTimersByTimeAsync(60_000)
  expect(connectionRepeats.value).toBe(before + 1)
  // No page has recorded an answer, so the address still has its pause and `once` ignores this
  // break.
  breakOff()
  await vi.advanceTimersByTimeAsync(200_000)
  expect(connectionRepeats.value).toBe(before + 1)
})

it('goes on with the latest three searches of a path', async () => {
  const asked: string[] = []
  for (const query of 'abcd') {
    followBrokenConnection(`/market?query=${query}`, () => {
      asked.push(query)
      return Promise.reject(new TypeError('Failed to fetch'))
    })
  }
  await vi.advanceTimersByTimeAsync(9000)
  // The fourth search pushes out the first; the others are asked at 3 s and 9 s.
  expect(asked).toEqual([...'bcdbcd'])
})
