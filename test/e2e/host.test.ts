import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import { launchApp, until } from '../../scripts/lib/app.mjs'
import type { SidecarInfo } from '../../src/bridge/channels'
import { HAS_KEYRING, startKeyring } from './sessionKeyring'

type App = Awaited<ReturnType<typeof launchApp>>

async function launch(env: Record<string, string> = {}): Promise<App> {
  const app = await launchApp({ signedIn: false, env })
  onTestFinished(() => app.close())
  return app
}

/** Calls the bridge in the window's page. */
const call = <T>(app: App, expression: string) => app.page.evaluate<T>(`desktop.${expression}`)

async function sidecarOf(app: App): Promise<SidecarInfo> {
  let info: SidecarInfo | null = null
  await until(async () => {
    info = await call<SidecarInfo | null>(app, 'getSidecar().catch(() => null)')
    return info !== null
  }, 'the sidecar')
  return info!
}

const isRunning = (pid: number) => existsSync(`/proc/${pid}`)

/** A folder for programs that stand in for the system's, first on PATH. */
let folder: string
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelvora-host-'))
  return () => rmSync(folder, { recursive: true, force: true })
})

it.runIf(HAS_KEYRING)(
  'signs in with a code that is confirmed in the browser, and stays signed in',
  async () => {
    const opened = join(folder, 'opened')
    writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\necho "$1" > ${opened}\n`, { mode: 0o755 })
    const keyring = await startKeyring(folder)
    onTestFinished(() => keyring.stop())
    const app = await launch({ ...keyring.env, PATH: `${folder}:${process.env.PATH}` })
    await sidecarOf(app)

    const { verificationUrl } = await call<{ verificationUrl: string }>(app, 'startDeviceLogin()')
    expect(readFileSync(opened, 'utf8').trim()).toBe(verificationUrl)
    await app.service.control('/device', { decision: 'approve' })
    await until(async () => (await call(app, 'getToken()')) !== null, 'the sign-in')
    const token = await call<string>(app, 'getToken()')
    expect(await app.sidecar('/auth/refresh', { method: 'POST' })).toMatchObject({ jwt: token })

    await app.restart()
    expect(await call(app, 'getToken()')).toBe(token)
    const inTheClear = () => execFileSync('grep', ['-rlF', token, app.userData])
    expect(inTheClear).toThrow(expect.objectContaining({ status: 1 }))
  },
)

it('replaces a sidecar that was killed, and tells the window', async () => {
  const app = await launch()
  const before = await sidecarOf(app)
  await app.page.evaluate('window.heard = []; desktop.onSidecarEvent((event) => heard.push(event))')
  const { pid } = (await app.sidecar('/__control/process', { method: 'POST', body: '{}' })) as { pid: number }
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
  expect(await app.page.evaluate('heard.at(-1).info')).toEqual(after)
})

it('ends within seconds and leaves nothing behind, whatever the sidecar does', async () => {
  const app = await launch()
  await sidecarOf(app)
  const body = JSON.stringify({ ignore_signals: true })
  const pids = (await app.sidecar('/__control/process', { method: 'POST', body })) as {
    pid: number
    worker_pid: number
  }
  const start = Date.now()
  const ended = new Promise((resolve) => app.host.once('exit', resolve))
  await app.page.close()
  await ended
  expect(Date.now() - start).toBeLessThan(4500)
  await until(() => !isRunning(pids.pid) && !isRunning(pids.worker_pid), 'the end of the sidecar’s processes')
})
