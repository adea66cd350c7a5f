import type { PushChannel, SidecarState } from '../bridge/channels'
import { errorText } from './errorText'
import { liveWindow } from './liveWindow'
import type { ShellWindow } from './shell/types'

/** The part of `SidecarController` that is used here. */
interface Sidecar {
  readonly state: SidecarState
  start(): Promise<unknown>
  stopAndWait(): Promise<void>
}

interface LifecycleOptions {
  platform: NodeJS.Platform
  getWindow: () => ShellWindow | null
  createWindow: () => unknown
  isReady: () => boolean
  getSidecar: () => Sidecar | null
  quit: () => void
  releaseLock: () => void
  log: (message: string) => void
}

export type AppLifecycle = ReturnType<typeof createAppLifecycle>

/** Brings the window to the front when the user returns, and stops the sidecar before the application quits. */
export function createAppLifecycle(options: LifecycleOptions) {
  const { platform, getWindow, createWindow, isReady, getSidecar, quit, log } = options
  let phase: 'running' | 'stopping' | 'done' = 'running'
  let isLockReleased = false

  /**
   * Releases the single-instance lock early: after an update the new version starts while this one is still waiting
   * for its sidecar to end.
   */
  function releaseLock(): void {
    if (isLockReleased) return
    isLockReleased = true
    options.releaseLock()
  }

  /** Starts the sidecar again if it has stopped or failed. Called whenever the user returns to the application. */
  function ensureSidecar(): void {
    const sidecar = getSidecar()
    if (phase !== 'running' || !sidecar) return
    if (sidecar.state !== 'stopped' && sidecar.state !== 'failed') return
    sidecar
      .start()
      .catch((error: unknown) => log(`[sidecar] повторный запуск не удался: ${errorText(error)}`))
  }

  /** Shows and focuses the window, or creates one. Returns the window only if it already existed. */
  function showMainWindow(): ShellWindow | null {
    if (phase !== 'running') return null
    const window = liveWindow(getWindow())
    if (!window && !isReady()) return null
    ensureSidecar()
    if (!window) {
      createWindow()
      return null
    }
    if (window.isMinimized()) window.restore()
    window.show()
    window.focus()
    return window
  }

  async function stopSidecar(): Promise<void> {
    try {
      await getSidecar()?.stopAndWait()
    } catch (error) {
      log(`[sidecar] остановка на выходе не удалась: ${errorText(error)}`)
    }
    phase = 'done'
    setImmediate(quit)
  }

  return {
    ensureSidecar,
    showMainWindow,

    /** Returns false when there is no window to send to. */
    send(channel: PushChannel, payload: unknown): boolean {
      const window = liveWindow(getWindow())
      window?.send(channel, payload)
      return window !== null
    },

    onActivate(): void {
      if (phase !== 'running' || !isReady()) return
      ensureSidecar()
      if (!liveWindow(getWindow())) createWindow()
    },

    onWindowAllClosed(): void {
      if (platform !== 'darwin') quit()
    },

    /**
     * Delays quitting until the sidecar has ended. It has its own process group and would keep running without the
     * host.
     */
    onWillQuit(event: { preventDefault(): void }): void {
      if (phase === 'done') return
      event.preventDefault()
      if (phase === 'stopping') return
      phase = 'stopping'
      releaseLock()
      void stopSidecar()
    },

    onBeforeQuitForUpdate: releaseLock,
  }
}
