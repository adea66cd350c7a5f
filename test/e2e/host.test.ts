/*
 * Tests the desktop host from outside: it starts real processes, kills some of them, and checks
 * what the window, the exit code and the file system show afterwards. `call` reaches the bridge
 * through the page, and `sidecarOf` uses it to wait until the sidecar can be used; several tests
 * compare its answer before and after a crash. Two tests start the host with `startHost` instead
 * of `openApp`, since no window is expected to open there. Lock files and `/proc` tie the tests to
 * Linux.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { attach, removeFolder, startHost, until } from '../../scripts/lib/app.mjs'
import type { SidecarInfo } from '../../src/bridge/channels'
import { fakeSystemBrowser } from './harness/fakeSystemBrowser'
import { type App, openApp } from './harness/openApp'
import { HAS_SESSION, startSession } from './harness/startSession'

/** Calls the bridge in the window's page. */
const call = <T>(app: App, expression: string) => app.page.evaluate<T>(`desktop.${expression}`)

/**
 * Polls the bridge until it gives the sidecar's details. A rejected call becomes null inside the
 * page, so a sidecar that is not up yet means another round and not a failed test. The `!` at the
 * end holds because `until` has seen a value by then.
 */
async function sidecarOf(app: App): Promise<SidecarInfo> {
  let info: SidecarInfo | null = null
  await until(async () => {
    info = await call<SidecarInfo | null>(app, 'getSidecar().catch(() => null)')
    return info !== null
  }, 'the sidecar')
  return info!
}

/**
 * A process that has ended but was not yet reaped by its parent still has its folder here and
 * counts as running.
 */
const isRunning = (pid: number) => existsSync(`/proc/${pid}`)

it.runIf(HAS_SESSION)(
  'signs in with a code that is confirmed in the browser, and stays signed in',
  async () => {
    const home = mkdtempSync(join(tmpdir(), 'zelvora-home-'))
    onTestFinished(() => removeFolder(home))
    const session = await startSession(home)
    // Vitest runs these hooks in reverse order, so the session stops before the home folder under
    // it is removed.
    onTestFinished(session.stop)
    const browser = fakeSystemBrowser()
    onTestFinished(browser.remove)
    const app = await openApp({ signedIn: false, env: { ...session.env, ...browser.env } })
    await sidecarOf(app)

    const { verificationUrl } = await call<{ verificationUrl: string }>(app, 'startDeviceLogin()')
    expect((await browser.opened()).href).toBe(verificationUrl)
    await app.service.control('/device', { decision: 'approve' })
    await until(async () => (await call(app, 'getToken()')) !== null, 'the sign-in')
    const token = await call<string>(app, 'getToken()')
    // The sidecar's refresh must give the same token that the window holds.
    expect(await app.sidecar('/auth/refresh', { method: 'POST' })).toMatchObject({ jwt: token })

    await app.restart()
    expect(await call(app, 'getToken()')).toBe(token)
    // The browser deletes files meanwhile, so grep's exit code says nothing.
    const { stdout } = spawnSync('grep', ['-rslF', token, app.userData], { encoding: 'utf8' })
    expect(stdout).toBe('')
  },
)

it('replaces a sidecar that was killed, and tells the window', async () => {
  const app = await openApp({ signedIn: false })
  const before = await sidecarOf(app)
  // Subscribes before the kill, so that no event is missed. The list sits on `window` because each
  // later `evaluate` has to find it again.
  await app.page.evaluate('window.heard = []; desktop.onSidecarEvent((event) => heard.push(event))')
  const { pid } = (await app.control('process', {})) as { pid: number }
  process.kill(pid, 'SIGKILL')
  await until(
    () => app.page.evaluate<boolean>('heard.some(({ state }) => state === "ready")'),
    'the new sidecar',
  )
  const after = await sidecarOf(app)
  expect(after.token).not.toBe(before.token)
  expect(await app.page.evaluate('heard.map(({ state }) => state)')).toEqual([
    'restarting',
    'restarting',
    'ready',
  ])
  // The last event carries the same details as the bridge's own answer, so a listener need not ask
  // again.
  expect(await app.page.evaluate('heard.at(-1).info')).toEqual(after)
})

it('opens the window again when its browser dies, and leaves the sidecar at work', async () => {
  const app = await openApp({ signedIn: false })
  const before = await sidecarOf(app)
  // The start leads there.
  await app.page.waitForURL(/login$/)
  // Marks the route, so that the last check can tell a window that returned to its place from one
  // that started afresh.
  await app.page.evaluate('void (location.hash = "#/login?from=here")')
  const port = join(app.userData, 'chromium', 'DevToolsActivePort')
  // Chromium's lock is a symbolic link whose target is the host's name, a hyphen and the process
  // id. The pattern splits at the hyphen before the final digits: `my-host-4711` gives `my-host`
  // and `4711`.
  const [, pid] = readlinkSync(join(app.userData, 'chromium', 'SingletonLock')).split(/-(?=\d+$)/)
  process.kill(Number(pid), 'SIGKILL')
  // The killed browser cannot remove its port file. It has to go before `attach`, or the old port
  // could be taken for the new one.
  rmSync(port, { force: true })
  const { browser, page } = await attach(app.userData)
  onTestFinished(() => browser.close())
  expect(await page.evaluate('desktop.getSidecar()')).toEqual(before)
  expect(page.url()).toContain('from=here')
})

it('says why no window opens', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zelvora-full-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const said = join(folder, 'said')
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\nprintf '%s\\n' "$@" > ${said}\n`, { mode: 0o755 })
  // A plain file where the path of the user data needs a folder: `file/data` cannot be created
  // below it.
  writeFileSync(join(folder, 'file'), '')
  const host = startHost({
    userData: join(folder, 'file', 'data'),
    origin: 'http://127.0.0.1:1',
    env: { PATH: `${folder}:${process.env.PATH}`, DISPLAY: ':0' },
  })
  expect(await new Promise((resolve) => host.once('exit', resolve))).toBe(1)
  expect(readFileSync(said, 'utf8')).toContain('Окно Zelvora не открылось')
})

it('fails and names the display when its browser finds none', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'zelvora-blind-'))
  onTestFinished(() => removeFolder(userData))
  const host = startHost({
    userData,
    origin: 'http://127.0.0.1:1',
    headless: false,
    output: 'pipe',
    // Its menu entry belongs there, too.
    env: { DISPLAY: ':64000', WAYLAND_DISPLAY: '', XDG_DATA_HOME: userData, XDG_CONFIG_HOME: userData },
  })
  let errors = ''
  host.stderr?.on('data', (data: Buffer) => (errors += data.toString()))
  // `close` comes after the output streams have ended, while `exit` may come before the last of
  // stderr has been read.
  expect(await new Promise((resolve) => host.once('close', resolve))).toBe(1)
  expect(errors.trim().split('\n')).toEqual([expect.stringContaining('on the display :64000')])
})

it('ends within seconds and leaves nothing behind, whatever the sidecar does', async () => {
  const app = await openApp({ signedIn: false })
  await sidecarOf(app)
  // From here on both processes ignore signals, so a polite request to stop is not enough to end
  // them.
  const pids = (await app.control('process', { ignore_signals: true })) as {
    pid: number
    worker_pid: number
  }
  const start = Date.now()
  // Listens before the page is closed, so that a quick exit is not missed.
  const ended = new Promise((resolve) => app.host.once('exit', resolve))
  await app.page.close()
  await ended
  expect(Date.now() - start).toBeLessThan(4500)
  await until(() => !isRunning(pids.pid) && !isRunning(pids.worker_pid), 'the end of the sidecar’s processes')
})
