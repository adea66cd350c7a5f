import { listen } from '../shared/http'
import { EventStream } from './eventStream'
import { HttpInterface } from './httpInterface'
import { parseLaunchArguments } from './launchArguments'
import { ProcessLife } from './processLife'

const launch = parseLaunchArguments(process.argv.slice(2))
const life = new ProcessLife(() => {})
const http = new HttpInterface(launch.token)
const events = new EventStream()

http.routes
  .on('GET', '/health', () => ({ ok: true, running: false, chromium: 'installed', resumable: false }))
  .on('GET', '/events', (call) => events.open(call))
  .on('POST', '/__control/process', ({ body }) => {
    const { ignore_signals: ignore, crash } = (body ?? {}) as { ignore_signals?: boolean; crash?: boolean }
    if (ignore !== undefined) life.ignoreSignals(ignore)
    if (crash) life.crash()
    return { ok: true, pid: process.pid, worker_pid: life.workerPid }
  })

const { port } = await listen(http.handle, launch.port)
process.stdout.write(`${JSON.stringify({ port })}\n`)
