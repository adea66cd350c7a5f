import type { ServerResponse } from 'node:http'
import { type Call, HANDLED } from '../shared/http'

/** One message of the stream; the window tells them apart by `type`. */
export type StreamEvent = { type: string } & Record<string, unknown>

const PING_MS = 15_000

/** The server-sent event stream: any number of listeners, each gets every message from its opening on. */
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

  /** Breaks every open stream; the listeners connect again by themselves. */
  breakAll(): void {
    for (const listener of this.#listeners) listener.destroy()
  }
}
