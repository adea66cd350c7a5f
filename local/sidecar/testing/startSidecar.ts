/*
 * Runs a real sidecar process for tests. The first start builds it, and later ones in the same
 * module instance reuse that build. Each start spawns the launcher with a fresh token, reads the
 * port from its first output and wraps both in an object that makes HTTP calls, collects stream
 * events and ends the process. Call listen before waiting for an event, since nothing else fills
 * the list.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { copyFileSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'
import { afterAll } from 'vitest'
import type { StreamEvent } from '../eventStream'

const LOCAL = fileURLToPath(new URL('../..', import.meta.url))

const folders: string[] = []
// Registered on import, so this module has to be loaded by a Vitest test file.
afterAll(() => {
  for (const folder of folders) rmSync(folder, { recursive: true, force: true })
})

/** Returns a new folder, which is deleted after the tests of the file. */
function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'sidecar-test-'))
  folders.push(folder)
  return folder
}

let installed: Promise<string> | undefined

/** Builds the sidecar into a temporary folder, like an installed copy, and returns its launcher's path. */
export function installSidecar(): Promise<string> {
  // Keeps the promise rather than the path, so callers that overlap wait for one build. A failed
  // build stays failed for later callers too.
  installed ??= (async () => {
    const folder = temporaryFolder()
    await build({
      configFile: false,
      logLevel: 'error',
      build: {
        ssr: join(LOCAL, 'sidecar/index.ts'),
        outDir: folder,
        target: 'node20',
        rolldownOptions: { output: { format: 'cjs', entryFileNames: 'sidecar.cjs' } },
      },
    })
    const launcher = join(folder, 'zelvora-sidecar')
    copyFileSync(join(LOCAL, 'sidecar/zelvora-sidecar'), launcher)
    return launcher
  })()
  return installed
}

export interface Answer {
  status: number
  // Each test checks the fields that it expects.
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  body: any
}

export class RunningSidecar {
  readonly events: StreamEvent[] = []
  readonly exit: Promise<{ code: number | null; signal: string | null }>

  constructor(
    readonly child: ChildProcess,
    readonly port: number,
    readonly token: string,
    readonly db: string,
  ) {
    // Listening from construction on lets stop wait for the exit even if the process has already
    // ended by then.
    this.exit = new Promise((resolve) => {
      child.once('exit', (code, signal) => resolve({ code, signal }))
    })
  }

  /**
   * Error statuses are returned, not thrown, so tests can check them. The answer must be JSON, or
   * the call rejects.
   */
  async call(method: string, path: string, body?: unknown): Promise<Answer> {
    const answer = await fetch(`http://127.0.0.1:${this.port}${path}`, {
      method,
      headers: { 'Content-Type': 'application/json', 'X-Local-Token': this.token },
      body: body === undefined ? undefined : JSON.stringify(body),
    })
    return { status: answer.status, body: await answer.json() }
  }

  /** Waits for an event that fits, and returns the first one. */
  async event(fits: (event: StreamEvent) => boolean, timeoutMs = 5000): Promise<StreamEvent> {
    // Searches the list from its start every 10 ms, so an event that came before the call counts
    // as well. Repeating the call with the same condition returns the same event again.
    for (const end = Date.now() + timeoutMs; Date.now() < end; await sleep(10)) {
      const event = this.events.find(fits)
      if (event) return event
    }
    throw new Error(`no such event among ${this.events.map(({ type }) => type).join(', ')}`)
  }

  /** Connects to the event stream, whose messages are then collected in `events`. */
  async listen(): Promise<void> {
    const answer = await fetch(`http://127.0.0.1:${this.port}/events?token=${this.token}`)
    const stream = answer.body?.pipeThrough(new TextDecoderStream())
    if (!answer.ok || !stream) throw new Error(`no stream: ${answer.status}`)
    // Reads on in the background, so listen returns as soon as the stream is open.
    const read = async () => {
      let text = ''
      for await (const chunk of stream as unknown as AsyncIterable<string>) {
        // A chunk can end in the middle of a message. From 'data: {"a":1}\n\ndata: {"b"' the first
        // message is handled, and the rest waits in text for the next chunk.
        const messages = (text + chunk).split('\n\n')
        text = messages.pop() ?? ''
        for (const message of messages) {
          if (message.startsWith('data: ')) this.events.push(JSON.parse(message.slice(6)) as StreamEvent)
        }
      }
    }
    read().catch(() => {}) // the stream breaks when the sidecar ends
  }

  /** Ends the whole process group, as the application does. */
  async stop(): Promise<void> {
    // Both codes are null only while the process runs. The negative pid addresses its group, which
    // exists because startSidecar spawns it detached.
    if (this.child.exitCode === null && this.child.signalCode === null && this.child.pid) {
      process.kill(-this.child.pid, 'SIGTERM')
    }
    await this.exit
  }
}

/**
 * Passing the db of an earlier RunningSidecar starts a new process on the same file.
 */
export interface StartOptions {
  db?: string
  apiOrigin?: string
  scenario?: string
}

/** Starts the sidecar as the application does, and waits until it has printed its port. */
export async function startSidecar(options: StartOptions = {}): Promise<RunningSidecar> {
  const launcher = await installSidecar()
  const token = randomBytes(32).toString('hex')
  const db = options.db ?? join(temporaryFolder(), 'sidecar.db')
  // Port 0 lets the system choose a free port, so several sidecars can run side by side.
  const args = ['--port', '0', '--token', token, '--db', db]
  if (options.apiOrigin) args.push('--api-origin', options.apiOrigin)
  const child = spawn(launcher, args, {
    detached: true,
    stdio: ['ignore', 'pipe', 'inherit'],
    env: { ...process.env, ZELVORA_SCENARIO: options.scenario ?? 'empty' },
  })
  // Output may arrive in pieces, so nothing is parsed before a line break: '{"port":51234}\n'
  // gives 51234. An exit after that changes nothing, as the promise is already settled.
  const port = await new Promise<number>((resolve, reject) => {
    let text = ''
    child.once('exit', () => reject(new Error('the sidecar ended before its handshake')))
    child.stdout.on('data', (chunk: Buffer) => {
      text += chunk.toString()
      if (text.includes('\n')) resolve((JSON.parse(text) as { port: number }).port)
    })
  })
  return new RunningSidecar(child, port, token, db)
}
