import { setTimeout as sleep } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import type { PushChannel } from '../../bridge/channels'
import type { WindowReport } from '../../bridge/guardScript'
import { BridgeTransport, type CallHandler } from './BridgeTransport'
import { HangWatch } from './HangWatch'
import { Listeners } from './Listeners'
import { isMessageBoxPage, type MessageBox, openMessageBox } from './openMessageBox'
import { PageSession } from './PageSession'
import { pickFileInPage } from './pickFileInPage'
import { servePage } from './servePage'
import type { Browser } from './startBrowser'
import type { FilePickerOptions, MessageBoxOptions, ShellWindow, WindowEvents, WindowOptions } from './types'

interface Page {
  browser: Browser
  session: PageSession
  bridge: BridgeTransport
  /** Resolves when the bridge and the page files are in place. The page must not load before that. */
  prepared: Promise<unknown>
}

/** How long a browser may take to show its first page. */
const START_TIMEOUT = 60_000
/**
 * How long a page may take to close when there is no more unsaved work to ask about. After that its browser is
 * closed.
 */
const CLOSE_TIMEOUT = 3000
/** How long the desktop may take to restore a minimised window that is brought to the front. */
const RESTORE_TIMEOUT = 500
/** How long a page may take to respond before a reload terminates its scripts. */
const PING_TIMEOUT = 1000
/** How long the browser may take to terminate them. */
const TERMINATE_TIMEOUT = 5000

/** The application's window: one page in a browser process of its own. */
export class BrowserWindow implements ShellWindow {
  language = ''
  private readonly listeners = new Listeners<WindowEvents>()
  private readonly page: string
  /** The page's current address. The part after the `#` is its route. */
  private address: string
  private opened: Promise<Page>
  private readonly hangWatch: HangWatch
  private isClosed = false
  private hidden = false
  private shown = false
  /** Whether the page is being reloaded. If it unloads for another reason, its window is closing. */
  private isReloading = false
  /** Whether the question about unsaved work is about a reload. */
  private wantsReload = false
  private crashed = false
  private isBrowserGone = false
  /** The user has agreed to lose unsaved work. */
  private leaveAnyway = false
  /** The window must close even if there is unsaved work. */
  private isForced = false
  private isAsking = false
  /** The message box that is open over this window, if the browser shows it. */
  private messageBox: MessageBox | null = null
  private closeTimer: NodeJS.Timeout | undefined
  private closing: { promise: Promise<boolean>; settle: (closed: boolean) => void } | null = null

  constructor(
    private readonly options: WindowOptions,
    private readonly startBrowser: () => Promise<Browser>,
    private readonly handlers: ReadonlyMap<string, CallHandler>,
    /** Shows the user why the window could not open. */
    private readonly reportFailure: (error: unknown) => Promise<void>,
  ) {
    this.page = pathToFileURL(options.indexFile).href
    this.address = this.page
    this.hangWatch = new HangWatch(
      () => this.withPage(({ session }) => ping(session)),
      () => this.listeners.emit('unresponsive'),
    )
    this.opened = this.open()
  }

  isDestroyed(): boolean {
    return this.isClosed
  }

  isMinimized(): boolean {
    return this.hidden
  }

  restore(): void {
    void this.withPage(async ({ browser, session }) => {
      const findWindow = () => browser.pipe.send('Browser.getWindowForTarget', { targetId: session.targetId })
      // The desktop restores a window that comes to the front, and remembers whether it was maximised.
      await session.send('Page.bringToFront')
      for (const end = Date.now() + RESTORE_TIMEOUT; Date.now() < end; await sleep(50)) {
        if ((await findWindow()).bounds.windowState !== 'minimized') return
      }
      const { windowId } = await findWindow()
      await browser.pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
    })
  }

  show(): void {
    this.focus()
  }

  focus(): void {
    void this.withPage(async ({ session }) => {
      await session.send('Page.bringToFront')
      // A page that hangs doesn't report its focus.
      await this.messageBox?.bringToFront()
    })
  }

  load(): Promise<void> {
    return this.navigate(this.page)
  }

  reload(): void {
    if (this.isBrowserGone) {
      this.isBrowserGone = false
      this.opened = this.open()
      void this.withPage(() => this.navigate(this.address))
      return
    }
    void this.withPage(async ({ browser, session }) => {
      // A page that hangs in a loop would never come to unload itself.
      const isResponding = this.crashed || (await Promise.race([ping(session), sleep(PING_TIMEOUT)]))
      if (!isResponding) {
        const terminated = session.send('Runtime.terminateExecution').then(() => true)
        if (!(await Promise.race([terminated, sleep(TERMINATE_TIMEOUT)]))) {
          // The browser itself hangs. When it has ended, a new one opens the page again.
          browser.kill()
          return
        }
      }
      await session.send('Page.reload')
    })
  }

  send(channel: PushChannel, payload: unknown): void {
    void this.withPage(({ bridge }) => bridge.push(channel, payload))
  }

  on<K extends keyof WindowEvents>(event: K, handler: WindowEvents[K]): void {
    this.listeners.on(event, handler)
  }

  /**
   * Closes the window. Resolves to false if the user wants to keep unsaved work. With `force` they are not asked.
   */
  close({ force = false } = {}): Promise<boolean> {
    if (this.isClosed) return Promise.resolve(true)
    this.isForced ||= force
    this.closing ??= deferred()
    void this.withPage((page) => this.requestClose(page))
    return this.closing.promise
  }

  /** Returns the browser's process id, which the desktop uses to identify the window. */
  async pid(): Promise<number> {
    return (await this.opened).browser.pid
  }

  /** Shows a dialog. While it is open, the page is not checked for hanging. */
  async withoutHangWatch<T>(showDialog: () => Promise<T>): Promise<T> {
    const resume = this.hangWatch.pause()
    try {
      return await showDialog()
    } finally {
      resume()
    }
  }

  /** Resolves to false if the browser has ended, hangs or can't open another window. A page that hangs doesn't matter. */
  async canShowMessageBox(): Promise<boolean> {
    if (this.isBrowserGone) return false
    const { browser } = await this.opened
    if (!browser.canOpenWindow()) return false
    const response = browser.pipe.send('Browser.getVersion').then(
      () => true,
      () => false,
    )
    return Promise.race([response, sleep(PING_TIMEOUT, false)])
  }

  /** Shows a message box as a small browser window over this one. */
  async showMessageBox(options: MessageBoxOptions): Promise<number> {
    if (this.isBrowserGone) return options.cancelId
    const { browser, session } = await this.opened
    const messageBox = await openMessageBox(browser, session.targetId, this.options.title, options)
    this.messageBox = messageBox
    try {
      // The user may have clicked this window meanwhile.
      void messageBox.bringToFront()
      return await messageBox.clicked
    } finally {
      this.messageBox = null
    }
  }

  /** Opens the browser's own file dialog. */
  async pickFile(options: FilePickerOptions): Promise<string | null> {
    return pickFileInPage((await this.opened).session, options)
  }

  /** Resolves when the window's browser process has ended. */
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
        if (!this.isClosed && !this.closing) await this.reportFailure(error)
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
    openLocalStorage(session)
    const bridge = new BridgeTransport(session, this.handlers, (report) => this.onReport(report))

    // The page's scripts can't open windows, but Ctrl+click and the browser's shortcuts can.
    pipe.on('Target.targetCreated', undefined, ({ targetInfo: { type, targetId, url } }) => {
      if (type !== 'page' || targetId === session.targetId || isMessageBoxPage(url)) return
      pipe.send('Target.closeTarget', { targetId }).catch(() => {})
      if (!/^(chrome|about):|^$/.test(url)) this.listeners.emit('window-open', url)
    })
    pipe.on('Target.targetDestroyed', undefined, ({ targetId }) => {
      if (targetId !== session.targetId) return
      this.end()
      // This also closes a message box that is still open.
      pipe.send('Browser.close').catch(() => {})
    })
    pipe.on('Target.targetCrashed', undefined, ({ targetId, status, errorCode }) => {
      if (targetId !== session.targetId) return
      this.crashed = true
      this.hangWatch.stop()
      void this.listeners.emit('render-process-gone', { reason: status, exitCode: errorCode })
    })
    const served = servePage(session, this.options.indexFile, {
      // The browser can request the page before everything is in place. The response then waits.
      ready: () => prepared,
      // The boot page may still be loading.
      mayLeave: (url) => url === browser.bootPage || this.mayLeave(url),
      onFailure: (...failure) => this.listeners.emit('did-fail-load', ...failure),
    })
    // Both events come before `beforeunload`: the first one for a reload by the browser, the second one for a
    // reload by the page.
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
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === session.targetId) this.pageReplaced()
    })
    session.on('Page.loadEventFired', () => this.pageLoaded())
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') void this.withPage(() => this.unloadRefused(session))
    })

    const prepared = Promise.all([session.send('Page.enable'), served, bridge.install(this.page)])
    return { browser, session, bridge, prepared }
  }

  /** Called when a new document replaces the old one; its pictures may take much longer to load. */
  private pageReplaced(): void {
    this.crashed = false
    this.isReloading = false
    this.leaveAnyway = false
  }

  private pageLoaded(): void {
    this.hangWatch.start()
    if (this.shown) return
    this.shown = true
    this.listeners.emit('ready-to-show')
  }

  /** Called when the browser process ends while the window should be open. */
  private async browserGone(): Promise<void> {
    if (this.isClosed) return
    if (this.closing) return this.end()
    this.hangWatch.stop()
    this.isBrowserGone = true
    const reloads = await Promise.all(this.listeners.emit('render-process-gone', { reason: 'browser-gone' }))
    if (!reloads.some(Boolean)) this.end()
  }

  private end(): void {
    if (this.isClosed) return
    this.isClosed = true
    this.hangWatch.stop()
    clearTimeout(this.closeTimer)
    this.closing?.settle(true)
    this.listeners.emit('closed')
  }

  /** Runs `action` with the page, if it opens. Errors are ignored if the window has been closed meanwhile. */
  private async withPage(action: (page: Page) => unknown): Promise<void> {
    // `open` reports why it didn't.
    const page = await this.opened.catch(() => null)
    if (!page) return
    try {
      await action(page)
    } catch (error) {
      if (!this.isClosed) console.warn('[window]', error)
    }
  }

  private onReport(report: WindowReport): void {
    if ('hidden' in report) this.hidden = report.hidden
    // To the desktop, the two windows have nothing to do with each other.
    else if ('focused' in report) void this.withPage(() => this.messageBox?.bringToFront())
    else if ('background' in report) {
      this.language = report.language
      void this.withPage(({ browser }) => browser.rememberBackground(report.background))
    } else if (this.mayLeave(report.leave)) {
      void this.withPage(({ session }) => session.send('Page.navigate', { url: report.leave }))
    }
  }

  private mayLeave(url: string): boolean {
    this.isReloading = false
    return this.listeners.emit('will-navigate', url).some(Boolean)
  }

  private async requestClose({ browser, session }: Page): Promise<void> {
    clearTimeout(this.closeTimer)
    // Without `force`, a busy page gets all the time it needs: it may have unsaved work.
    if (this.isForced || this.leaveAnyway) {
      this.closeTimer = setTimeout(() => {
        void browser.pipe.send('Browser.close').catch(() => {})
        this.closeTimer = setTimeout(() => browser.kill(), CLOSE_TIMEOUT)
      }, CLOSE_TIMEOUT)
    }
    while (!this.isClosed) {
      try {
        await session.send('Page.close')
        return
      } catch {
        // A page can't be closed while it is navigating, so try again.
        await sleep(50)
      }
    }
  }

  /** The page has unsaved work. Asks the user, and repeats the close or reload if they agree to lose it. */
  private async unloadRefused(session: PageSession): Promise<void> {
    clearTimeout(this.closeTimer)
    const accept = this.leaveAnyway || this.isForced
    await session.send('Page.handleJavaScriptDialog', { accept })
    if (accept) return
    // Somebody who presses F5 and then Alt+F4 wants to close the window.
    this.wantsReload = this.isReloading
    this.isReloading = false
    if (this.isAsking) return void this.messageBox?.bringToFront()
    this.isAsking = true
    const agreements = await Promise.all(this.listeners.emit('unload-refused'))
    this.isAsking = false
    if (!agreements.some(Boolean)) {
      this.closing?.settle(false)
      this.closing = null
      return
    }
    this.leaveAnyway = true
    if (this.wantsReload && !this.closing) this.reload()
    else await this.withPage((page) => this.requestClose(page))
  }
}

/**
 * The browser opens its database of local storage when it is needed first, and the page would wait for that. Deleting
 * the data of an address that has none opens it earlier.
 */
function openLocalStorage(session: PageSession): void {
  session
    .send('Storage.clearDataForOrigin', { origin: 'https://none.invalid', storageTypes: 'local_storage' })
    .catch(() => {})
}

const ping = (session: PageSession) => session.send('Runtime.evaluate', { expression: '0' })

async function firstPage({ executable, pipe, ended }: Browser): Promise<string> {
  const found = new Promise<string>((resolve) => {
    pipe.on('Target.targetCreated', undefined, ({ targetInfo }) => {
      if (targetInfo.type === 'page') resolve(targetInfo.targetId)
    })
  })
  // Rejects if the browser ends, and the reason is then the one below.
  pipe.send('Target.setDiscoverTargets', { discover: true }).catch(() => {})
  const targetId = await Promise.race([found, ended])
  if (!targetId)
    throw new Error(`${executable} ended before it had a window. Start it in a terminal to see why.`)
  return targetId
}

function deferred(): { promise: Promise<boolean>; settle: (closed: boolean) => void } {
  let settle: (closed: boolean) => void = () => {}
  const promise = new Promise<boolean>((resolve) => (settle = resolve))
  return { promise, settle }
}
