import { randomBytes } from 'node:crypto'
import type { SidecarEvent, SidecarInfo, SidecarState } from '../bridge/channels'
import { type Clock, SYSTEM_CLOCK } from './clock'
import { errorText } from './errorText'
import { parsePortHandshake } from './parsePortHandshake'

/** As much of a child process as the controller uses. */
export interface SidecarProcess {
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
  /** Must make the child the leader of its own process group, or its browsers outlive it. */
  spawn: (command: string, args: string[]) => SidecarProcess
  launch: { command: string; args: string[] }
  dbPath: string
  apiOrigin?: string | undefined
  browsersPath?: string | undefined
  onEvent: (event: SidecarEvent) => void
  onStderr: (text: string) => void
  /** Asks for the sidecar's health; without it no health is checked. */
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

/** How often a stop looks whether everything has ended. */
const POLL_MS = 20

/** Whoever waits for `start`; told once, by the first attempt that gets there or by the end of all attempts. */
interface Starter {
  resolve: (info: SidecarInfo) => void
  reject: (error: Error) => void
}

/**
 * Keeps one sidecar running: starts it, learns its port, watches its health, restarts it a limited number of times
 * and ends it together with the browsers that it started. A callback of an earlier process is told by that process
 * no longer being the current one.
 */
export class SidecarController {
  state: SidecarState = 'stopped'
  /** Null whenever the sidecar is not ready. */
  info: SidecarInfo | null = null

  private readonly options: SidecarOptions & Required<Pick<SidecarOptions, keyof typeof DEFAULTS>>
  private child: SidecarProcess | null = null
  /** Processes that were told to end: their late handshake counts no more. */
  private readonly ending = new WeakSet<SidecarProcess>()
  private restarts = 0
  private healthFailures = 0
  private stoppedByUser = false
  private healthTimer: unknown
  private restartTimer: unknown
  private handshakeTimer: unknown
  /** The timers that kill a process, and all that it started, unless they have ended by then. */
  private readonly forcedKills = new Map<SidecarProcess, unknown>()

  constructor(options: SidecarOptions) {
    this.options = { ...DEFAULTS, ...options }
  }

  /**
   * Answers once the sidecar is ready, restarts included; fails when it gives up before that. A `stop` meanwhile
   * leaves the answer open.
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
   * Stops. Resolves when the sidecar and all that it started have ended, or when the forced kill is `graceMs` overdue.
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
        if (this.child || this.isAnythingEnding()) {
          poll = clock.setTimeout(check, POLL_MS)
          return
        }
        clock.clearTimeout(deadline)
        resolve()
      }
      check()
    })
  }

  private attempt(starter: Starter): void {
    const { spawn, launch, onStderr, clock, handshakeTimeoutMs, randomToken } = this.options
    if (this.restarts === 0) this.publish('starting', 'started')
    else this.publish('restarting', 'exit')

    const token = randomToken()
    let child: SidecarProcess
    try {
      child = spawn(launch.command, [...launch.args, ...this.launchArguments(token)])
    } catch (error) {
      onStderr(`sidecar spawn error: ${errorText(error)}\n`)
      this.failToSpawn(starter, error)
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
      starter.resolve({ port, token })
    })
    child.stderr.setEncoding('utf8')
    child.stderr.on('data', onStderr)

    let hasEnded = false
    const end = (spawnError?: Error) => {
      if (hasEnded) return
      hasEnded = true
      this.onEnd(child, starter, spawnError)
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

  private onEnd(child: SidecarProcess, starter: Starter, spawnError?: Error): void {
    const { clock, maxRestarts, restartDelaysMs } = this.options
    // Its browsers can outlive a sidecar, and would keep their profiles locked.
    if (!this.isGroupAlive(child)) this.cancelForcedKill(child)
    else if (!this.ending.has(child)) this.terminate(child)
    if (this.child !== child) return

    this.child = null
    this.info = null
    this.clearTimers()

    if (this.stoppedByUser) {
      this.publish('stopped', 'user-stop')
    } else if (spawnError) {
      this.failToSpawn(starter, spawnError)
    } else if (this.restarts >= maxRestarts) {
      this.publish('failed', 'exit')
      starter.reject(new Error('sidecar: превышен лимит рестартов, процесс не выходит в ready'))
    } else {
      const delay = restartDelaysMs[Math.min(this.restarts, restartDelaysMs.length - 1)]
      this.restarts++
      this.publish('restarting', 'exit')
      this.restartTimer = clock.setTimeout(() => this.attempt(starter), delay ?? 0)
    }
  }

  private failToSpawn(starter: Starter, error: unknown): void {
    this.publish('failed', 'exit')
    starter.reject(new Error(`sidecar: не удалось запустить процесс: ${errorText(error)}`))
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
    this.info = null
    this.publish('restarting', 'health-failure')
    this.terminate(child)
  }

  private async isHealthy(fetcher: typeof fetch, { port, token }: SidecarInfo): Promise<boolean> {
    const { clock, healthTimeoutMs } = this.options
    const abort = new AbortController()
    const timer = clock.setTimeout(() => abort.abort(new Error('health timeout')), healthTimeoutMs)
    try {
      const answer = await fetcher(`http://127.0.0.1:${port}/health`, {
        headers: { 'X-Local-Token': token },
        signal: abort.signal,
      })
      await answer.body?.cancel()
      return answer.ok
    } catch {
      return false
    } finally {
      clock.clearTimeout(timer)
    }
  }

  /** Asks the process and all that it started to end, and kills what is left after a while. */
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

  private isAnythingEnding(): boolean {
    for (const child of this.forcedKills.keys()) if (!this.isGroupAlive(child)) this.cancelForcedKill(child)
    return this.forcedKills.size > 0
  }

  /** Whether the process, or anything that it started, is still running. Unknown on Windows, which has no groups. */
  private isGroupAlive({ pid }: SidecarProcess): boolean {
    if (!pid || this.options.platform === 'win32') return false
    try {
      this.options.processKill(-pid, 0)
      return true
    } catch {
      return false
    }
  }

  /** Signals the process with everything that it started. */
  private kill(child: SidecarProcess, signal: NodeJS.Signals): void {
    const { platform, processKill, spawn, taskkillCommand } = this.options
    const { pid } = child
    try {
      if (pid && platform === 'win32') {
        // the child itself is spared at first: without a living parent its tree can't be walked any more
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
