import type { SidecarEvent } from '../bridge/channels'

interface Sinks {
  writeLog: (line: string) => void
  sendToRenderer: (event: SidecarEvent) => void
}

/** Returns a handler that writes each sidecar event to the log and then sends it to the window. */
export function createSidecarEventHandler({ writeLog, sendToRenderer }: Sinks) {
  return (event: SidecarEvent): void => {
    writeLog(`[${new Date().toISOString()}] [lifecycle] state=${event.state} reason=${event.reason}\n`)
    sendToRenderer(event)
  }
}
