/*
 * Runs the fake host as a child process and turns its JSON lines into promises and a list of
 * events. A call is written with a new id, and the answer with that id settles its promise. Events
 * pile up in `events`, where tests count them or wait for them. Playwright attaches separately,
 * through the user data folder, to reach the page itself.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import type { Browser, Page } from 'playwright-core'
import { vi } from 'vitest'
import { attach, removeFolder } from '../../../scripts/lib/app.mjs'
import { DIST } from '../../../scripts/lib/paths.mjs'

/** A small page with the same content policy as the real one. */
export const PAGE_FOLDER = fileURLToPath(new URL('page', import.meta.url))

interface Event {
  event: string
  args: unknown[]
}

export const until = <T>(test: () => T) => vi.waitUntil(test, { timeout: 30_000, interval: 20 })

/** Starts and controls the process of `fakeHost.ts`. */
export class FakeHost {
  readonly events: Event[] = []
  /**
   * Calls by id, with the functions that settle their promises.
   */
  private readonly waiting = new Map<
    number,
    { resolve: (value: unknown) => void; reject: (e: Error) => void }
  >()
  private lastId = 0
  private browser: Browser | null = null
  readonly ended: Promise<number | null>

  private constructor(
    readonly userData: string,
    private readonly child: ReturnType<typeof spawn>,
  ) {
    // Null if a signal ended the process. Listening from the start means that an exit is noticed
    // even before anyone awaits it.
    this.ended = new Promise((resolve) => child.once('exit', resolve))
    if (!child.stdout) throw new Error('no output')
    createInterface(child.stdout).on('line', (line) => {
      const message = JSON.parse(line) as Event | { id: number; value?: unknown; error?: string }
      if ('event' in message) {
        this.events.push(message)
        return
      }
      const call = this.waiting.get(message.id)
      if (message.error === undefined) call?.resolve(message.value)
      else call?.reject(new Error(message.error))
    })
  }

  static async start({
    env = {},
    args = [],
    userData = mkdtempSync(join(tmpdir(), 'zelvora-shell-')),
  }: { env?: Record<string, string>; args?: string[]; userData?: string } = {}): Promise<FakeHost> {
    const child = spawn(process.execPath, [join(DIST, 'fakeHost', 'host.js'), ...args], {
      stdio: ['pipe', 'pipe', 'inherit'],
      env: {
        ...process.env,
        ZELVORA_HEADLESS: '1',
        ZELVORA_DEBUG_PORT: '1',
        ZELVORA_USER_DATA: userData,
        ...env,
      },
    })
    const host = new FakeHost(userData, child)
    // The host says this once it holds the single instance and reads commands.
    await host.heard('started')
    return host
  }

  call<T = unknown>(method: string, ...args: unknown[]): Promise<T> {
    const id = ++this.lastId
    this.child.stdin?.write(`${JSON.stringify({ id, method, args })}\n`)
    // Registering after the write is early enough: the answer is read in a later turn of the event
    // loop.
    return new Promise((resolve, reject) => this.waiting.set(id, { resolve: resolve as never, reject }))
  }

  /** Waits until an event has occurred at least `times` times, and returns its last arguments. */
  async heard(event: string, times = 1): Promise<unknown[]> {
    // Counts past events too, so an event that came before this call ends the wait at once.
    await until(() => this.count(event) >= times)
    return this.events.findLast((each) => each.event === event)?.args ?? []
  }

  count(event: string): number {
    return this.events.filter((each) => each.event === event).length
  }

  /** The window's page in Playwright. */
  async page(): Promise<Page> {
    const { browser, page } = await attach(this.userData)
    this.browser = browser
    return page
  }

  pages(): Page[] {
    // Empty until `page()` has attached to the browser.
    return this.browser?.contexts().flatMap((context) => context.pages()) ?? []
  }

  kill(signal: NodeJS.Signals): Promise<number | null> {
    this.child.kill(signal)
    return this.ended
  }

  async stop(): Promise<void> {
    // Also works after the process has ended: `ended` is then already settled, and only the folder
    // remains to be removed.
    await this.kill('SIGTERM')
    await removeFolder(this.userData)
  }
}
