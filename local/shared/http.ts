import {
  createServer,
  type IncomingHttpHeaders,
  type IncomingMessage,
  type Server,
  type ServerResponse,
} from 'node:http'
import type { AddressInfo } from 'node:net'

/** A request, as a handler gets it. */
export interface Call {
  method: string
  path: string
  /** The decoded values of the route's `:name` segments. */
  params: Record<string, string>
  query: URLSearchParams
  headers: IncomingHttpHeaders
  /** The parsed JSON body, or undefined without one. */
  body: unknown
  request: IncomingMessage
  response: ServerResponse
}

/** Returns the JSON of a 200 answer, or `HANDLED` if it has answered by itself. */
type Handler = (call: Call) => unknown

export const HANDLED = Symbol('handled')

/** A handler throws it to answer with an error status and a JSON body. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly body: unknown,
    readonly headers: Record<string, string> = {},
  ) {
    super(`refused with ${status}`)
  }
}

interface Route {
  method: string
  segments: string[]
  handler: Handler
}

/** Finds handlers by method and path. `:name` matches one segment, a final `*` all further ones. */
export class Router {
  readonly #routes: Route[] = []

  on(method: string, path: string, handler: Handler): this {
    this.#routes.push({ method, segments: path.split('/'), handler })
    return this
  }

  find(method: string, path: string): { handler: Handler; params: Record<string, string> } | null {
    const parts = path.split('/')
    for (const route of this.#routes) {
      const params = route.method === method ? matchSegments(route.segments, parts) : null
      if (params) return { handler: route.handler, params }
    }
    return null
  }
}

function matchSegments(segments: string[], parts: string[]): Record<string, string> | null {
  const open = segments.at(-1) === '*'
  if (open ? parts.length < segments.length : parts.length !== segments.length) return null
  const params: Record<string, string> = {}
  for (const [index, segment] of segments.entries()) {
    if (segment === '*') break
    const part = parts[index] ?? ''
    if (!segment.startsWith(':')) {
      if (segment !== part) return null
      continue
    }
    try {
      params[segment.slice(1)] = decodeURIComponent(part)
    } catch {
      return null
    }
  }
  return params
}

/** Creates a `Call` without `params` and `body`, which the caller adds. */
export function openCall(request: IncomingMessage, response: ServerResponse): Call {
  const { method = 'GET', headers } = request
  const { pathname: path, searchParams: query } = new URL(request.url ?? '/', 'http://127.0.0.1')
  return { method, path, params: {}, query, headers, body: undefined, request, response }
}

export function sendJson(
  response: ServerResponse,
  status: number,
  value: unknown,
  headers: Record<string, string> = {},
): void {
  if (response.headersSent || response.destroyed) return
  const text = JSON.stringify(value === undefined ? {} : value)
  response.writeHead(status, { 'Content-Type': 'application/json; charset=utf-8', ...headers }).end(text)
}

/** Reads a body. Throws a 413 when it is larger than `limit`. */
export async function readBytes(request: IncomingMessage, limit = 20 * 1024 * 1024): Promise<Buffer> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size > limit) throw new Refusal(413, { detail: 'payload_too_large' })
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

export async function readJson(request: IncomingMessage): Promise<unknown> {
  const text = (await readBytes(request)).toString('utf8')
  return text.trim() ? parseJson(text) : undefined
}

export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text) as unknown
  } catch {
    throw new Refusal(422, { detail: [{ loc: ['body'], msg: 'JSON decode error', type: 'json_invalid' }] })
  }
}

/** Starts a server on the loopback address. With `port` 0 the system chooses a free port. */
export async function listen(
  handle: (request: IncomingMessage, response: ServerResponse) => Promise<void>,
  port: number,
): Promise<{ server: Server; port: number }> {
  const server = createServer((request, response) => {
    handle(request, response).catch((error: unknown) => {
      if (error instanceof Refusal) {
        sendJson(response, error.status, error.body, error.headers)
        return
      }
      console.error(error)
      sendJson(response, 500, { detail: 'internal_error' })
    })
  })
  // With the default of five seconds, a busy client often sends on a connection that is just being closed.
  server.keepAliveTimeout = 60_000
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(port, '127.0.0.1', resolve)
  })
  return { server, port: (server.address() as AddressInfo).port }
}
