/*
 * Checks, with faked time, that a server that hangs leads to an error after ten seconds and
 * doesn't block the next attempt.
 */
import { expect, it, vi } from 'vitest'
import { fakeService, HUNG } from '../../../test/ui/fakeService'
import { requireHhAccount } from './requireHhAccount'

it('gives up a server that hangs, and asks it anew the next time', async () => {
  vi.useFakeTimers()
  let isHanging = true
  fakeService(() => (isHanging ? HUNG : { hh_session_id: 7, filters: {} }))
  // The expectation is attached before the time advances; otherwise the promise would reject with
  // nobody handling it.
  const refused = expect(requireHhAccount(7)).rejects.toThrow('Сервер не отвечает')
  await vi.advanceTimersByTimeAsync(10_000)
  await refused
  isHanging = false
  await requireHhAccount(7)
})
