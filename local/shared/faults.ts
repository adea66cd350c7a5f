import { setTimeout as wait } from 'node:timers/promises'
import { type Call, Refusal, type Router, sendJson } from './http'

/**
 * Trouble that a test asks for: POST it to `/__control/faults`. It meets the next `times` requests that match
 * (every one, when absent), first delayed, then answered in one of the ways below, or let through.
 */
export interface FaultRule {
  /** Any method when absent. */
  method?: string
  /** The exact path, or its beginning when it closes with `*`. */
  path: string
  times?: number
  delayMs?: number
  /** Answers with this status and JSON body in place of the real answer. */
  status?: number
  body?: unknown
  headers?: Record<string, string>
  /** Never answers. */
  hang?: boolean
  /** Breaks the connection without an answer. */
  drop?: boolean
}

/** One request as it came, for tests that check what was sent. */
export interface SeenRequest {
  at: number
  method: string
  path: string
  query: string
  headers: Record<string, string | string[] | undefined>
  body: unknown
}

const KEPT_REQUESTS = 500

/** The trouble asked for, and the journal of what came; both neighbours put it before their own routes. */
export class Faults {
  readonly #rules: (FaultRule & { id: number })[] = []
  readonly #seen: SeenRequest[] = []
  #lastId = 0

  /** Notes a request and plays the first rule that fits; true when the request is thereby done with. */
  async meet(call: Call): Promise<boolean> {
    const { method, path, headers, body, request, response } = call
    const seen = { at: Date.now(), method, path, query: call.query.toString(), headers, body }
    this.#seen.push(seen)
    if (this.#seen.length > KEPT_REQUESTS) this.#seen.shift()
    const rule = this.#rules.find((candidate) => fits(candidate, seen))
    if (!rule) return false
    if (rule.times !== undefined && --rule.times <= 0) this.#rules.splice(this.#rules.indexOf(rule), 1)
    if (rule.delayMs) await wait(rule.delayMs)
    if (rule.drop) {
      request.socket.destroy()
      return true
    }
    if (rule.hang) return true
    if (rule.status === undefined) return false
    sendJson(response, rule.status, rule.body, rule.headers)
    return true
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
