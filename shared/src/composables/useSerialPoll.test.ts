/*
 * Drives `useSerialPoll` on fake time that starts at 0, so that the start times of polls are plain
 * numbers. `pollOf` scripts the results and records start times, signals and calls of `onStop`.
 * Once the script is used up, polls return false and the loop runs on until something else ends
 * it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { type SerialPollOptions, useSerialPoll } from './useSerialPoll'

beforeEach(() => void vi.useFakeTimers({ now: 0 }))
afterEach(() => void vi.useRealTimers())

/** Starts a loop whose polls take `duration` and return or throw the `results`. Records their start times. */
function pollOf(results: (boolean | Error)[], options: Partial<SerialPollOptions> = {}, duration = 0) {
  const starts: number[] = []
  const signals: AbortSignal[] = []
  const onStop = vi.fn()
  const tick = async (signal: AbortSignal) => {
    starts.push(Date.now())
    signals.push(signal)
    const result = results[starts.length - 1] ?? false
    if (duration) await new Promise((resolve) => setTimeout(resolve, duration))
    if (result instanceof Error) throw result
    return result
  }
  // With `random` at 0, the delay after a failure is exactly half its step: 500 instead of 1000
  // after the first.
  const poll = useSerialPoll(tick, { intervalMs: 2000, random: () => 0, onStop, ...options })
  return { ...poll, starts, signals, onStop }
}

it('starts the next poll only after the last has ended', async () => {
  const { start, stop, starts } = pollOf([], {}, 5000)
  start()
  start()
  await vi.advanceTimersByTimeAsync(15_000)
  expect(starts).toEqual([0, 7000, 14_000])
  stop()
})

it('backs off after failures, forgets them after a success and gives up after five in a row', async () => {
  const fail = new Error('503')
  const { start, starts, onStop, stopReason } = pollOf([fail, fail, false, fail, fail, fail, fail, fail])
  start()
  await vi.runAllTimersAsync()
  // Pauses before each start. The success after two failures brings the normal 2000 and resets the
  // count, so the next failure waits 500 again. The fifth failure in a row starts no further poll.
  expect(starts.map((at, i) => at - (starts[i - 1] ?? 0))).toEqual([
    0, 500, 1000, 2000, 500, 1000, 2000, 4000,
  ])
  expect(onStop.mock.calls).toEqual([['failed']])
  expect(stopReason.value).toBe('failed')
})

it.each([
  ['done', [false, true]],
  ['deadline', [false, false]],
])('looks at the deadline only after a tick: %s', async (reason, results) => {
  // The first poll ends at 600, before the deadline of 2500, so a second runs from 2600 to 3200.
  // Its result is looked at before the clock: true ends the loop as 'done', false as 'deadline'.
  const { start, onStop, starts } = pollOf(results, { deadlineMs: 1500 + 1000 }, 600)
  start()
  await vi.runAllTimersAsync()
  expect(starts).toHaveLength(2)
  expect(onStop.mock.calls).toEqual([[reason]])
})

it('drops what a stopped loop still had in flight', async () => {
  const onError = vi.fn()
  const { start, stop, signals, consecutiveErrors, onStop } = pollOf([new Error('late')], { onError }, 1000)
  start()
  await vi.advanceTimersByTimeAsync(500)
  stop()
  // The new loop is active when the old poll throws at 1000, so only the generation number tells
  // that the error is stale.
  start()
  expect(signals[0]?.aborted).toBe(true)
  await vi.advanceTimersByTimeAsync(1000)
  expect(signals).toHaveLength(2)
  expect(onError).not.toHaveBeenCalled()
  expect(consecutiveErrors.value).toBe(0)
  expect(onStop.mock.calls).toEqual([['manual']])
  stop()
})

it('ends with its scope', () => {
  const scope = effectScope()
  const poll = scope.run(() => pollOf([]))
  poll?.start()
  scope.stop()
  expect(poll?.stopReason.value).toBe('disposed')
})
