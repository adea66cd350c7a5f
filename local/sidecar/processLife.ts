import { type ChildProcess, spawn } from 'node:child_process'

const PARENT_CHECK_MS = 500
const WORKER_END_MS = 500

/**
 * Stands for the job boards' browser: a child process that ends in time only when the signal goes to the whole process
 * group. When its parent alone is killed, it notices within some seconds.
 */
const WORKER = `trap 'kill $! 2>/dev/null; exit' TERM
while kill -0 "$PPID" 2>/dev/null; do sleep 8 & wait $!; done`

/**
 * Ends this process, and its worker with it: on a termination signal, and when the application that started it is
 * gone.
 */
export class ProcessLife {
  #worker: ChildProcess | null = null
  readonly #beforeEnd: () => void
  #ignoreSignals = false
  #ending = false

  constructor(beforeEnd: () => void) {
    this.#beforeEnd = beforeEnd
    for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) {
      process.on(signal, () => {
        if (!this.#ignoreSignals) this.end(0)
      })
    }
    const parent = process.ppid
    setInterval(() => {
      if (process.ppid !== parent) this.end(0)
    }, PARENT_CHECK_MS)
  }
  /** For tests, which look whether it ends too. The first read starts it. */
  get workerPid(): number | undefined {
    if (!this.#worker) {
      this.#worker = spawn('/bin/sh', ['-c', WORKER], { stdio: 'ignore' })
      this.#worker.on('error', (error) => console.error(`worker: ${error.message}`))
    }
    return this.#worker.pid
  }

  /** For tests: from now on only SIGKILL ends this process. */
  ignoreSignals(ignore: boolean): void {
    this.#ignoreSignals = ignore
  }

  end(code: number): void {
    if (this.#ending) return
    this.#ending = true
    try {
      this.#beforeEnd()
    } finally {
      // Waits for the worker's end, so that it does not stay behind as a zombie.
      this.#worker?.once('exit', () => process.exit(code))
      if (!this.#worker?.kill('SIGTERM')) process.exit(code)
      setTimeout(() => process.exit(code), WORKER_END_MS)
    }
  }

  /** For tests: ends at once, with nothing saved. */
  crash(): never {
    process.exit(3)
  }
}
