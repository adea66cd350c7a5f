import type { ServerResponse } from 'node:http'
import { type Call, HANDLED } from '../shared/http'

/** One message of the stream. */
export type StreamEvent = { type: string } & Record<string, unknown>

const PING_MS = 15_000

/** Sends events to all connected windows. A new connection gets no earlier events. */
export class EventStream {
  readonly #listeners = new Set<ServerResponse>()

  open({ request, response }: Call): typeof HANDLED {
    response.writeHead(200, {
      'Content-Type': 'text/event-stream; charset=utf-8',
      'Cache-Control': 'no-store',
    })
    response.write('retry: 1000\n\n')
    const ping = setInterval(() => response.write(': ping\n\n'), PING_MS)
    this.#listeners.add(response)
    request.on('close', () => {
      clearInterval(ping)
      this.#listeners.delete(response)
    })
    return HANDLED
  }

  send(event: StreamEvent): void {
    const text = `data: ${JSON.stringify(event)}\n\n`
    for (const listener of this.#listeners) listener.write(text)
  }

  /** Closes all connections. The windows connect again on their own. */
  breakAll(): void {
    for (const listener of this.#listeners) listener.destroy()
  }
}
