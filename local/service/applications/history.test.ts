/*
 * Checks that repeating failed applications comes to an end, with the service's clock moved on
 * between the rounds.
 */
import { afterEach, expect, it } from 'vitest'
import { startTestService, type TestService } from '../testing/callService'

let service: TestService
afterEach(() => service.close())

it('repeats failed applications until each has succeeded, and then no more', async () => {
  service = await startTestService()
  const counts: unknown[] = []
  // Stops after nine rounds even if 'no_errors' never comes.
  for (let hour = 1; counts.at(-1) !== 'no_errors' && hour < 10; hour++) {
    const { body } = await service.call('POST /api/applications/retry-errors')
    counts.push(body.count ?? body.error)
    await service.control('/set', { clockOffsetMs: hour * 60 * 60_000 })
  }
  const first = Number(counts[0])
  // Makes sure that at least one fails again: of 30, two do, and of those two none.
  expect(first).toBeGreaterThan(20)
  // One in fifteen fails again.
  expect(counts).toEqual([first, Math.floor(first / 15), 'no_errors'])
})
