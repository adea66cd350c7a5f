/*
 * Checks the hang alarm with fake timers and a ping that stays open until a test calls its entry
 * in `answers`.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { HangWatch } from './HangWatch'

let answers: (() => void)[]
const onHang = vi.fn()
let watch: HangWatch

beforeEach(() => {
  vi.useFakeTimers()
  answers = []
  onHang.mockReset()
  watch = new HangWatch(() => new Promise<void>((resolve) => answers.push(resolve)), onHang)
  watch.start()
})

afterEach(() => {
  watch.stop()
  vi.useRealTimers()
})

it('notices a page that has kept silent for a while, and again when it stays so', async () => {
  // The tick at 5 s sends the ping, those at 10 and 15 s count two misses, and the one at 20 s
  // counts the third.
  await vi.advanceTimersByTimeAsync(15_000)
  expect(onHang).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(5000)
  expect(onHang).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(15_000)
  expect(onHang).toHaveBeenCalledTimes(2)
})

it('lets a slow page off, and one whose question is open', async () => {
  await vi.advanceTimersByTimeAsync(15_000)
  answers[0]?.()
  await vi.advanceTimersByTimeAsync(10_000)
  const goOn = watch.pause()
  await vi.advanceTimersByTimeAsync(60_000)
  // Resuming clears the miss counted before the pause. Otherwise the next two ticks would already
  // make three.
  goOn()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(onHang).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(5000)
  expect(onHang).toHaveBeenCalledTimes(1)
})
