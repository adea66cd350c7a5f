import type { DesktopBridge } from '../bridge/channels'

declare global {
  interface Window {
    /** The bridge to the host; missing when the page runs in an ordinary browser. */
    readonly desktop?: DesktopBridge
  }
}
