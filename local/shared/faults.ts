import type { ServerResponse } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { type Call, HANDLED, Refusal, type Router, sendJson } from './http'

/**
 * A fault for the next `times` matching requests, or for all of them without `times`. Tests post it to
 * `/__control/faults`. A rule with nothing but a delay answers normally afterwards.
 */
interface FaultRule {
  /** Any method if left out. */
  method?: string
  /** The exact path, or its beginning followed by `*`. */
  path: string
  times?: number
  delayMs?: number
  /** Answers with this status and `body`, without carrying the request out. */
  status?: number
  body?: unknown
  /** HTML in place of `body`, as a proxy sends it. */
  page?: string
  headers?: Record<string, string>
  /** Never answers. */
  hang?: boolean
  /** Breaks the connection before the request is carried out. */
  drop?: boolean
  /** Carries the request out, then breaks the connection instead of answering. */
  loseAnswer?: boolean
}

/** A received request, for tests that check what was sent. */
interface SeenRequest {
  at: number
  method: string
  path: string
  query: string
  headers: Record<string, string | string[] | undefined>
  body: unknown
}

const KEPT_REQUESTS = 500

/** The fault rules and the log of received requests. The local service and the local sidecar both use it. */
export class Faults {
  readonly #rules: (FaultRule & { id: number })[] = []
  readonly #seen: SeenRequest[] = []
  #lastId = 0

  /**
   * Records a request and applies the first rule that matches it. Returns what the handler returns, or `HANDLED` when
   * the rule took its place.
   */
  async apply(call: Call, handler: () => unknown): Promise<unknown> {
    const { method, path, headers, body, response } = call
    const seen = { at: Date.now(), method, path, query: call.query.toString(), headers, body }
    this.#seen.push(seen)
    if (this.#seen.length > KEPT_REQUESTS) this.#seen.shift()
    const rule = this.#rules.find((candidate) => fits(candidate, seen))
    if (!rule) return handler()
    if (rule.times !== undefined && --rule.times <= 0) this.#rules.splice(this.#rules.indexOf(rule), 1)
    if (rule.delayMs) await wait(rule.delayMs)
    if (rule.hang) return HANDLED
    if (rule.drop) response.destroy()
    else if (rule.page) response.writeHead(rule.status ?? 200, { 'Content-Type': 'text/html' }).end(rule.page)
    else if (rule.status !== undefined) sendJson(response, rule.status, rule.body, rule.headers)
    else {
      try {
        return await handler()
      } finally {
        if (rule.loseAnswer) loseAnswer(response)
      }
    }
    return HANDLED
  }

  addRoutes(router: Router): void {
    router
      .on('POST', '/__control/faults', (call) => {
        const id = ++this.#lastId
        this.#rules.push({ ...readRule(call), id })
        return { ok: true, id }
      })
      .on('GET', '/__control/faults', () => ({ faults: this.#rules }))
      .on('DELETE', '/__control/faults', () => {
        this.#rules.length = 0
        return { ok: true }
      })
      .on('GET', '/__control/requests', (call) => {
        const path = call.query.get('path')
        return { requests: this.#seen.filter((seen) => !path || pathFits(path, seen.path)) }
      })
      .on('DELETE', '/__control/requests', () => {
        this.#seen.length = 0
        return { ok: true }
      })
  }
}

/**
 * Breaks the connection within the answer. Browsers send a request again, without telling the page, when a reused
 * connection breaks before the first byte.
 */
export function loseAnswer(response: ServerResponse): typeof HANDLED {
  response.writeHead(200, { 'Content-Type': 'application/json', 'Content-Length': 2 }).write('{')
  response.socket?.end()
  return HANDLED
}

function readRule({ body }: Call): FaultRule {
  if (typeof body !== 'object' || body === null || typeof (body as FaultRule).path !== 'string') {
    throw new Refusal(422, { detail: 'a fault rule needs a path' })
  }
  return body as FaultRule
}

const pathFits = (pattern: string, path: string) =>
  pattern.endsWith('*') ? path.startsWith(pattern.slice(0, -1)) : path === pattern

const fits = (rule: FaultRule, seen: SeenRequest) =>
  (rule.method ?? seen.method) === seen.method && pathFits(rule.path, seen.path)
