import type { DesktopBridge } from '../../bridge/channels'

/** The host's bridge, for callers that can't do without it. */
export function desktopBridge(): DesktopBridge {
  if (!window.desktop) throw new Error('no desktop bridge')
  return window.desktop
}
