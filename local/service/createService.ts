import { randomBytes } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { loadScenario } from '../scenarios'
import { Faults } from '../shared/faults'
import { HANDLED, listen, openCall, parseJson, readBytes, Refusal, sendJson } from '../shared/http'
import { apiEndpoints } from './api'
import { signInWebsite } from './auth/signInWebsite'
import { controlRoutes } from './control'
import { Api } from './http/Api'
import { identityWebsite } from './identity/identityWebsite'
import { Service } from './Service'
import { publicIndex } from './vacancies/publicIndex'
import { publicWebsite } from './website/publicWebsite'

/** Like a web server in front of the service, larger bodies are refused with an HTML page. */
const MAX_BODY_BYTES = 10 * 1024 * 1024

export interface RunningService {
  port: number
  close: () => void
}

export async function createService(options: {
  port?: number
  scenario?: string
  /** Signs the sign-in tokens. By default it is random, so tokens are invalid after a restart. */
  tokenKey?: Buffer
}): Promise<RunningService> {
  const { port = 0, scenario = 'default', tokenKey = randomBytes(32) } = options
  const service = new Service(loadScenario(scenario).service, tokenKey)
  const faults = new Faults()
  const control = controlRoutes(service, faults, scenario)
  const websites = [
    signInWebsite(service),
    identityWebsite(service),
    publicWebsite(service.people),
    publicIndex(service.market, service.clock),
  ]
  const api = new Api(service, apiEndpoints(service))

  async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (Number(request.headers['content-length']) > MAX_BODY_BYTES) {
      // Reads the whole body first: a browser that is cut off while sending never sees the answer.
      for await (const chunk of request) void chunk
      response.writeHead(413, { 'Content-Type': 'text/html' }).end('<h1>413 Request Entity Too Large</h1>')
      return
    }
    const call = { ...openCall(request, response), body: await readBody(request) }
    const controlled = control.find(call.method, call.path)
    if (controlled) {
      // Refused to web pages, also to those whose own host name leads to this computer.
      if (request.headers.origin || !/^(127\.0\.0\.1|localhost)(:|$)/.test(request.headers.host ?? '')) {
        throw new Refusal(403, { detail: 'not for pages' })
      }
      sendJson(response, 200, await controlled.handler({ ...call, params: controlled.params }))
      return
    }
    const page = websites.map((website) => website.find(call.method, call.path)).find((found) => found)
    const answer = await faults.apply(call, () => (page ? page.handler(call) : api.answer(call)))
    if (answer !== HANDLED) sendJson(response, 200, answer)
  }

  const { server, port: takenPort } = await listen(handle, port)
  return {
    port: takenPort,
    close: () => {
      server.close()
      server.closeAllConnections()
    },
  }
}

/** Returns JSON and form fields as objects, anything else as text, and undefined without a body. */
async function readBody(request: IncomingMessage): Promise<unknown> {
  const text = (await readBytes(request, MAX_BODY_BYTES)).toString('utf8')
  const type = request.headers['content-type'] ?? ''
  if (!text) return undefined
  if (type.startsWith('application/x-www-form-urlencoded'))
    return Object.fromEntries(new URLSearchParams(text))
  return type.startsWith('application/json') ? parseJson(text) : text
}
