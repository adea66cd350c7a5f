import type { SidecarEvent } from '../bridge/channels'

interface Sinks {
  writeLog: (line: string) => void
  sendToRenderer: (event: SidecarEvent) => void
}

/** Writes each change of the sidecar to the log, then tells the window. */
export function createSidecarEventHandler({ writeLog, sendToRenderer }: Sinks) {
  return (event: SidecarEvent): void => {
    writeLog(`[${new Date().toISOString()}] [lifecycle] state=${event.state} reason=${event.reason}\n`)
    sendToRenderer(event)
  }
}
