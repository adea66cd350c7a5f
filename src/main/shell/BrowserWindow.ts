import { setTimeout as sleep } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import type { PushChannel } from '../../bridge/channels'
import type { WindowReport } from '../../bridge/guardScript'
import { askInBrowser, isQuestionPage } from './askInBrowser'
import { BridgeTransport, type CallHandler } from './BridgeTransport'
import { HangWatch } from './HangWatch'
import { Listeners } from './Listeners'
import { PageSession } from './PageSession'
import { pickFileInPage } from './pickFileInPage'
import { servePage } from './servePage'
import type { Browser } from './startBrowser'
import type { FilePickerOptions, MessageBoxOptions, ShellWindow, WindowEvents, WindowOptions } from './types'

interface Page {
  browser: Browser
  session: PageSession
  bridge: BridgeTransport
  /** Settles when all that the page must find is in place. */
  prepared: Promise<unknown>
}

/** How long a browser may take to show its first page. */
const START_TIMEOUT = 30_000
/** How long a page may take to close before its browser is closed without asking it. */
const CLOSE_TIMEOUT = 3000
/** How long a page that is to be reloaded may keep silent before its scripts are ended. */
const PING_TIMEOUT = 1000

/** The application's window: one page in a browser of its own. */
export class BrowserWindow implements ShellWindow {
  private readonly listeners = new Listeners<WindowEvents>()
  private readonly page: string
  /** Where the page is now; its route follows the `#`. */
  private address: string
  private opened: Promise<Page>
  private readonly hangWatch: HangWatch
  private destroyed = false
  private hidden = false
  private shown = false
  /** Whether the page is being replaced; when it is unloaded otherwise, its window is closing. */
  private isReloading = false
  private crashed = false
  private isBrowserGone = false
  /** The user gave up what the page wanted to keep. */
  private leaveAnyway = false
  /** The window has to close, whatever the page wants to keep. */
  private forced = false
  private asking = false
  private closeTimer: NodeJS.Timeout | undefined
  private closing: { promise: Promise<boolean>; settle: (closed: boolean) => void } | null = null

  constructor(
    private readonly options: WindowOptions,
    private readonly startBrowser: () => Promise<Browser>,
    private readonly handlers: ReadonlyMap<string, CallHandler>,
    /** Tells the user why no window opens. */
    private readonly reportFailure: (error: unknown) => Promise<void>,
  ) {
    this.page = pathToFileURL(options.indexFile).href
    this.address = this.page
    this.hangWatch = new HangWatch(
      () => this.run(({ session }) => ping(session)),
      () => this.listeners.emit('unresponsive'),
    )
    this.opened = this.open()
  }

  isDestroyed(): boolean {
    return this.destroyed
  }

  isMinimized(): boolean {
    return this.hidden
  }

  restore(): void {
    void this.run(async ({ browser, session }) => {
      const { windowId, bounds } = await browser.pipe.send('Browser.getWindowForTarget', {
        targetId: session.targetId,
      })
      if (bounds.windowState !== 'minimized') return
      await browser.pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
    })
  }

  show(): void {
    this.focus()
  }

  focus(): void {
    void this.run(({ session }) => session.send('Page.bringToFront'))
  }

  load(): Promise<void> {
    return this.navigate(this.page)
  }

  reload(): void {
    if (this.isBrowserGone) {
      this.isBrowserGone = false
      this.opened = this.open()
      void this.run(() => this.navigate(this.address))
      return
    }
    void this.run(async ({ session }) => {
      // A page that hangs in a loop would never come to unload itself.
      const answers = this.crashed || (await Promise.race([ping(session), sleep(PING_TIMEOUT)]))
      if (!answers) await session.send('Runtime.terminateExecution')
      await session.send('Page.reload')
    })
  }

  send(channel: PushChannel, payload: unknown): void {
    void this.run(({ bridge }) => bridge.push(channel, payload))
  }

  on<K extends keyof WindowEvents>(event: K, handler: WindowEvents[K]): void {
    this.listeners.on(event, handler)
  }

  /**
   * Closes the window as its user would; false when the user chose to stay. With `force` nobody is asked.
   */
  close({ force = false } = {}): Promise<boolean> {
    if (this.destroyed) return Promise.resolve(true)
    this.forced ||= force
    this.closing ??= deferred()
    void this.run((page) => this.requestClose(page))
    return this.closing.promise
  }

  /** The id of the browser's process, by which the desktop knows its windows. */
  async pid(): Promise<number> {
    return (await this.opened).browser.pid
  }

  /** Doesn't call the page unresponsive while its user answers a question about it. */
  async whileAsking<T>(question: () => Promise<T>): Promise<T> {
    const goOn = this.hangWatch.pause()
    try {
      return await question()
    } finally {
      goOn()
    }
  }

  /** Asks in a small window over this one. */
  async ask(question: MessageBoxOptions): Promise<number> {
    if (this.isBrowserGone) return question.cancelId
    const { browser, session } = await this.opened
    return askInBrowser(browser, session.targetId, this.options.title, question)
  }

  /** Lets the page's browser ask for a file. */
  async pickFile(options: FilePickerOptions): Promise<string | null> {
    return pickFileInPage((await this.opened).session, options)
  }

  /** Settles when the window's browser has ended too. */
  async browserEnded(): Promise<void> {
    await this.opened.then(
      ({ browser }) => browser.ended,
      () => {},
    )
  }

  private open(): Promise<Page> {
    const opened = this.startPage()
    opened
      .then(async ({ browser, prepared }) => {
        await prepared
        void browser.ended.then(() => this.browserGone())
      })
      .catch(async (error: unknown) => {
        if (!this.destroyed && !this.closing) await this.reportFailure(error)
        this.end()
      })
    return opened
  }

  private async navigate(url: string): Promise<void> {
    const { session } = await this.opened
    const { errorText } = await session.send('Page.navigate', { url })
    if (errorText) throw new Error(`${url} did not load: ${errorText}`)
  }

  private async startPage(): Promise<Page> {
    const browser = await this.startBrowser()
    const { pipe } = browser
    const timer = setTimeout(() => browser.kill(), START_TIMEOUT).unref()
    const session = await PageSession.attach(pipe, await firstPage(browser))
    clearTimeout(timer)
    const bridge = new BridgeTransport(session, this.handlers, (report) => this.take(report))

    // The sandbox stops the page's own scripts, but not a click with Ctrl or the browser's commands.
    pipe.on('Target.targetCreated', undefined, ({ targetInfo: { type, targetId, url } }) => {
      if (type !== 'page' || targetId === session.targetId || isQuestionPage(url)) return
      pipe.send('Target.closeTarget', { targetId }).catch(() => {})
      if (!/^(chrome|about):|^$/.test(url)) this.listeners.emit('window-open', url)
    })
    pipe.on('Target.targetDestroyed', undefined, ({ targetId }) => {
      if (targetId !== session.targetId) return
      this.end()
      // Without its window the browser has nothing left to do, a question's window included.
      pipe.send('Browser.close').catch(() => {})
    })
    pipe.on('Target.targetCrashed', undefined, ({ targetId, status, errorCode }) => {
      if (targetId !== session.targetId) return
      this.crashed = true
      this.hangWatch.stop()
      void this.listeners.emit('render-process-gone', { reason: status, exitCode: errorCode })
    })
    const served = servePage(session, this.options.indexFile, {
      // Until its process has started, the page can be asked for, but not prepared.
      ready: () => prepared,
      // The page that the window opens with may still be on its way.
      mayLeave: (url) => url === browser.bootPage || this.mayLeave(url),
      onFailure: (...failure) => this.listeners.emit('did-fail-load', ...failure),
    })
    // Both come before the page can object, the first for the browser's own commands, the second for the page's.
    session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (frameId === session.targetId && navigationType !== 'sameDocument') this.isReloading = true
    })
    session.on('Page.frameRequestedNavigation', ({ frameId, reason }) => {
      if (frameId === session.targetId && reason === 'reload') this.isReloading = true
    })
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === session.targetId) this.address = url
    })
    session.on('Page.windowOpen', ({ url }) => this.listeners.emit('window-open', url))
    session.on('Page.loadEventFired', () => this.pageLoaded())
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') void this.run(() => this.unloadRefused(session))
    })

    const prepared = Promise.all([session.send('Page.enable'), served, bridge.install(this.page)])
    return { browser, session, bridge, prepared }
  }

  private pageLoaded(): void {
    this.crashed = false
    this.isReloading = false
    this.leaveAnyway = false
    this.hangWatch.start()
    if (this.shown) return
    this.shown = true
    this.listeners.emit('ready-to-show')
  }

  /** The browser's process ended although nobody closed the window. */
  private async browserGone(): Promise<void> {
    if (this.destroyed) return
    if (this.closing) return this.end()
    this.hangWatch.stop()
    this.isBrowserGone = true
    const answers = await Promise.all(this.listeners.emit('render-process-gone', { reason: 'browser-gone' }))
    if (!answers.some(Boolean)) this.end()
  }

  private end(): void {
    if (this.destroyed) return
    this.destroyed = true
    this.hangWatch.stop()
    clearTimeout(this.closeTimer)
    this.closing?.settle(true)
    this.listeners.emit('closed')
  }

  /** Does something with the page, or nothing when the window has gone meanwhile. */
  private async run(action: (page: Page) => unknown): Promise<void> {
    try {
      await action(await this.opened)
    } catch (error) {
      if (!this.destroyed) console.warn('[window]', error)
    }
  }

  private take(report: WindowReport): void {
    if ('hidden' in report) this.hidden = report.hidden
    else if (this.mayLeave(report.leave)) {
      void this.run(({ session }) => session.send('Page.navigate', { url: report.leave }))
    }
  }

  private mayLeave(url: string): boolean {
    this.isReloading = false
    return this.listeners.emit('will-navigate', url).some(Boolean)
  }

  private async requestClose({ browser, session }: Page): Promise<void> {
    clearTimeout(this.closeTimer)
    // Until the user has given up unsaved work, a busy page gets all the time it needs to object.
    if (this.forced || this.leaveAnyway) {
      this.closeTimer = setTimeout(
        () => void browser.pipe.send('Browser.close').catch(() => {}),
        CLOSE_TIMEOUT,
      )
    }
    while (!this.destroyed) {
      try {
        await session.send('Page.close')
        return
      } catch {
        // A page in the middle of its navigation can't be closed; the next moment it can.
        await sleep(50)
      }
    }
  }

  /** The page objected to being unloaded: the host asks its user, and what was begun is then done after all. */
  private async unloadRefused(session: PageSession): Promise<void> {
    clearTimeout(this.closeTimer)
    const accept = this.leaveAnyway || this.forced
    await session.send('Page.handleJavaScriptDialog', { accept })
    if (accept || this.asking) return
    this.asking = true
    const { isReloading } = this
    this.isReloading = false
    const answers = await Promise.all(this.listeners.emit('unload-refused'))
    this.asking = false
    if (!answers.some(Boolean)) {
      this.closing?.settle(false)
      this.closing = null
      return
    }
    this.leaveAnyway = true
    if (isReloading && !this.closing) this.reload()
    else await this.run((page) => this.requestClose(page))
  }
}

const ping = (session: PageSession) => session.send('Runtime.evaluate', { expression: '0' })

async function firstPage({ pipe, ended }: Browser): Promise<string> {
  const found = new Promise<string>((resolve, reject) => {
    pipe.on('Target.targetCreated', undefined, ({ targetInfo }) => {
      if (targetInfo.type === 'page') resolve(targetInfo.targetId)
    })
    void ended.then(() => reject(new Error('The browser ended before it had a window')))
  })
  const [targetId] = await Promise.all([found, pipe.send('Target.setDiscoverTargets', { discover: true })])
  return targetId
}

function deferred(): { promise: Promise<boolean>; settle: (closed: boolean) => void } {
  let settle: (closed: boolean) => void = () => {}
  const promise = new Promise<boolean>((resolve) => (settle = resolve))
  return { promise, settle }
}
