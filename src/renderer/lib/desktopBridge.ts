import type { DesktopBridge } from '../../bridge/channels'

/** The host's bridge, for callers that can't do without it. */
export function desktopBridge(): DesktopBridge {
  if (!window.desktop) throw new Error('no desktop bridge')
  return window.desktop
}

/** What the host offers, for callers that have another way: nothing at all outside the desktop shell. */
export function offeredByDesktop(): Partial<DesktopBridge> {
  return window.desktop ?? {}
}
