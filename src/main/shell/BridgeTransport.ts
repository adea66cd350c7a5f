import { bridgeScripts } from '../../bridge/bridgeScripts'
import type { PushChannel } from '../../bridge/channels'
import { CALL_CHANNELS } from '../../bridge/channels'
import type { WindowReport } from '../../bridge/guardScript'
import type { PageSession } from './PageSession'

export type CallHandler = (...args: unknown[]) => unknown

/** The isolated world where the bridge's relay runs; the page's own scripts cannot reach it. */
const WORLD = 'zelvora-bridge'
const CALLABLE: ReadonlySet<string> = new Set(Object.values(CALL_CHANNELS))

interface Call {
  id: number
  channel: string
  args: unknown[]
}

/** Returns null for anything but a call: a script of the page can get hold of the port and send what it likes. */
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

/** Carries calls from the page to the host's handlers, and answers and pushes back. */
export class BridgeTransport {
  /** The relay of the document that stands in the window now. */
  private relay: { id: number; uniqueId: string } | null = null

  constructor(
    private readonly session: PageSession,
    private readonly handlers: ReadonlyMap<string, CallHandler>,
    private readonly onReport: (report: WindowReport) => void,
  ) {}

  /** Must end before the page is first loaded. */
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
      if (name === 'hostCall') void this.answer(payload, this.relay.uniqueId)
      if (name === 'hostReport') this.onReport(JSON.parse(payload) as WindowReport)
    })
    const scripts = bridgeScripts(page)
    await Promise.all([
      session.send('Runtime.enable'),
      // Nobody reads them here, and for the first one the engine would parse the page's whole script again.
      session.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
      session.send('Runtime.addBinding', { name: 'hostCall', executionContextName: WORLD }),
      session.send('Runtime.addBinding', { name: 'hostReport', executionContextName: WORLD }),
      // The page's part has to run first, and scripts run in the order in which they were added.
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: scripts.page }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: scripts.isolated, worldName: WORLD }),
    ])
  }

  push(channel: PushChannel, payload: unknown): void {
    if (this.relay) this.deliver({ channel, payload }, this.relay.uniqueId)
  }

  private async answer(text: string, relay: string): Promise<void> {
    const call = parseCall(text)
    if (!call) return
    const { id, channel, args } = call
    try {
      const handler = CALLABLE.has(channel) ? this.handlers.get(channel) : undefined
      if (!handler) throw new Error(`Nothing answers ${channel}`)
      this.deliver({ id, value: await handler(...args) }, relay)
    } catch (error) {
      this.deliver({ id, error: error instanceof Error ? error.message : String(error) }, relay)
    }
  }

  /** An answer goes to the document that asked: the next one counts its calls afresh. */
  private deliver(message: object, relay: string): void {
    this.session
      .send('Runtime.evaluate', {
        expression: `deliverToPage(${JSON.stringify(JSON.stringify(message))})`,
        uniqueContextId: relay,
      })
      .catch(() => {
        // That document is gone, and nobody waits for the message any more.
      })
  }
}
