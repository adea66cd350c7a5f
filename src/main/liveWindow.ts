import type { ShellWindow } from './shell/types'

/** The window if it is still there: a closed one stays an object on which every call fails. */
export function liveWindow(window: ShellWindow | null): ShellWindow | null {
  return window && !window.isDestroyed() ? window : null
}
