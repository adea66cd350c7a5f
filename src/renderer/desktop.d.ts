import type { DesktopBridge } from '../bridge/channels'

declare global {
  interface Window {
    /** The host's bridge; present only inside the desktop shell. */
    readonly desktop?: DesktopBridge
  }
}
