/*
 * Checks when a broken page is reloaded at once, when the user is asked first and when nothing
 * happens. The tests set the clock by hand and replace the reloads and the question with mocks, so
 * the limit of three reloads in 60 seconds can be tested without waiting.
 */
import { expect, it, vi } from 'vitest'
import { createRendererRecovery } from './rendererRecovery'

function setUp() {
  const clock = { time: 0 }
  const outer = {
    reload: vi.fn(),
    loadFresh: vi.fn(),
    ask: vi.fn(() => Promise.resolve(false)),
    log: vi.fn(),
  }
  const recovery = createRendererRecovery({ now: () => clock.time, ...outer })
  return { clock, recovery, ...outer }
}

it('reloads a crashed page three times a minute, then asks', async () => {
  const { clock, recovery, reload, ask, log } = setUp()
  const crash = (time: number) => {
    clock.time = time
    void recovery.onRenderProcessGone({ reason: 'crashed' })
  }
  for (const time of [0, 10, 20]) crash(time)
  expect(reload).toHaveBeenCalledTimes(3)
  expect(log).toHaveBeenCalledWith('[renderer] процесс завершился: reason=crashed exitCode=?')
  // The reloads at 0, 10 and 20 are all less than 60,000 ms old, so the limit is reached.
  crash(59_999)
  expect(reload).toHaveBeenCalledTimes(3)
  expect(ask).toHaveBeenCalledExactlyOnceWith('crashed')

  ask.mockResolvedValueOnce(true)
  crash(59_999)
  // The reload now follows the user's answer, which arrives asynchronously. Automatic reloads
  // happen within the call itself.
  await vi.waitFor(() => expect(reload).toHaveBeenCalledTimes(4))
  // The reload at 0 is now exactly 60,000 ms old and no longer counts. The one the user agreed to
  // was never counted, so only two remain and the page reloads without a question.
  crash(60_000)
  expect(reload).toHaveBeenCalledTimes(5)
})

it('ignores ends and failures that are none', () => {
  const { recovery, reload, loadFresh } = setUp()
  void recovery.onRenderProcessGone({ reason: 'clean-exit' })
  recovery.onDidFailLoad(-3, 'ABORTED', 'file:///index.html', true)
  recovery.onDidFailLoad(-6, 'NOT_FOUND', 'file:///frame.html', false)
  expect(reload).not.toHaveBeenCalled()
  recovery.onDidFailLoad(-6, 'NOT_FOUND', 'file:///index.html', true)
  expect(loadFresh).toHaveBeenCalledOnce()
})

it('never reloads a hanging page without asking, and survives a question that cannot be shown', async () => {
  const { recovery, reload, ask } = setUp()
  // The first question fails and the second gets the mock's usual false. Both must count as a no.
  ask.mockRejectedValueOnce(new Error('no display'))
  await recovery.onUnresponsive()
  await recovery.onUnresponsive()
  expect(reload).not.toHaveBeenCalled()
  ask.mockResolvedValueOnce(true)
  await recovery.onUnresponsive()
  expect(reload).toHaveBeenCalledOnce()
})
