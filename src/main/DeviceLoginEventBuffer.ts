import type { DeviceLoginEvent } from '../bridge/channels'

/** Keeps the last result of a sign-in until a page reads it: the window may be closed when the result arrives. */
export class DeviceLoginEventBuffer {
  private event: DeviceLoginEvent | null = null

  set(event: DeviceLoginEvent): void {
    this.event = event
  }

  take(): DeviceLoginEvent | null {
    const { event } = this
    this.event = null
    return event
  }
}
