/*
 * Ties a shared `DevToolsPipe` to one page: `attach` obtains a session id, which then goes out
 * with the commands and selects the events.
 */
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'
import type { DevToolsPipe, Result } from './DevToolsPipe'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

/** The DevTools connection to one page. */
export class PageSession {
  private constructor(
    private readonly pipe: DevToolsPipe,
    readonly targetId: string,
    private readonly sessionId: string,
  ) {}

  static async attach(pipe: DevToolsPipe, targetId: string): Promise<PageSession> {
    // With `flatten`, the session's messages travel over the same pipe, marked with their
    // `sessionId`, which the pipe's listeners compare.
    const { sessionId } = await pipe.send('Target.attachToTarget', { targetId, flatten: true })
    return new PageSession(pipe, targetId, sessionId)
  }

  send<K extends keyof Commands>(method: K, params?: Commands[K]['paramsType'][0]): Promise<Result<K>> {
    return this.pipe.send(method, params, this.sessionId)
  }

  on<K extends keyof Events>(event: K, handler: (params: Events[K][0]) => void): () => void {
    return this.pipe.on(event, this.sessionId, handler)
  }
}
