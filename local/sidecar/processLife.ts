import { type ChildProcess, spawn } from 'node:child_process'

const PARENT_CHECK_MS = 500
const WORKER_END_MS = 500

/**
 * Stands for the job boards' browser: a process of its own that only a signal to the group reaches in time.
 * Should its parent be killed alone, it notices within some seconds.
 */
const WORKER = `trap 'kill $! 2>/dev/null; exit' TERM
while kill -0 "$PPID" 2>/dev/null; do sleep 8 & wait $!; done`

/**
 * The end of this process and of what it started. It ends on a termination signal and by itself when the
 * application that started it is gone, and it always takes its worker along.
 */
export class ProcessLife {
  readonly #worker: ChildProcess
  readonly #beforeEnd: () => void
  #ignoreSignals = false
  #ending = false

  constructor(beforeEnd: () => void) {
    this.#beforeEnd = beforeEnd
    this.#worker = spawn('/bin/sh', ['-c', WORKER], { stdio: 'ignore' })
    this.#worker.on('error', (error) => console.error(`worker: ${error.message}`))
    for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) {
      process.on(signal, () => {
        if (!this.#ignoreSignals) this.end(0)
      })
    }
    const parent = process.ppid
    setInterval(() => {
      if (process.ppid !== parent) this.end(0)
    }, PARENT_CHECK_MS)
    // Nobody reads the output any more once the application is gone.
    process.stdout.on('error', () => {})
    process.stderr.on('error', () => {})
  }

  get workerPid(): number | undefined {
    return this.#worker.pid
  }

  /** For tests: only a forced kill ends a process that ignores its signals. */
  ignoreSignals(ignore: boolean): void {
    this.#ignoreSignals = ignore
  }

  end(code: number): void {
    if (this.#ending) return
    this.#ending = true
    try {
      this.#beforeEnd()
    } finally {
      // Waited for, so that no dead child is left to whoever inherits it.
      this.#worker.once('exit', () => process.exit(code))
      if (!this.#worker.kill('SIGTERM')) process.exit(code)
      setTimeout(() => process.exit(code), WORKER_END_MS)
    }
  }

  /** For tests: an end without any tidying. */
  crash(): never {
    process.exit(3)
  }
}
