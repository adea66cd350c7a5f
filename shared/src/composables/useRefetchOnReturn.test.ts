/*
 * Drives the composable with a fake clock and a mocked `visibilityState`, so that each absence has
 * an exact length to compare with the default minimum of 15 seconds.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { useRefetchOnReturn } from './useRefetchOnReturn'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
})

it('refreshes after a long absence only', () => {
  const refetch = vi.fn()
  const scope = effectScope()
  scope.run(() => useRefetchOnReturn(refetch))
  const visibility = vi.spyOn(document, 'visibilityState', 'get')
  const leaveFor = (ms: number) => {
    for (const state of ['hidden', 'visible'] as const) {
      visibility.mockReturnValue(state)
      document.dispatchEvent(new Event('visibilitychange'))
      if (state === 'hidden') vi.advanceTimersByTime(ms)
    }
  }
  leaveFor(10_000)
  expect(refetch).not.toHaveBeenCalled()
  leaveFor(20_000)
  expect(refetch).toHaveBeenCalledOnce()
  // Disposing the scope removes the listener, so an absence that was long enough before no longer
  // counts.
  scope.stop()
  leaveFor(20_000)
  expect(refetch).toHaveBeenCalledOnce()
})
