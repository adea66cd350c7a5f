import type { DesktopCalls, DesktopPushes } from './channels'

interface PageScriptSetup {
  /** Address of the application's page. The script does nothing on other pages. */
  page: string
  /** Name of the event that delivers the relay's port. It is random, so the page's scripts can't listen for it. */
  handover: string
  calls: [method: keyof DesktopCalls, channel: string][]
  pushes: [method: keyof DesktopPushes, channel: string][]
}

interface Result {
  id: number
  value?: unknown
  error?: string
}

interface Push {
  channel: string
  payload: unknown
}

/** The browser types that the script uses. They are declared here because the host is compiled without them. */
interface PagePort {
  postMessage(message: string): void
  onmessage: (event: { data: string }) => void
}
interface HandoverEvent {
  stopImmediatePropagation(): void
  ports: [PagePort]
}
declare const window: {
  top: unknown
  addEventListener(
    name: string,
    listener: (event: HandoverEvent) => void,
    options: { once: true; capture: true },
  ): void
}
declare const location: { href: string }
declare const reportError: (error: unknown) => void

/**
 * Creates `window.desktop`. It runs in the page before the page's own scripts. It is passed as source text, so it
 * can't use anything from outside the function.
 */
export function pageScript({ page, handover, calls, pushes }: PageScriptSetup): void {
  if (window.top !== window || location.href.split(/[?#]/)[0] !== page) return

  const connect = (port: PagePort) => {
    const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>()
    const subscriptions = new Map<string, Set<{ callback: (payload: unknown) => void }>>()
    const desktop: Record<string, unknown> = {}
    let lastId = 0

    for (const [method, channel] of calls) {
      desktop[method] = (...args: unknown[]) => {
        // JSON turns undefined into null, which has another meaning for the host. So leave trailing undefined
        // arguments out.
        while (args.length > 0 && args[args.length - 1] === undefined) args.pop()
        return new Promise((resolve, reject) => {
          const message = JSON.stringify({ id: ++lastId, channel, args })
          waiting.set(lastId, { resolve, reject })
          port.postMessage(message)
        })
      }
    }
    for (const [method, channel] of pushes) {
      const subscribed = new Set<{ callback: (payload: unknown) => void }>()
      subscriptions.set(channel, subscribed)
      desktop[method] = (callback: (payload: unknown) => void) => {
        const subscription = { callback }
        subscribed.add(subscription)
        return () => void subscribed.delete(subscription)
      }
    }

    port.onmessage = ({ data }) => {
      const message = JSON.parse(data) as Result | Push
      if ('channel' in message) {
        for (const { callback } of [...(subscriptions.get(message.channel) ?? [])]) {
          try {
            callback(message.payload)
          } catch (error) {
            reportError(error)
          }
        }
        return
      }
      const call = waiting.get(message.id)
      waiting.delete(message.id)
      if (message.error === undefined) call?.resolve(message.value)
      else call?.reject(new Error(message.error))
    }
    Object.defineProperty(window, 'desktop', { value: Object.freeze(desktop), enumerable: true })
  }

  window.addEventListener(
    handover,
    (event) => {
      event.stopImmediatePropagation()
      connect(event.ports[0])
    },
    { once: true, capture: true },
  )
}
