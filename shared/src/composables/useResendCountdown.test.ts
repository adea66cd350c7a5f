/*
 * Checks the countdown on a fake clock: which durations it accepts, how it rounds them, and that
 * late ticks don't prolong the wait.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useResendCountdown } from './useResendCountdown'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

it.each([
  [undefined, 60],
  [-1, 60],
  [Infinity, 60],
  [0, 0],
  [2.5, 3],
])('a wait of %s seconds begins at %d', (duration, seconds) => {
  const { remaining, isReady, start, stop } = useResendCountdown()
  start(duration)
  expect([remaining.value, isReady.value]).toEqual([seconds, seconds === 0])
  stop()
  expect(isReady.value).toBe(true)
})

it('keeps to the clock when the ticks come late, and starts anew from the whole wait', () => {
  const { remaining, isReady, start } = useResendCountdown()
  start(30)
  vi.setSystemTime(Date.now() + 20_000)
  // The clock has jumped without a tick, so the first tick comes after 21 seconds and finds 30 -
  // 21 = 9 left.
  vi.advanceTimersByTime(1000)
  expect(remaining.value).toBe(9)
  start(2)
  vi.advanceTimersByTime(1000)
  expect(remaining.value).toBe(1)
  vi.advanceTimersByTime(1000)
  expect(isReady.value).toBe(true)
  expect(vi.getTimerCount()).toBe(0)
})
