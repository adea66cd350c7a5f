interface RelayScriptSetup {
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
/** Provided by the host, in the isolated world only. */
declare const hostCall: (message: string) => void

/**
 * Connects `window.desktop` to the host. It runs in an isolated world, which the page has no access to. It passes
 * the port to `pageScript` before any script of the page runs, so none can intercept it. Passed as source text,
 * like `pageScript`.
 */
export function relayScript({ page, handover }: RelayScriptSetup): void {
  if (window.top !== window || location.href.split(/[?#]/)[0] !== page) return
  const { port1, port2 } = new MessageChannel()
  window.dispatchEvent(new MessageEvent(handover, { ports: [port2] }))
  port1.onmessage = (event) => hostCall(event.data)
  Object.assign(globalThis, { deliverToPage: (message: string) => port1.postMessage(message) })
}
