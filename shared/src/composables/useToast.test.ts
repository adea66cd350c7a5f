/*
 * Runs the toast queue on fake timers and reads the visible messages as one string, oldest first.
 * The queue is module state that the tests share, so each must end with it empty and not held.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { holdToasts, useToast, useToastState } from './useToast'

const { success, error, info } = useToast()
const { toasts, isHeld, dismiss, pauseAll, resumeAll } = useToastState()
const shown = () => toasts.value.map(({ message }) => message).join()

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  vi.runAllTimers()
  vi.useRealTimers()
})

it('keeps the newest three and lets each go in its time', () => {
  for (const message of ['a', 'b', 'c']) success(message)
  error('d', { duration: 9000 })
  expect(shown()).toBe('b,c,d')
  vi.advanceTimersByTime(3500)
  expect(shown()).toBe('d')
  // 3500 + 5500 reaches the 9000 ms of 'd'.
  vi.advanceTimersByTime(5500)
  expect(shown()).toBe('')
})

it('stops the time while paused, also for toasts that come meanwhile', () => {
  success('a')
  vi.advanceTimersByTime(1000)
  pauseAll()
  info('b')
  vi.advanceTimersByTime(10_000)
  expect(shown()).toBe('a,b')
  resumeAll()
  // 'a' had 3500 - 1000 = 2500 ms left, while 'b' came during the pause and still has 1000 of its
  // 3500.
  vi.advanceTimersByTime(2500)
  expect(shown()).toBe('b')
  vi.advanceTimersByTime(1000)
  expect(shown()).toBe('')
})

it('ends the pause with the last toast', () => {
  const id = success('a')
  pauseAll()
  // Removing the last toast resets the pause; otherwise 'b' would never get a timer.
  dismiss(id)
  success('b')
  vi.advanceTimersByTime(3500)
  expect(shown()).toBe('')
})

it('keeps the time of toasts that wait for dialogs to close, also when the user comes back to the window', () => {
  success('a')
  vi.advanceTimersByTime(1000)
  const release = [holdToasts(), holdToasts()]
  info('b')
  pauseAll()
  resumeAll()
  // One of two holds remains, so time still stands.
  release[0]?.()
  vi.advanceTimersByTime(10_000)
  expect([shown(), isHeld.value]).toEqual(['a,b', true])
  release[1]?.()
  vi.advanceTimersByTime(2500)
  expect([shown(), isHeld.value]).toEqual(['b', false])
})
