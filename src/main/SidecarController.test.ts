/*
 * Drives the controller through handshakes, crashes, health checks and stops, mostly with fake
 * processes and fake timers, so that delays of many seconds pass at once. `setUp` records each
 * event as `state/reason` and each signal with its target, and the tests compare these records. A
 * fake process never ends by itself: a test has to emit `exit`. The last test uses real shells and
 * real time to see whether process groups really end.
 */
import { EventEmitter } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { beforeEach, expect, it, vi } from 'vitest'
import type { SidecarEvent } from '../bridge/channels'
import { parsePortHandshake } from './parsePortHandshake'
import { SidecarController, type SidecarOptions } from './SidecarController'
import { spawnDetached } from './sidecarProcess'
import { deferred } from './testing/deferred'

/**
 * `kill` only records its calls, so a fake that gets a signal goes on as one that ignores it.
 */
class FakeProcess extends EventEmitter {
  readonly stdout = Object.assign(new EventEmitter(), { setEncoding: () => {} })
  readonly stderr = Object.assign(new EventEmitter(), { setEncoding: () => {} })
  readonly kill = vi.fn(() => true)

  constructor(
    readonly pid: number | undefined,
    readonly args: string[],
  ) {
    super()
  }

  /**
   * The controller makes the token and hands it over only as an argument, so it is read back from
   * there.
   */
  get token() {
    return this.args[this.args.indexOf('--token') + 1]
  }

  print(text: string) {
    this.stdout.emit('data', text)
  }
}

/** A controller on fake processes, whose groups outlive them; `signals` lists what was sent, and to whom. */
function setUp(options: Partial<SidecarOptions> = {}) {
  const processes: FakeProcess[] = []
  const events: string[] = []
  const signals: [number, NodeJS.Signals][] = []
  const controller = new SidecarController({
    spawn(_command, args) {
      // Pids count up from 100: the first process has 100, the one after a restart 101.
      const process = new FakeProcess(100 + processes.length, args)
      processes.push(process)
      return process
    },
    launch: { command: 'sidecar', args: [] },
    dbPath: '/data/db',
    platform: 'linux',
    // Signal 0 is only a question and isn't recorded. As this never throws, every group counts as
    // alive, even after `exit`.
    processKill: (pid, signal) => void (signal && signals.push([pid, signal])),
    onEvent: ({ state, reason }: SidecarEvent) => events.push(`${state}/${reason}`),
    onStderr: () => {},
    ...options,
  })
  const last = () => processes.at(-1)!
  return { controller, processes, events, signals, last }
}

/** A process that has ended can stay in the system's table for a while, as a zombie. */
function isRunning(pid: number): boolean {
  // In Linux's `stat` file the state letter follows the command name in parentheses, so `) Z `
  // marks a zombie. Without the file, the process is gone.
  const file = `/proc/${pid}/stat`
  return existsSync(file) && !readFileSync(file, 'utf8').includes(') Z ')
}

beforeEach(() => {
  // Vitest calls the returned function after each test.
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

it.each([
  ['\ufeff{"port":4321}\r', 4321],
  ['{"port":0}', 0],
  ['starting…', null],
  ['', null],
  ['null', null],
  ['{"pid":1}', null],
  ['{"port":"4321"}', null],
  ['{"port":1.5}', null],
  ['{"port":-1}', null],
])('reads %j as port %s', (line, port) => {
  expect(parsePortHandshake(line)).toBe(port)
})

it('is ready after a handshake that arrives in pieces, behind other lines', async () => {
  const { controller, last, events } = setUp({ apiOrigin: 'http://origin', browsersPath: '/browsers' })
  const started = controller.start()
  expect(last().args).toEqual([
    ...['--port', '0', '--token', last().token, '--db', '/data/db'],
    ...['--api-origin', 'http://origin', '--browsers-path', '/browsers'],
  ])
  expect(last().token).toMatch(/^[0-9a-f]{64}$/)

  // The first piece completes the line `loading` and leaves `{"po` unread. The second completes
  // the JSON but not the line, so the controller still waits; only the line break in the third
  // makes it ready.
  last().print('loading\n{"po')
  last().print('rt":4321}')
  expect(controller.info).toBeNull()
  last().print('\nmore')
  expect(await started).toEqual({ port: 4321, token: last().token })
  expect(events).toEqual(['starting/started', 'ready/ready'])
  await expect(controller.start()).rejects.toThrow('SidecarController уже запущен')
})

it('gives up after three restarts in a row, each with a new token', async () => {
  const { controller, processes, last, events } = setUp()
  // The expectation is attached before the timers move, so that the rejection finds a handler when
  // it comes.
  const started = expect(controller.start()).rejects.toThrow('превышен лимит рестартов')
  for (const delay of [500, 2000, 5000]) {
    last().emit('exit')
    vi.advanceTimersByTime(delay - 1)
    // Counted one millisecond before the delay is over: a process started too early would already
    // be included, and the next check would fail.
    const before = processes.length
    vi.advanceTimersByTime(1)
    expect(processes).toHaveLength(before + 1)
  }
  last().emit('exit')
  await started
  expect(controller.state).toBe('failed')
  // One start and three restarts make four processes.
  expect(new Set(processes.map((process) => process.token)).size).toBe(4)
  expect(events.slice(-2)).toEqual(['restarting/exit', 'failed/exit'])
})

it('restarts at once after a crash of a sidecar that had been ready, and ends what that one left behind', () => {
  const { controller, processes, last, signals } = setUp()
  void controller.start()
  last().emit('exit')
  vi.advanceTimersByTime(500)
  // Being ready sets the count of restarts back to 0, so the second crash is followed by a pause
  // of 500 ms again, not 2000.
  last().print('{"port":1}\n')
  last().emit('exit')
  // Process 101 has ended, but its group still answers, so the group gets the signal.
  expect(signals).toContainEqual([-101, 'SIGTERM'])
  vi.advanceTimersByTime(500)
  expect(processes).toHaveLength(3)
})

it('ends a sidecar that stays silent, and takes no handshake from it any more', () => {
  const { controller, last, events, signals } = setUp()
  void controller.start()
  vi.advanceTimersByTime(15_000)
  // The timeout sends an event without changing the state; a restart would follow only after
  // `exit`.
  expect(events.at(-1)).toBe('starting/handshake-timeout')
  expect(signals).toEqual([[-100, 'SIGTERM']])
  last().print('{"port":1}\n')
  expect(controller.info).toBeNull()
})

it('fails at once when the program cannot be started', async () => {
  const { controller, events } = setUp({
    spawn(_command, args) {
      const process = new FakeProcess(undefined, args)
      // The error must wait until the controller has attached its listeners, since an `error`
      // event without a listener throws. The missing pid marks the failure as final, so there is
      // no restart.
      queueMicrotask(() => process.emit('error', new Error('ENOENT')))
      return process
    },
  })
  await expect(controller.start()).rejects.toThrow('sidecar: не удалось запустить процесс: ENOENT')
  expect(events).toEqual(['starting/started', 'failed/exit'])
})

it('restarts after three failed health checks in a row, and only then', async () => {
  // Checks come every 5 seconds. The success at 15 s clears the failures at 5 and 10 s; those at
  // 20 and 25 s make two in a row, and the one at 30 s is the third.
  const answers = [false, false, true, false, false, false]
  const fetcher = vi.fn(() => Promise.resolve(new Response(null, { status: answers.shift() ? 200 : 503 })))
  const { controller, last, events } = setUp({ fetcher })
  void controller.start()
  last().print('{"port":1}\n')
  await vi.advanceTimersByTimeAsync(25_000)
  expect(controller.state).toBe('ready')
  await vi.advanceTimersByTimeAsync(5000)
  expect(controller.info).toBeNull()
  expect(events.at(-1)).toBe('restarting/health-failure')
})

it('takes a health check without an answer for a failed one', async () => {
  const fetcher = vi.fn(
    (_url: unknown, init?: RequestInit) =>
      new Promise<Response>((_resolve, reject) =>
        init?.signal?.addEventListener('abort', () => reject(new Error('aborted'))),
      ),
  )
  const { controller, last } = setUp({ fetcher })
  void controller.start()
  last().print('{"port":1}\n')
  // Each round takes 5 s of waiting and 10 s until the abort: requests start at 5, 20 and 35 s,
  // and the third fails at 45 s.
  await vi.advanceTimersByTimeAsync(45_000)
  expect(fetcher).toHaveBeenCalledTimes(3)
  expect(controller.state).toBe('restarting')
})

it('stops during the pause before a restart', () => {
  const { controller, processes, last, events } = setUp()
  void controller.start()
  last().emit('exit')
  // No process exists during the pause, so `stop` reports the end itself and cancels the pending
  // restart.
  controller.stop()
  vi.advanceTimersByTime(60_000)
  expect(processes).toHaveLength(1)
  expect(events.at(-1)).toBe('stopped/user-stop')
})

it('kills a sidecar that ignores the request to end, and waits no longer than four seconds', async () => {
  const { controller, last, signals } = setUp()
  void controller.start()
  const stopped = vi.fn()
  void controller.stopAndWait().then(stopped)
  last().print('{"port":1}\n')
  expect(controller.info).toBeNull()
  // SIGKILL follows after 3000 ms. The fake never exits, so only the deadline at 3000 + 1000 ms
  // settles the promise.
  await vi.advanceTimersByTimeAsync(3999)
  expect(signals).toEqual([
    [-100, 'SIGTERM'],
    [-100, 'SIGKILL'],
  ])
  expect(stopped).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(stopped).toHaveBeenCalled()
})

it('ends the whole tree on Windows', () => {
  const spawned: string[][] = []
  const { controller } = setUp({
    platform: 'win32',
    taskkillCommand: 'taskkill.exe',
    spawn(command, args) {
      spawned.push([command, ...args])
      return new FakeProcess(7, args)
    },
  })
  void controller.start()
  controller.stop()
  // `/T` includes the child processes and `/F` forces the end, so no second, harder signal is
  // needed here.
  expect(spawned.at(-1)).toEqual(['taskkill.exe', '/pid', '7', '/T', '/F'])
})

// Both scripts report a pid on stderr. In the first, the shell and its `sleep` ignore SIGTERM, as
// ignored signals are inherited. In the second, the main shell ends on SIGTERM and only the
// background one stays, so the group must be killed after its leader has gone.
it.each([
  ['that ignores the request to end', 'trap "" TERM; sleep 60 & echo "$!" >&2'],
  ['whose browser ignores it', `sh -c 'trap "" TERM; echo "$$" >&2; sleep 60' &`],
])('leaves nothing behind of a real sidecar %s', async (_what, start) => {
  vi.useRealTimers()
  const script = `${start}\necho '{"port":1}'; wait`
  const worker = deferred<number>()
  const controller = new SidecarController({
    spawn: spawnDetached,
    launch: { command: 'sh', args: ['-c', script] },
    dbPath: '/data/db',
    forceKillAfterMs: 100,
    onEvent: () => {},
    onStderr: (text) => worker.resolve(Number(text)),
  })
  await controller.start()
  const pid = await worker.promise
  expect(isRunning(pid)).toBe(true)
  await controller.stopAndWait()
  expect(controller.state).toBe('stopped')
  await vi.waitFor(() => expect(isRunning(pid)).toBe(false))
})
