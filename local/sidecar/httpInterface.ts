import { timingSafeEqual } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { Faults } from '../shared/faults'
import { HANDLED, openCall, readJson, Refusal, Router, sendJson } from '../shared/http'
import { noteLanguage } from './language'

/** Handles all requests: the access token, faults for tests, then the route's handler. */
export class HttpInterface {
  readonly routes = new Router()
  readonly #faults = new Faults()
  readonly #token: Buffer

  /** Pages for the system's browser, which sends no token. Each page has its own protection. */
  readonly #pages: Router

  constructor(token: string, pages: Router) {
    this.#token = Buffer.from(token)
    this.#pages = pages
    this.#faults.addRoutes(this.routes)
  }

  readonly handle = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const call = openCall(request, response)
    const { method, path, query, headers } = call
    const page = this.#pages.find(method, path)
    if (page) {
      await page.handler({ ...call, params: page.params })
      return
    }
    // The browser's event source can't send headers, so `/events`, and nothing else, takes the token from the query.
    const given = path === '/events' ? query.get('token') : headers['x-local-token']
    if (!this.#isToken(given)) throw new Refusal(401, { detail: 'invalid_local_token' })
    noteLanguage(headers['accept-language'])

    const body = await readJson(request)
    const handler = () => {
      const route = this.routes.find(method, path)
      if (!route) throw new Refusal(404, { detail: 'Not Found' })
      return route.handler({ ...call, params: route.params, body })
    }
    const isControl = path.startsWith('/__control/')
    const answer = await (isControl ? handler() : this.#faults.apply({ ...call, body }, handler))
    if (answer !== HANDLED) sendJson(response, 200, answer)
  }

  #isToken(given: unknown): boolean {
    if (typeof given !== 'string') return false
    const bytes = Buffer.from(given)
    return bytes.length === this.#token.length && timingSafeEqual(bytes, this.#token)
  }
}
