import { bridgeScripts } from '../../bridge/bridgeScripts'
import type { PushChannel } from '../../bridge/channels'
import { CALL_CHANNELS } from '../../bridge/channels'
import type { WindowReport } from '../../bridge/guardScript'
import type { PageSession } from './PageSession'

export type CallHandler = (...args: unknown[]) => unknown

/** The isolated JavaScript world in which the relay script runs. The page's own scripts have no access to it. */
const WORLD = 'zelvora-bridge'
const CALLABLE: ReadonlySet<string> = new Set(Object.values(CALL_CHANNELS))

interface Call {
  id: number
  channel: string
  args: unknown[]
}

/** Returns null for anything that isn't a call. A script of the page can get hold of the port and send anything. */
function parseCall(text: string): Call | null {
  try {
    const { id, channel, args } = JSON.parse(text) as Partial<Call>
    return typeof id === 'number' && typeof channel === 'string' && Array.isArray(args)
      ? { id, channel, args }
      : null
  } catch {
    return null
  }
}

/** Passes the page's calls to the host's handlers, and sends results and events to the page. */
export class BridgeTransport {
  /** The relay script of the current document. */
  private relay: { id: number; uniqueId: string } | null = null

  constructor(
    private readonly session: PageSession,
    private readonly handlers: ReadonlyMap<string, CallHandler>,
    private readonly onReport: (report: WindowReport) => void,
  ) {}

  /** Must be complete before the page loads. */
  async install(page: string): Promise<void> {
    const { session } = this
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { frameId } = (context.auxData ?? {}) as { frameId?: string }
      if (context.name === WORLD && frameId === session.targetId) this.relay = context
    })
    session.on('Runtime.executionContextDestroyed', ({ executionContextUniqueId }) => {
      if (this.relay?.uniqueId === executionContextUniqueId) this.relay = null
    })
    session.on('Runtime.executionContextsCleared', () => (this.relay = null))
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (executionContextId !== this.relay?.id) return
      if (name === 'hostCall') void this.handleCall(payload, this.relay.uniqueId)
      if (name === 'hostReport') this.onReport(JSON.parse(payload) as WindowReport)
    })
    const scripts = bridgeScripts(page)
    await Promise.all([
      session.send('Runtime.enable'),
      // Turns off stack traces for console messages. They are not used here, and the first one would make the
      // browser parse the whole page script again.
      session.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
      session.send('Runtime.addBinding', { name: 'hostCall', executionContextName: WORLD }),
      session.send('Runtime.addBinding', { name: 'hostReport', executionContextName: WORLD }),
      // Scripts run in the order in which they are added, and the page's part must run first.
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: scripts.page }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: scripts.isolated, worldName: WORLD }),
    ])
  }

  push(channel: PushChannel, payload: unknown): void {
    if (this.relay) this.deliver({ channel, payload }, this.relay.uniqueId)
  }

  private async handleCall(text: string, relay: string): Promise<void> {
    const call = parseCall(text)
    if (!call) return
    const { id, channel, args } = call
    try {
      const handler = CALLABLE.has(channel) ? this.handlers.get(channel) : undefined
      if (!handler) throw new Error(`There is no handler for ${channel}`)
      this.deliver({ id, value: await handler(...args) }, relay)
    } catch (error) {
      this.deliver({ id, error: error instanceof Error ? error.message : String(error) }, relay)
    }
  }

  /**
   * Sends a message to one document. Call ids start again in every document, so a late result must not reach the
   * next one.
   */
  private deliver(message: object, relay: string): void {
    this.session
      .send('Runtime.evaluate', {
        expression: `deliverToPage(${JSON.stringify(JSON.stringify(message))})`,
        uniqueContextId: relay,
      })
      .catch(() => {
        // The document has been closed or replaced.
      })
  }
}
