import type { DeviceLoginEvent } from '../bridge/channels'

/** Holds the last outcome of a sign-in until a page takes it, since the window may be closed at that moment. */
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
