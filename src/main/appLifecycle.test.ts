/*
 * Drives the lifecycle with a fake window and a fake sidecar whose start fails and whose stop
 * stays pending until the test settles it. That pending stop lets the tests look at the time
 * between the first request to quit and the real end.
 */
import { expect, it, vi } from 'vitest'
import type { SidecarState } from '../bridge/channels'
import { createAppLifecycle } from './appLifecycle'
import type { ShellWindow } from './shell/types'
import { deferred } from './testing/deferred'

function setUp(platform: NodeJS.Platform = 'linux') {
  const window = {
    isDestroyed: vi.fn(() => false),
    // Minimized, so that `showMainWindow` has to restore the window before it shows it.
    isMinimized: () => true,
    restore: vi.fn(),
    show: vi.fn(),
    focus: vi.fn(),
    send: vi.fn(),
  }
  const stopped = deferred()
  const sidecar = {
    state: 'failed' as SidecarState,
    start: vi.fn(() => Promise.reject(new Error('ENOENT'))),
    stopAndWait: vi.fn(() => stopped.promise),
  }
  const outer = { createWindow: vi.fn(), quit: vi.fn(), releaseLock: vi.fn(), log: vi.fn() }
  const lifecycle = createAppLifecycle({
    platform,
    getWindow: () => window as unknown as ShellWindow,
    isReady: () => true,
    getSidecar: () => sidecar,
    ...outer,
  })
  return { lifecycle, window, sidecar, stopped, ...outer }
}

it('brings the window forward, and tries a sidecar again that gave up', async () => {
  const { lifecycle, window, sidecar, log, createWindow } = setUp()
  expect(lifecycle.showMainWindow()).toBe(window)
  expect(window.restore).toHaveBeenCalled()
  expect(window.focus).toHaveBeenCalled()
  await vi.waitFor(() => expect(log).toHaveBeenCalledWith('[sidecar] повторный запуск не удался: ENOENT'))

  sidecar.state = 'ready'
  // A destroyed window counts as none, so a new one is created and null is returned. The sidecar
  // is ready by now, which keeps the number of starts at one.
  window.isDestroyed.mockReturnValue(true)
  expect(lifecycle.showMainWindow()).toBeNull()
  expect(createWindow).toHaveBeenCalledOnce()
  expect(sidecar.start).toHaveBeenCalledOnce()
  expect(lifecycle.send('desktop:update-event', {})).toBe(false)
})

it('holds every quit until the sidecar has ended, and starts nothing meanwhile', async () => {
  const { lifecycle, sidecar, stopped, quit, releaseLock } = setUp()
  // Uses a new event for each request, so the result tells whether this very quit was held back.
  const ask = () => {
    const event = { preventDefault: vi.fn() }
    lifecycle.onWillQuit(event)
    return event.preventDefault.mock.calls.length > 0
  }
  // Releases the lock ahead of the quit. `onWillQuit` tries to release it again, but the lifecycle
  // passes that on just once.
  lifecycle.onBeforeQuitForUpdate()
  expect([ask(), ask()]).toEqual([true, true])
  expect(lifecycle.showMainWindow()).toBeNull()
  expect(sidecar.stopAndWait).toHaveBeenCalledOnce()
  expect(sidecar.start).not.toHaveBeenCalled()
  expect(releaseLock).toHaveBeenCalledOnce()
  expect(quit).not.toHaveBeenCalled()

  // A stop that fails must not keep the application open: the error is logged and the phase still
  // becomes `done`. `quit` is called through `setImmediate`, hence the wait.
  stopped.reject(new Error('stuck'))
  await vi.waitFor(() => expect(quit).toHaveBeenCalledOnce())
  expect(ask()).toBe(false)
})

it.each([
  ['linux', 1],
  ['darwin', 0],
] as const)('on %s quits %i times when its last window closes', (platform, times) => {
  const { lifecycle, quit } = setUp(platform)
  lifecycle.onWindowAllClosed()
  expect(quit).toHaveBeenCalledTimes(times)
})
