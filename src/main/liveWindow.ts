import type { ShellWindow } from './shell/types'

/** Returns the window, or null if it has been closed: calls on a closed window fail. */
export function liveWindow(window: ShellWindow | null): ShellWindow | null {
  return window && !window.isDestroyed() ? window : null
}
