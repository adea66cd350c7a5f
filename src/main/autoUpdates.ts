import { type DesktopUpdateStatus, EMPTY_DESKTOP_UPDATE_STATUS } from '../bridge/channels'
import { type Clock, SYSTEM_CLOCK } from './clock'
import { errorText } from './errorText'
import type { UpdateClient } from './shell/types'

export const DEFAULT_INTERVAL_MS = 4 * 60 * 60 * 1000
export const DEFAULT_INSTALL_WATCHDOG_MS = 30_000

interface AutoUpdatesOptions {
  client: UpdateClient
  /** Whether this is an installed copy. Development builds don't update themselves. */
  isPackaged: boolean
  log: (message: string) => void
  intervalMs?: number
  installWatchdogMs?: number
  clock?: Clock
}

type Listener = (status: DesktopUpdateStatus) => void

/** Checks for updates now and then every few hours. Returns null for a development build. */
export function setupAutoUpdates(options: AutoUpdatesOptions): AutoUpdates | null {
  return options.isPackaged ? new AutoUpdates(options) : null
}

/** Turns the update client's events into the status that the window shows, and installs an update on request. */
export class AutoUpdates {
  private status = EMPTY_DESKTOP_UPDATE_STATUS
  private readonly listeners = new Set<Listener>()
  private readonly options: Required<AutoUpdatesOptions>
  private isInstallCallRunning = false
  private hasInstallCallFailed = false
  private watchdog: unknown

  constructor(options: AutoUpdatesOptions) {
    this.options = {
      intervalMs: DEFAULT_INTERVAL_MS,
      installWatchdogMs: DEFAULT_INSTALL_WATCHDOG_MS,
      clock: SYSTEM_CLOCK,
      ...options,
    }
    this.listen(options.client)
    void this.check()
  }

  getStatus(): DesktopUpdateStatus {
    return { ...this.status }
  }

  subscribe(listener: Listener): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  /** Returns whether the installation has started. The application then quits and starts again. */
  install(): boolean {
    const { client, log } = this.options
    if (this.status.phase !== 'downloaded') return false
    const { version } = this.status
    this.publish('installing', version)

    this.hasInstallCallFailed = false
    this.isInstallCallRunning = true
    try {
      client.quitAndInstall()
    } catch (error) {
      this.hasInstallCallFailed = true
      log(`[updater] не удалось установить обновление: ${errorText(error)}`)
    } finally {
      this.isInstallCallRunning = false
    }
    if (this.hasInstallCallFailed) {
      this.publish('downloaded', version)
      return false
    }

    this.startWatchdog()
    return true
  }

  /**
   * Call this when the user is asked whether to lose unsaved work. The watchdog stops until they have decided; if
   * they stay, the installation is cancelled.
   */
  async waitForUser(isLeaving: Promise<boolean>): Promise<void> {
    this.options.clock.clearTimeout(this.watchdog)
    if (!(await isLeaving)) this.abortInstall()
    else if (this.status.phase === 'installing') this.startWatchdog()
  }

  /** Cancels the installation because the application stays open. The user can then start it again. */
  abortInstall(): void {
    this.options.clock.clearTimeout(this.watchdog)
    if (this.status.phase !== 'installing') return
    this.options.client.cancelRestart()
    this.publish('downloaded', this.status.version)
  }

  private startWatchdog(): void {
    const { clock, installWatchdogMs, log } = this.options
    this.watchdog = clock.setTimeout(() => {
      if (this.status.phase !== 'installing') return
      log('[updater] приложение не перезапустилось после установки: кнопка установки возвращена')
      this.abortInstall()
    }, installWatchdogMs)
  }

  /**
   * True once an update has been downloaded. From then on there are no more checks, and late events are ignored.
   */
  private get isSettled(): boolean {
    return this.status.phase === 'downloaded' || this.status.phase === 'installing'
  }

  private listen(client: UpdateClient): void {
    client.on('checking-for-update', () => {
      if (!this.isSettled) this.publish('checking', this.status.version)
    })
    client.on('update-available', ({ version }) => this.publish('downloading', this.versionOf(version)))
    client.on('download-progress', ({ percent }) => {
      if (this.isSettled) return
      const isKnown = typeof percent === 'number' && Number.isFinite(percent)
      const rounded = isKnown ? Math.min(100, Math.max(0, Math.round(percent))) : undefined
      this.publish('downloading', this.status.version, rounded)
    })
    client.on('update-downloaded', ({ version }) => this.publish('downloaded', this.versionOf(version)))
    client.on('update-not-available', () => {
      if (!this.isSettled) this.publish('idle')
    })
    client.on('error', (error) => this.onError(error))
  }

  private onError(error: unknown): void {
    const { log } = this.options
    if (this.status.phase === 'installing') {
      log(`[updater] установка обновления не удалась: ${errorText(error)}`)
      if (this.isInstallCallRunning) this.hasInstallCallFailed = true
    } else if (this.status.phase !== 'downloaded') {
      this.publish('error', this.status.version)
      log(`[updater] проверка или загрузка обновления не удалась: ${errorText(error)}`)
    }
  }

  /** Schedules the next check only when this one has ended, so checks never overlap. */
  private async check(): Promise<void> {
    const { client, clock, intervalMs } = this.options
    if (!this.isSettled) {
      try {
        await client.checkForUpdates()
      } catch (error) {
        if (this.status.phase !== 'error') this.onError(error)
      }
    }
    clock.setTimeout(() => void this.check(), intervalMs)
  }

  private versionOf(version: unknown): string | undefined {
    return typeof version === 'string' && version !== '' ? version : this.status.version
  }

  private publish(phase: DesktopUpdateStatus['phase'], version?: string, percent?: number): void {
    this.status = {
      phase,
      revision: this.status.revision + 1,
      ...(version !== undefined && { version }),
      ...(percent !== undefined && { percent }),
    }
    for (const listener of this.listeners) listener({ ...this.status })
  }
}
