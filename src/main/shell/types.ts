import type { PushChannel } from '../../bridge/channels'
import type { Installation } from './updates/installation'

/** Options of `createShell`. */
export interface ShellOptions {
  /** Lower-case name for the data folder, the window class and the desktop entry. */
  name: string
  /**
   * The folder with the built host and page. In an installed copy it also contains the release file and the
   * sidecar.
   */
  appDir: string
}

/**
 * Everything the host needs from the desktop: the window, dialogs, notifications, encryption, the single-instance
 * lock and updates. The host's own logic uses only these interfaces, so the implementation behind them can be
 * replaced.
 */
export interface Shell {
  readonly platform: NodeJS.Platform
  /** Whether this is an installed copy rather than a development build. */
  readonly isPackaged: boolean
  /** The application's data folder. It exists, and only the current user can access it. */
  readonly userDataDir: string
  /** The folder with the files that ship with the application, such as the sidecar. */
  readonly resourcesDir: string
  readonly secrets: SecretEncryption
  readonly notifications: Notifications
  readonly updates: UpdateClient

  /** Resolves to false if another instance is running. That one then receives our command line. */
  requestSingleInstance(): Promise<boolean>
  releaseSingleInstance(): void
  registerScheme(scheme: string): void

  isReady(): boolean
  whenReady(): Promise<void>
  /** Closes the window, unless the user wants to keep unsaved work. Then emits `will-quit` and ends the process. */
  quit(): void
  on<K extends keyof ShellEvents>(event: K, handler: ShellEvents[K]): void

  createWindow(options: WindowOptions): ShellWindow
  /** Resolves to the index of the clicked button. */
  showMessageBox(options: MessageBoxOptions, parent?: ShellWindow | null): Promise<number>
  /** Resolves to the chosen path, or to null if the user cancels. */
  pickFile(options: FilePickerOptions, parent?: ShellWindow | null): Promise<string | null>
  /** Use this `fetch` for requests to other computers: like the window, it uses the system's proxy. */
  readonly fetch: typeof fetch
  /** Opens an address in the system's default application; rejects if none opened it. */
  openExternal(url: string): Promise<void>
  /**
   * Sets the handler for one channel of calls from the page. If the handler throws, the page's call is rejected
   * with the same message.
   */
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
  /** The language of the page's texts, such as "en". Empty until the page has set it. */
  readonly language: string
  isDestroyed(): boolean
  isMinimized(): boolean
  restore(): void
  show(): void
  focus(): void
  /** Loads the page from the start. Rejects if that fails; `did-fail-load` is emitted too. */
  load(): Promise<void>
  reload(): void
  send(channel: PushChannel, payload: unknown): void
  on<K extends keyof WindowEvents>(event: K, handler: WindowEvents[K]): void
}

export interface WindowEvents {
  closed: () => void
  'ready-to-show': () => void
  /** The page is about to navigate to `url`. The handler returns true to allow it. */
  'will-navigate': (url: string) => boolean
  /** The page tried to open a new window. None is created. */
  'window-open': (url: string) => void
  /** The page has unsaved work and prevents its unloading. The handler resolves to true to unload it anyway. */
  'unload-refused': () => Promise<boolean>
  /**
   * The page's process or the whole browser has ended. The handler resolves to true if it reloads the page. If the
   * browser has ended and no handler reloads the page, the window closes.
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
  /** Resolves to false if the system didn't show it. */
  show(notification: { title: string; body: string; onClick: () => void }): Promise<boolean>
}

/** Encryption of small secrets that only the current user can read. */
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
  /** If there is an update, it is also downloaded. */
  checkForUpdates(): Promise<void>
  /** Returns before the application has quit. If the installation fails, this throws or emits `error`. */
  quitAndInstall(): void
  /**
   * Call this when the application stays open after `quitAndInstall`: it then doesn't start again after a later
   * quit.
   */
  cancelRestart(): void
}

/** Options of `createUpdateClient` (`updates/createUpdateClient.ts`). */
export interface UpdateClientOptions {
  /** The running copy, as `findInstallation` returns it. Null in a development build, which has no updates. */
  installation: Installation | null
  /** Same as `Shell.quit`: unsaved work can prevent it. */
  quit: () => void
}
