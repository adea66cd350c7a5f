export interface RelayScriptSetup {
  page: string
  handover: string
}

interface RelayPort {
  postMessage(message: string): void
  onmessage: (event: { data: string }) => void
}
declare const window: { top: unknown; dispatchEvent(event: unknown): void }
declare const location: { href: string }
declare const MessageChannel: new () => { port1: RelayPort; port2: RelayPort }
declare const MessageEvent: new (name: string, init: { ports: RelayPort[] }) => unknown
/** The host's end of the bridge; it exists in this isolated world only. */
declare const hostCall: (message: string) => void

/**
 * Joins the page's port to the host, from an isolated world that the page cannot reach. The port changes hands while
 * no script of the page has run yet, so none can catch it. Source text, as `pageScript` is.
 */
export function relayScript({ page, handover }: RelayScriptSetup): void {
  if (window.top !== window || location.href.split(/[?#]/)[0] !== page) return
  const { port1, port2 } = new MessageChannel()
  window.dispatchEvent(new MessageEvent(handover, { ports: [port2] }))
  port1.onmessage = (event) => hostCall(event.data)
  Object.assign(globalThis, { deliverToPage: (message: string) => port1.postMessage(message) })
}
