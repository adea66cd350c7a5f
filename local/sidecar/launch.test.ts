/*
 * Starts real sidecar processes and checks from outside how they guard their endpoints with a
 * token and how they end. The first three tests go through `start`, which keeps the process in
 * `sidecar`, so that `afterEach` can stop it even when an assertion fails. The last test launches
 * the sidecar from a parent of its own, because it has to kill that parent.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { afterEach, expect, it, vi } from 'vitest'
import { installSidecar, type RunningSidecar, startSidecar } from './testing/startSidecar'

const alive = (pid: number) => {
  try {
    // Signal 0 delivers nothing and only checks that the process can be signalled. For a process
    // that is gone, `process.kill` throws.
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

let sidecar: RunningSidecar | undefined
afterEach(async () => {
  await sidecar?.stop()
  sidecar = undefined
})

const start = async () => (sidecar = await startSidecar())

it('serves only the token of its start, and a page without an origin', async () => {
  const { port, token } = await start()
  const base = `http://127.0.0.1:${port}`
  const status = async (path: string, headers = {}) => {
    const answer = await fetch(base + path, { headers })
    await answer.body?.cancel()
    return answer.status
  }
  expect(await status('/health')).toBe(401)
  expect(await status(`/health?token=${token}`)).toBe(401)
  expect(await status('/health', { 'X-Local-Token': `${token}0` })).toBe(401)
  expect(await status('/health', { 'X-Local-Token': token })).toBe(200)
  // `/events` wants the token in its query and refuses it in the header, the reverse of `/health`.
  // A browser's `EventSource` cannot set headers.
  expect(await status('/events', { 'X-Local-Token': token })).toBe(401)
  expect(await status(`/events?token=${token}`)).toBe(200)
})

it('shows its token to no other user of the computer', async () => {
  const { child, token } = await start()
  const commandLine = readFileSync(`/proc/${child.pid}/cmdline`, 'utf8')
  expect(commandLine).toContain('sidecar.cjs')
  expect(commandLine).not.toContain(token)
})

it('ends with its worker on a signal to its group, or only by force when told to ignore signals', async () => {
  const first = await start()
  const answer = await first.call('POST', '/__control/process', {})
  const worker = Number(answer.body.worker_pid)
  expect(alive(worker)).toBe(true)
  await first.stop()
  expect(await first.exit).toEqual({ code: 0, signal: null })
  await vi.waitFor(() => expect(alive(worker)).toBe(false))

  const second = await start()
  await second.call('POST', '/__control/process', { ignore_signals: true })
  // A negative number addresses the whole process group that the sidecar leads, not one process.
  process.kill(-second.child.pid!, 'SIGTERM')
  // Without the pause, the health check could pass before a process that does end has ended.
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect((await second.call('GET', '/health')).status).toBe(200)
  process.kill(-second.child.pid!, 'SIGKILL')
  expect(await second.exit).toEqual({ code: null, signal: 'SIGKILL' })
})

it('ends by itself when its parent is gone', async () => {
  const launcher = await installSidecar()
  const script = `
    const { spawn } = require('node:child_process')
    const args = ['--port', '0', '--token', 't', '--db', ${JSON.stringify(`${launcher}.db`)}]
    spawn(${JSON.stringify(launcher)}, args, { detached: true }).stdout.pipe(process.stdout)`
  const parent = spawn(process.execPath, ['-e', script], { stdio: ['ignore', 'pipe', 'inherit'] })
  const [line] = (await once(parent.stdout, 'data')) as [Buffer]
  const { port } = JSON.parse(line.toString()) as { port: number }
  const reach = () => fetch(`http://127.0.0.1:${port}/health`, { headers: { 'X-Local-Token': 't' } })
  expect((await reach()).status).toBe(200)
  // SIGKILL cannot be caught, so the parent passes nothing on, and the detached sidecar has to
  // notice the loss itself.
  parent.kill('SIGKILL')
  await vi.waitFor(() => expect(reach()).rejects.toThrow(), 3000)
})
