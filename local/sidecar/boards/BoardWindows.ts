import { type ChildProcess, spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { createProfile } from '../../../src/main/shell/browserProfile'
import { findBrowser } from '../../../src/main/shell/findBrowser'
import { QUIET_SWITCHES, SANDBOX_SWITCHES } from '../../../src/main/shell/quietSwitches'
import { type Call, HANDLED, readBytes, Refusal, Router } from '../../shared/http'
import { boardPage, type PageContent } from './boardPage'

export interface WindowOptions {
  title: string
  page: PageContent | (() => PageContent)
  /** Called with the form that the user sent. Returns the next page. */
  onSubmit?: (form: URLSearchParams) => PageContent
  /** Called when the user closes the window. */
  onClosed: () => void
}

/** Gives the user time to read the last page. */
const CLOSE_DELAY_MS = 1200

const hasDisplay = () =>
  process.env.ZELVORA_HEADLESS !== '1' &&
  (process.platform !== 'linux' || !!(process.env.DISPLAY || process.env.WAYLAND_DISPLAY))

export class BoardWindow {
  readonly secret = randomBytes(16).toString('hex')
  readonly options: WindowOptions
  readonly #onGone: () => void
  #browser: ChildProcess | null = null
  #open = true

  constructor(options: WindowOptions, onGone: () => void) {
    this.options = options
    this.#onGone = onGone
  }

  /** Starts a separate browser process, whose end means that the window is closed. */
  show(url: string, profile: string): void {
    const browser = findBrowser(process.env.ZELVORA_BROWSER)
    if (!browser || !hasDisplay()) return
    createProfile(profile)
    const own = [`--app=${url}`, `--user-data-dir=${profile}`, '--window-size=460,560']
    this.#browser = spawn(browser, [...own, ...QUIET_SWITCHES, ...SANDBOX_SWITCHES], { stdio: 'ignore' })
    this.#browser.on('error', (error) => console.error(`board window: ${error.message}`))
    this.#browser.on('exit', () => {
      rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
      this.closedByUser()
    })
  }

  closedByUser(): void {
    if (!this.#open) return
    this.#open = false
    this.#onGone()
    this.options.onClosed()
  }

  /** Closes the window after a short delay. */
  close(): void {
    if (!this.#open) return
    this.#open = false
    setTimeout(() => {
      this.#onGone()
      this.#browser?.kill()
    }, CLOSE_DELAY_MS)
  }
}

/**
 * The windows in which the user sees a job board. Each shows a page of this process, at a URL that can't be guessed.
 * Without a display no window opens, but tests can load the page.
 */
export class BoardWindows {
  /** The port of this process. Set as soon as it is known. */
  port = 0
  readonly pages = new Router()
  readonly #open = new Map<string, BoardWindow>()
  readonly #profiles: string

  /** `folder` holds the browsers' profiles. It is emptied first. */
  constructor(folder: string) {
    this.#profiles = folder
    rmSync(folder, { recursive: true, force: true })
    this.pages
      .on('GET', '/window/:secret', (call) => {
        const { title, page } = this.#find(call).options
        return sendPage(call, boardPage(title, typeof page === 'function' ? page() : page))
      })
      .on('POST', '/window/:secret', async (call) => {
        const { title, onSubmit } = this.#find(call).options
        if (!onSubmit) throw new Refusal(405, { detail: 'nothing_to_send' })
        const form = new URLSearchParams((await readBytes(call.request, 10_000)).toString())
        return sendPage(call, boardPage(title, onSubmit(form)))
      })
  }

  open(options: WindowOptions): BoardWindow {
    const window: BoardWindow = new BoardWindow(options, () => this.#open.delete(window.secret))
    this.#open.set(window.secret, window)
    window.show(this.#urlOf(window), join(this.#profiles, window.secret))
    return window
  }

  get list(): { title: string; url: string }[] {
    return [...this.#open.values()].map((window) => ({
      title: window.options.title,
      url: this.#urlOf(window),
    }))
  }

  /** For tests: acts as if the user closed the newest window. */
  closeNewest(): boolean {
    const newest = [...this.#open.values()].at(-1)
    newest?.closedByUser()
    return newest !== undefined
  }

  #urlOf(window: BoardWindow): string {
    return `http://127.0.0.1:${this.port}/window/${window.secret}`
  }

  #find({ params }: Call): BoardWindow {
    const window = this.#open.get(params.secret ?? '')
    if (!window) throw new Refusal(404, { detail: 'window_closed' })
    return window
  }
}

export function sendPage({ response }: Call, html: string): typeof HANDLED {
  response.writeHead(200, {
    'Content-Type': 'text/html; charset=utf-8',
    'Cache-Control': 'no-store',
    'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'",
    'Referrer-Policy': 'no-referrer',
  })
  response.end(html)
  return HANDLED
}
