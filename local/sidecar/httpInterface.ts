import { timingSafeEqual } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { Faults } from '../shared/faults'
import { HANDLED, readJson, Refusal, Router, sendJson } from '../shared/http'

const ALLOWED_HEADERS = 'Content-Type, X-Local-Token'
const ALLOWED_METHODS = 'GET, POST, PUT, DELETE'

/** The application's page has no origin of its own; a page served by a development server names its own. */
const ALLOWED_ORIGIN = /^(null|http:\/\/(127\.0\.0\.1|localhost)(:\d+)?)$/

export function corsHeaders(request: IncomingMessage): Record<string, string> {
  const { origin } = request.headers
  if (!origin || !ALLOWED_ORIGIN.test(origin)) return {}
  return { 'Access-Control-Allow-Origin': origin, Vary: 'Origin' }
}

/** The way of every request: CORS, the token, trouble that a test asked for, then its route. */
export class HttpInterface {
  readonly routes = new Router()
  readonly #faults = new Faults()
  readonly #token: Buffer

  /** Pages for the system's browser, which has no token: each guards itself. */
  readonly #pages: Router

  constructor(token: string, pages: Router) {
    this.#token = Buffer.from(token)
    this.#pages = pages
    this.#faults.addRoutes(this.routes)
  }

  readonly handle = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const url = new URL(request.url ?? '/', 'http://127.0.0.1')
    const method = request.method ?? 'GET'
    const path = url.pathname
    for (const [name, value] of Object.entries(corsHeaders(request))) response.setHeader(name, value)
    if (method === 'OPTIONS') {
      response.writeHead(204, {
        'Access-Control-Allow-Headers': ALLOWED_HEADERS,
        'Access-Control-Allow-Methods': ALLOWED_METHODS,
        'Access-Control-Allow-Private-Network': 'true',
        'Access-Control-Max-Age': '600',
      })
      response.end()
      return
    }
    const { headers } = request
    const call = { method, path, query: url.searchParams, headers, request, response }
    const page = this.#pages.find(method, path)
    if (page) {
      await page.handler({ ...call, params: page.params, body: undefined })
      return
    }
    // A stream's opener cannot send headers, so there, and only there, the token rides in the query.
    const given = path === '/events' ? url.searchParams.get('token') : request.headers['x-local-token']
    if (!this.#isToken(given)) throw new Refusal(401, { detail: 'invalid_local_token' })

    const body = await readJson(request)
    if (!path.startsWith('/__control/')) {
      const seen = { at: Date.now(), method, path, query: url.search, headers, body }
      if (await this.#faults.meet(request, response, seen)) return
    }
    const route = this.routes.find(method, path)
    if (!route) throw new Refusal(404, { detail: 'Not Found' })
    const answer = await route.handler({ ...call, params: route.params, body })
    if (answer !== HANDLED) sendJson(response, 200, answer)
  }

  #isToken(given: unknown): boolean {
    if (typeof given !== 'string') return false
    const bytes = Buffer.from(given)
    return bytes.length === this.#token.length && timingSafeEqual(bytes, this.#token)
  }
}
