import type { PushChannel, SidecarState } from '../bridge/channels'
import { errorText } from './errorText'
import { liveWindow } from './liveWindow'
import type { ShellWindow } from './shell/types'

/** What the lifecycle asks of the sidecar's controller. */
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

/** Decides how the application comes back to the front, and how it ends. */
export function createAppLifecycle(options: LifecycleOptions) {
  const { platform, getWindow, createWindow, isReady, getSidecar, quit, log } = options
  let phase: 'running' | 'stopping' | 'done' = 'running'
  let isLockReleased = false

  /** The next version may start while this one still waits for its sidecar, and must not find the lock taken. */
  function releaseLock(): void {
    if (isLockReleased) return
    isLockReleased = true
    options.releaseLock()
  }

  /** Starts a sidecar that stopped or gave up: the user is back, and may have mended what kept it down. */
  function ensureSidecar(): void {
    const sidecar = getSidecar()
    if (phase !== 'running' || !sidecar) return
    if (sidecar.state !== 'stopped' && sidecar.state !== 'failed') return
    sidecar
      .start()
      .catch((error: unknown) => log(`[sidecar] повторный запуск не удался: ${errorText(error)}`))
  }

  /** Brings the application to the front; answers the window when there was one already. */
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

    /** Answers whether a window was there to take it. */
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

    /** Holds the quit until the sidecar, which would outlive the host, has ended. */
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
