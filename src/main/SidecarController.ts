import { randomBytes } from 'node:crypto'
import type { SidecarEvent, SidecarInfo, SidecarState } from '../bridge/channels'
import { type Clock, SYSTEM_CLOCK } from './clock'
import { errorText } from './errorText'
import { parsePortHandshake } from './parsePortHandshake'

/** The part of Node's `ChildProcess` that the controller uses. */
interface SidecarProcess {
  readonly pid?: number | undefined
  readonly stdout: TextOutput
  readonly stderr: TextOutput
  on(event: 'exit', listener: () => void): unknown
  on(event: 'error', listener: (error: Error) => void): unknown
  kill(signal: NodeJS.Signals): boolean
}

interface TextOutput {
  setEncoding(encoding: 'utf8'): unknown
  on(event: 'data', listener: (text: string) => void): unknown
}

export interface SidecarOptions {
  /** Must start the child in its own process group, so that its browsers can be ended together with it. */
  spawn: (command: string, args: string[]) => SidecarProcess
  launch: { command: string; args: string[] }
  dbPath: string
  apiOrigin?: string | undefined
  browsersPath?: string | undefined
  onEvent: (event: SidecarEvent) => void
  onStderr: (text: string) => void
  /** Sends the health checks; without it there are none. */
  fetcher?: typeof fetch
  clock?: Clock
  /** As `process.kill`: a negative id means a process group, and signal 0 only asks whether it exists. */
  processKill?: (pid: number, signal: NodeJS.Signals | 0) => void
  platform?: NodeJS.Platform
  taskkillCommand?: string
  randomToken?: () => string
  healthIntervalMs?: number
  healthTimeoutMs?: number
  healthFailuresBeforeRestart?: number
  handshakeTimeoutMs?: number
  forceKillAfterMs?: number
  maxRestarts?: number
  restartDelaysMs?: readonly number[]
}

const DEFAULTS = {
  clock: SYSTEM_CLOCK,
  processKill: (pid: number, signal: NodeJS.Signals | 0) => void process.kill(pid, signal),
  platform: process.platform,
  taskkillCommand: 'taskkill',
  randomToken: () => randomBytes(32).toString('hex'),
  healthIntervalMs: 5000,
  healthTimeoutMs: 10_000,
  healthFailuresBeforeRestart: 3,
  handshakeTimeoutMs: 15_000,
  forceKillAfterMs: 3000,
  maxRestarts: 3,
  restartDelaysMs: [500, 2000, 5000],
} satisfies Partial<SidecarOptions>

/** How often `stopAndWait` checks whether everything has ended. */
const POLL_MS = 20

/** Settles the promise that `start` has returned. */
interface StartPromise {
  resolve: (info: SidecarInfo) => void
  reject: (error: Error) => void
}

/**
 * Keeps one sidecar process running: starts it, reads its port, checks its health, restarts it after a failure, and
 * stops it together with its browsers.
 *
 * Callbacks of an earlier process can arrive late. They compare their process with `this.child` and do nothing if
 * it has been replaced.
 */
export class SidecarController {
  state: SidecarState = 'stopped'
  /** Null whenever the sidecar is not ready. */
  info: SidecarInfo | null = null

  private readonly options: SidecarOptions & Required<Pick<SidecarOptions, keyof typeof DEFAULTS>>
  private child: SidecarProcess | null = null
  /** Processes that have received a termination signal. If one still reports its port, that is ignored. */
  private readonly ending = new WeakSet<SidecarProcess>()
  private restarts = 0
  private healthFailures = 0
  private stoppedByUser = false
  private healthTimer: unknown
  private restartTimer: unknown
  private handshakeTimer: unknown
  /** Timers that kill a process and everything it started, unless they end before. */
  private readonly forcedKills = new Map<SidecarProcess, unknown>()

  constructor(options: SidecarOptions) {
    this.options = { ...DEFAULTS, ...options }
  }

  /**
   * Resolves when the sidecar is ready, even if that takes restarts. Rejects when there are no restarts left. If
   * `stop` is called first, the promise stays pending.
   */
  start(): Promise<SidecarInfo> {
    if (this.state !== 'stopped' && this.state !== 'failed') {
      return Promise.reject(new Error('SidecarController уже запущен'))
    }
    this.stoppedByUser = false
    this.restarts = 0
    return new Promise((resolve, reject) => this.attempt({ resolve, reject }))
  }

  stop(): void {
    this.stoppedByUser = true
    this.clearTimers()
    this.info = null
    if (this.child) this.terminate(this.child)
    else this.publish('stopped', 'user-stop')
  }

  /**
   * Stops the sidecar. Resolves when it has ended with everything it started, at the latest `graceMs` after the
   * forced kill.
   */
  stopAndWait(graceMs = 1000): Promise<void> {
    const { clock, forceKillAfterMs } = this.options
    this.stop()
    return new Promise((resolve) => {
      let poll: unknown
      const deadline = clock.setTimeout(() => {
        clock.clearTimeout(poll)
        resolve()
      }, forceKillAfterMs + graceMs)
      const check = () => {
        if (this.child || this.hasProcessesLeft()) {
          poll = clock.setTimeout(check, POLL_MS)
          return
        }
        clock.clearTimeout(deadline)
        resolve()
      }
      check()
    })
  }

  /** Replaces a running sidecar that doesn't respond as it should. Does nothing in any other state. */
  restart(): void {
    if (this.state !== 'ready' || !this.child) return
    this.info = null
    this.publish('restarting', 'health-failure')
    this.terminate(this.child)
  }

  private attempt(starting: StartPromise): void {
    const { spawn, launch, onStderr, clock, handshakeTimeoutMs, randomToken } = this.options
    if (this.restarts === 0) this.publish('starting', 'started')
    else this.publish('restarting', 'exit')

    const token = randomToken()
    let child: SidecarProcess
    try {
      child = spawn(launch.command, [...launch.args, ...this.launchArguments(token)])
    } catch (error) {
      onStderr(`sidecar spawn error: ${errorText(error)}\n`)
      this.failToSpawn(starting, error)
      return
    }
    this.child = child

    let isReady = false
    let unread = ''
    child.stdout.setEncoding('utf8')
    child.stdout.on('data', (text) => {
      if (isReady || this.child !== child || this.ending.has(child)) return
      const lines = (unread + text).split('\n')
      unread = lines.pop() ?? ''
      const port = lines.map(parsePortHandshake).find((found) => found !== null)
      if (port === undefined) return
      isReady = true
      this.becomeReady({ port, token })
      starting.resolve({ port, token })
    })
    child.stderr.setEncoding('utf8')
    child.stderr.on('data', onStderr)

    let hasEnded = false
    const end = (spawnError?: Error) => {
      if (hasEnded) return
      hasEnded = true
      this.onEnd(child, starting, spawnError)
    }
    child.on('exit', () => end())
    child.on('error', (error) => {
      onStderr(`sidecar spawn error: ${error.message}\n`)
      if (child.pid === undefined) end(error)
    })

    this.handshakeTimer = clock.setTimeout(() => {
      this.options.onEvent({ state: this.state, reason: 'handshake-timeout', info: null })
      this.terminate(child)
    }, handshakeTimeoutMs)
  }

  private launchArguments(token: string): string[] {
    const { dbPath, apiOrigin, browsersPath } = this.options
    return [
      ...['--port', '0', '--token', token, '--db', dbPath],
      ...(apiOrigin ? ['--api-origin', apiOrigin] : []),
      ...(browsersPath ? ['--browsers-path', browsersPath] : []),
    ]
  }

  private becomeReady(info: SidecarInfo): void {
    this.options.clock.clearTimeout(this.handshakeTimer)
    this.info = info
    this.restarts = 0
    this.healthFailures = 0
    this.publish('ready', 'ready')
    this.scheduleHealthCheck()
  }

  private onEnd(child: SidecarProcess, starting: StartPromise, spawnError?: Error): void {
    const { clock, maxRestarts, restartDelaysMs } = this.options
    // Browsers that are left over would keep their profiles locked.
    if (!this.isGroupAlive(child)) this.cancelForcedKill(child)
    else if (!this.ending.has(child)) this.terminate(child)
    if (this.child !== child) return

    this.child = null
    this.info = null
    this.clearTimers()

    if (this.stoppedByUser) {
      this.publish('stopped', 'user-stop')
    } else if (spawnError) {
      this.failToSpawn(starting, spawnError)
    } else if (this.restarts >= maxRestarts) {
      this.publish('failed', 'exit')
      starting.reject(new Error('sidecar: превышен лимит рестартов, процесс не выходит в ready'))
    } else {
      const delay = restartDelaysMs[Math.min(this.restarts, restartDelaysMs.length - 1)]
      this.restarts++
      this.publish('restarting', 'exit')
      this.restartTimer = clock.setTimeout(() => this.attempt(starting), delay ?? 0)
    }
  }

  private failToSpawn(starting: StartPromise, error: unknown): void {
    this.publish('failed', 'exit')
    starting.reject(new Error(`sidecar: не удалось запустить процесс: ${errorText(error)}`))
  }

  private scheduleHealthCheck(): void {
    const { clock, fetcher, healthIntervalMs } = this.options
    if (!fetcher) return
    this.healthTimer = clock.setTimeout(() => void this.checkHealth(fetcher), healthIntervalMs)
  }

  private async checkHealth(fetcher: typeof fetch): Promise<void> {
    const { child, info } = this
    if (this.state !== 'ready' || !child || !info) return
    const isHealthy = await this.isHealthy(fetcher, info)
    // the state can have changed during the request, which the compiler doesn't see
    if (this.child !== child || (this.state as SidecarState) !== 'ready' || !this.info) return

    this.healthFailures = isHealthy ? 0 : this.healthFailures + 1
    if (this.healthFailures < Math.max(1, this.options.healthFailuresBeforeRestart)) {
      this.scheduleHealthCheck()
      return
    }
    this.restart()
  }

  private async isHealthy(fetcher: typeof fetch, { port, token }: SidecarInfo): Promise<boolean> {
    const { clock, healthTimeoutMs } = this.options
    const abort = new AbortController()
    const timer = clock.setTimeout(() => abort.abort(new Error('health timeout')), healthTimeoutMs)
    try {
      const response = await fetcher(`http://127.0.0.1:${port}/health`, {
        headers: { 'X-Local-Token': token },
        signal: abort.signal,
      })
      await response.body?.cancel()
      return response.ok
    } catch {
      return false
    } finally {
      clock.clearTimeout(timer)
    }
  }

  /** Sends a termination signal to the process and everything it started, and kills what is left after a while. */
  private terminate(child: SidecarProcess): void {
    const { clock, platform, forceKillAfterMs } = this.options
    this.ending.add(child)
    this.kill(child, 'SIGTERM')
    if (platform === 'win32' || this.forcedKills.has(child)) return
    const timer = clock.setTimeout(() => {
      this.forcedKills.delete(child)
      this.kill(child, 'SIGKILL')
    }, forceKillAfterMs)
    this.forcedKills.set(child, timer)
  }

  private cancelForcedKill(child: SidecarProcess): void {
    this.options.clock.clearTimeout(this.forcedKills.get(child))
    this.forcedKills.delete(child)
  }

  private hasProcessesLeft(): boolean {
    for (const child of this.forcedKills.keys()) if (!this.isGroupAlive(child)) this.cancelForcedKill(child)
    return this.forcedKills.size > 0
  }

  /**
   * Whether the process or anything it started is still running. Always false on Windows, which has no process
   * groups.
   */
  private isGroupAlive({ pid }: SidecarProcess): boolean {
    if (!pid || this.options.platform === 'win32') return false
    try {
      this.options.processKill(-pid, 0)
      return true
    } catch {
      return false
    }
  }

  /** Sends a signal to the process and everything it started. */
  private kill(child: SidecarProcess, signal: NodeJS.Signals): void {
    const { platform, processKill, spawn, taskkillCommand } = this.options
    const { pid } = child
    try {
      if (pid && platform === 'win32') {
        // `taskkill` finds the child's processes only while the child itself is running
        const killer = spawn(taskkillCommand, ['/pid', String(pid), '/T', '/F'])
        killer.on('error', () => child.kill(signal))
        return
      }
      if (pid) {
        processKill(-pid, signal)
        return
      }
    } catch {
      // no such group, or no taskkill
    }
    child.kill(signal)
  }

  private clearTimers(): void {
    const { clock } = this.options
    for (const timer of [this.healthTimer, this.restartTimer, this.handshakeTimer]) clock.clearTimeout(timer)
  }

  private publish(state: SidecarState, reason: SidecarEvent['reason']): void {
    this.state = state
    this.options.onEvent({ state, reason, info: state === 'ready' ? this.info : null })
  }
}
