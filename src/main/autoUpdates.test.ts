/*
 * Feeds update events into `AutoUpdates` through an event emitter and compares the phases that a
 * subscriber receives. Timers are fake, so hours between checks and the 30 seconds of the install
 * watchdog pass at once. The constructor starts the first check itself, which means that `setUp`
 * returns with one check already made.
 */
import { EventEmitter } from 'node:events'
import { beforeEach, expect, it, vi } from 'vitest'
import { AutoUpdates, setupAutoUpdates } from './autoUpdates'
import { deferred } from './testing/deferred'

class FakeClient extends EventEmitter {
  readonly checkForUpdates = vi.fn(() => Promise.resolve())
  readonly quitAndInstall = vi.fn()
  readonly cancelRestart = vi.fn()
}

function setUp() {
  const client = new FakeClient()
  const log = vi.fn()
  const updates = new AutoUpdates({ client: client, isPackaged: true, log })
  const phases: string[] = []
  // Writes a status as its phase, followed by the percentage if there is one, such as `downloading
  // 100`.
  updates.subscribe(({ phase, percent }) =>
    phases.push(percent === undefined ? phase : `${phase} ${percent}`),
  )
  return { client, log, updates, phases }
}

beforeEach(() => {
  vi.useFakeTimers()
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => vi.useRealTimers()
})

it('looks for updates at once and every four hours, until one is downloaded', async () => {
  const { client } = setUp()
  // The first check was made in `setUp`, so this failure hits the second one, four hours later.
  client.checkForUpdates.mockRejectedValueOnce(new Error('offline'))
  await vi.advanceTimersByTimeAsync(4 * 60 * 60 * 1000)
  expect(client.checkForUpdates).toHaveBeenCalledTimes(2)
  client.emit('update-downloaded', { version: '2.0.0' })
  // Six more intervals pass. The timer keeps running, but a downloaded update makes each round
  // skip the client.
  await vi.advanceTimersByTimeAsync(24 * 60 * 60 * 1000)
  expect(client.checkForUpdates).toHaveBeenCalledTimes(2)
})

it('follows a download, and lets no late notice take the finished one away', () => {
  const { client, updates, phases } = setUp()
  client.emit('checking-for-update')
  client.emit('update-available', { version: '2.0.0' })
  // The values become 0, 100, 100 and no percentage: they are rounded, then limited to 0 to 100,
  // and an unknown one is left out.
  for (const percent of [-3, 99.6, 150, undefined]) client.emit('download-progress', { percent })
  // Without a version in the event, the 2.0.0 from `update-available` is kept.
  client.emit('update-downloaded', {})
  client.emit('download-progress', { percent: 100 })
  client.emit('error', new Error('late'))
  client.emit('update-not-available')
  expect(phases).toEqual([
    ...['checking', 'downloading', 'downloading 0', 'downloading 100', 'downloading 100', 'downloading'],
    'downloaded',
  ])
  // Seven statuses were published up to the download. The three late events add no revision.
  expect(updates.getStatus()).toEqual({ phase: 'downloaded', revision: 7, version: '2.0.0' })
})

it('publishes a failed check once', async () => {
  const client = new FakeClient()
  client.checkForUpdates.mockImplementation(() => {
    // The client reports the same failure twice, as an event and as a rejection. The event sets
    // the phase to `error`, and the `catch` in `check` then skips the second report.
    client.emit('error', new Error('offline'))
    return Promise.reject(new Error('offline'))
  })
  const updates = setupAutoUpdates({
    client: client,
    isPackaged: true,
    log: () => {},
  })
  await vi.advanceTimersByTimeAsync(0)
  expect(updates?.getStatus()).toEqual({ phase: 'error', revision: 1 })
})

it('installs only what was downloaded, and gives the button back when the application stays open', () => {
  const { client, updates, phases } = setUp()
  expect(updates.install()).toBe(false)
  client.emit('update-downloaded', { version: '2.0.0' })
  expect(updates.install()).toBe(true)
  // Progress that arrives during an installation must not replace the `installing` phase.
  client.emit('download-progress', { percent: 50 })
  updates.abortInstall()
  expect(client.cancelRestart).toHaveBeenCalledOnce()
  expect(updates.install()).toBe(true)
  // The second installation is never aborted by hand; the watchdog does it after 30 seconds.
  vi.advanceTimersByTime(30_000)
  expect(phases).toEqual(['downloaded', 'installing', 'downloaded', 'installing', 'downloaded'])
})

it('waits as long as the user needs to decide about unsaved work', async () => {
  const { client, updates } = setUp()
  client.emit('update-downloaded', { version: '2.0.0' })
  for (const [isLeaving, phase] of [
    [true, 'installing'],
    [false, 'downloaded'],
  ] as const) {
    updates.install()
    const answer = deferred<boolean>()
    // `waitForUser` clears the watchdog before its first `await`, so the hour that follows, 120
    // times the limit, doesn't end the installation.
    const waiting = updates.waitForUser(answer.promise)
    vi.advanceTimersByTime(3_600_000)
    expect(updates.getStatus().phase).toBe('installing')
    answer.resolve(isLeaving)
    await waiting
    expect(updates.getStatus().phase).toBe(phase)
    // An application that doesn't close after all gives the button back.
    vi.advanceTimersByTime(30_000)
  }
  // One cancellation comes from the watchdog, which was started again after the user chose to
  // leave, the other from the user who stayed.
  expect(client.cancelRestart).toHaveBeenCalledTimes(2)
})

// An error event during the call and an exception from it take different paths to the same flag,
// and either one returns the status to `downloaded`.
it.each([
  ['reports an error', (client: FakeClient) => void client.emit('error', new Error('disk full'))],
  [
    'fails',
    () => {
      throw new Error('disk full')
    },
  ],
])('answers false when the install call %s', (_how, installCall) => {
  const { client, log, updates, phases } = setUp()
  client.emit('update-downloaded', { version: '2.0.0' })
  client.quitAndInstall.mockImplementation(() => installCall(client))
  expect(updates.install()).toBe(false)
  expect(phases).toEqual(['downloaded', 'installing', 'downloaded'])
  expect(log).toHaveBeenCalledWith(expect.stringContaining('disk full'))
})
