import type { DesktopBridge } from '../../bridge/channels'

/** Returns the bridge to the host, or throws without one. */
export function desktopBridge(): DesktopBridge {
  if (!window.desktop) throw new Error('no desktop bridge')
  return window.desktop
}

/** Returns the bridge, or an empty object outside the desktop application. For callers that can do without it. */
export function offeredByDesktop(): Partial<DesktopBridge> {
  return window.desktop ?? {}
}
