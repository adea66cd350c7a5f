import type { PushChannel } from '../../bridge/channels'
import type { Installation } from './updates/installation'

/** What `createShell` is told before it can offer anything. */
export interface ShellOptions {
  /** Names the data folder, the window's class and the lock, in lower case. */
  name: string
  /** The folder with the built host and page; an installed copy keeps its release file and sidecar there too. */
  appDir: string
}

/**
 * What the host asks of the desktop: a window, dialogs, notifications, secrets, one instance, updates.
 * The host's own logic knows only these interfaces, so another runtime could stand behind them.
 */
export interface Shell {
  readonly platform: NodeJS.Platform
  /** Whether this is an installed copy rather than a development build. */
  readonly isPackaged: boolean
  /** The application's own folder for this user; it exists, and only the user can read it. */
  readonly userDataDir: string
  /** Where the files that ship beside the application lie (the sidecar among them). */
  readonly resourcesDir: string
  readonly secrets: SecretEncryption
  readonly notifications: Notifications
  readonly updates: UpdateClient

  /** False when another instance runs already; that one then gets our command line. */
  requestSingleInstance(): Promise<boolean>
  releaseSingleInstance(): void
  registerScheme(scheme: string): void

  isReady(): boolean
  whenReady(): Promise<void>
  /** Closes the window as its user would, then asks `will-quit`, then ends the process. */
  quit(): void
  on<K extends keyof ShellEvents>(event: K, handler: ShellEvents[K]): void

  createWindow(options: WindowOptions): ShellWindow
  /** Answers the index of the pressed button. */
  showMessageBox(options: MessageBoxOptions, parent?: ShellWindow | null): Promise<number>
  /** Answers the chosen path, or null when the dialog was cancelled. */
  pickFile(options: FilePickerOptions, parent?: ShellWindow | null): Promise<string | null>
  /** `fetch` for requests to other computers: it goes through the same proxy as the window's. */
  readonly fetch: typeof fetch
  /** Opens an address in the system's default application; fails when nothing took it. */
  openExternal(url: string): Promise<void>
  /** Answers calls from the window's page. The error's message reaches the page. */
  handle(channel: string, handler: (...args: unknown[]) => unknown): void
}

export interface ShellEvents {
  'second-instance': (argv: string[]) => void
  'open-url': (url: string) => void
  'window-all-closed': () => void
  activate: () => void
  'will-quit': (event: { preventDefault(): void }) => void
}

export interface WindowOptions {
  width: number
  height: number
  title: string
  /** The page's index file; the page may load nothing from outside this file's folder. */
  indexFile: string
}

export interface ShellWindow {
  isDestroyed(): boolean
  isMinimized(): boolean
  restore(): void
  show(): void
  focus(): void
  /** Loads the page afresh; fails when it cannot be loaded (`did-fail-load` tells too). */
  load(): Promise<void>
  reload(): void
  send(channel: PushChannel, payload: unknown): void
  on<K extends keyof WindowEvents>(event: K, handler: WindowEvents[K]): void
}

export interface WindowEvents {
  closed: () => void
  'ready-to-show': () => void
  /** The page wants to leave for `url`; it stays unless the handler answers true. */
  'will-navigate': (url: string) => boolean
  /** The page asked for a new window; none is ever made. */
  'window-open': (url: string) => void
  /** The page's unload handler objected; answer true to leave all the same. */
  'unload-refused': () => Promise<boolean>
  /**
   * The page's process ended, or the whole browser's. The handler returns whether it reloads the page; a window that
   * has lost its browser closes otherwise.
   */
  'render-process-gone': (details: { reason: string; exitCode?: number }) => Promise<boolean>
  'did-fail-load': (code: number, description: string, url: string, isMainFrame: boolean) => void
  unresponsive: () => void
}

export interface MessageBoxOptions {
  type: 'warning' | 'info' | 'error'
  message: string
  detail?: string
  buttons: string[]
  defaultId: number
  cancelId: number
}

export interface FilePickerOptions {
  title: string
  filterName: string
  /** Without the dot. */
  extensions: string[]
}

export interface Notifications {
  isSupported(): Promise<boolean>
  /** Answers false when the system would not show it. */
  show(notification: { title: string; body: string; onClick: () => void }): Promise<boolean>
}

/** The system's encryption of a small secret, bound to this user. */
export interface SecretEncryption {
  isAvailable(): Promise<boolean>
  encrypt(text: string): Promise<Buffer>
  decrypt(data: Buffer): Promise<{ text: string; shouldReEncrypt: boolean }>
}

export interface UpdateClientEvents {
  'checking-for-update': () => void
  'update-available': (info: { version?: unknown }) => void
  'download-progress': (info: { percent?: unknown }) => void
  'update-downloaded': (info: { version?: unknown }) => void
  'update-not-available': () => void
  error: (error: unknown) => void
  /** The application is about to quit in order to install. */
  'before-quit-for-update': () => void
}

export interface UpdateClient {
  on<K extends keyof UpdateClientEvents>(event: K, handler: UpdateClientEvents[K]): void
  /** A found update is downloaded in the background. */
  checkForUpdates(): Promise<void>
  /** Returns before the application has quit; may fail, or report `error` during the call. */
  quitAndInstall(): void
  /** The application stays open after all: when it quits later on, it does not start again by itself. */
  cancelRestart(): void
}

/** What the shell gives `createUpdateClient` (`updates/createUpdateClient.ts`). */
export interface UpdateClientOptions {
  /** The copy that is running (`findInstallation`); null in a development build, which has no updates. */
  installation: Installation | null
  /** Quits as `Shell.quit` does; the page may still refuse. */
  quit: () => void
}
