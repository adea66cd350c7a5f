import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events
type Params<K extends keyof Commands> = Commands[K]['paramsType']
export type Result<K extends keyof Commands> = Commands[K]['returnType']

/** The browser rejected a command, or ended before it responded. */
class DevToolsError extends Error {
  override name = 'DevToolsError'
}

interface Waiting {
  method: string
  resolve: (result: unknown) => void
  reject: (error: Error) => void
}

interface Message {
  id?: number
  result?: unknown
  error?: { message: string; data?: string }
  method?: string
  params?: unknown
  sessionId?: string
}

type Listener = (params: unknown, sessionId: string | undefined) => void

/** A client for the DevTools protocol over a pair of pipes. Messages are JSON, each followed by a NUL byte. */
export class DevToolsPipe {
  private lastId = 0
  private closed = false
  private readonly waiting = new Map<number, Waiting>()
  private readonly listeners = new Map<string, Set<Listener>>()

  constructor(
    private readonly input: Writable,
    output: Readable,
  ) {
    let parts: Buffer[] = []
    output.on('data', (chunk: Buffer) => {
      let start = 0
      for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
        parts.push(chunk.subarray(start, end))
        this.receive(Buffer.concat(parts).toString('utf8'))
        parts = []
        start = end + 1
      }
      if (start < chunk.length) parts.push(chunk.subarray(start))
    })
    // When the browser ends, both pipes report errors. Only the `close` event below matters.
    input.on('error', () => {})
    output.on('error', () => {})
    output.on('close', () => {
      this.closed = true
      for (const { method, reject } of this.waiting.values()) reject(browserEnded(method))
      this.waiting.clear()
    })
  }

  send<K extends keyof Commands>(method: K, params?: Params<K>[0], sessionId?: string): Promise<Result<K>> {
    if (this.closed) return Promise.reject(browserEnded(method))
    const id = ++this.lastId
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { method, resolve: resolve as Waiting['resolve'], reject })
      this.input.write(`${JSON.stringify({ id, method, params: params ?? {}, sessionId })}\0`)
    })
  }

  /**
   * Listens to an event of one session or, without a session id, of the browser itself. Returns a function that
   * removes the listener.
   */
  on<K extends keyof Events>(
    event: K,
    sessionId: string | undefined,
    handler: (params: Events[K][0]) => void,
  ): () => void {
    const listener: Listener = (params, session) => {
      if (session === sessionId) handler(params as Events[K][0])
    }
    const listeners = this.listeners.get(event) ?? new Set()
    this.listeners.set(event, listeners.add(listener))
    return () => listeners.delete(listener)
  }

  private receive(text: string): void {
    const message = JSON.parse(text) as Message
    if (message.id === undefined) {
      for (const listener of [...(this.listeners.get(message.method ?? '') ?? [])]) {
        listener(message.params, message.sessionId)
      }
      return
    }
    const waiting = this.waiting.get(message.id)
    this.waiting.delete(message.id)
    if (!waiting) return
    if (!message.error) return waiting.resolve(message.result)
    const { message: reason, data } = message.error
    waiting.reject(new DevToolsError(`${waiting.method}: ${reason}${data ? ` ${data}` : ''}`))
  }
}

const browserEnded = (method: string) => new DevToolsError(`${method}: the browser has ended`)
