import { type Call, Refusal, Router } from '../shared/http'
import type { Faults } from '../shared/faults'
import type { Service } from './Service'

/**
 * What tests and tools may ask of a running service, without a sign-in and from this machine only.
 *
 *   POST   /__control/faults    { path, method?, times?, delayMs?, status?, body?, headers?, hang?, drop? }
 *   GET    /__control/faults    the rules that still stand;  DELETE drops them all
 *   GET    /__control/requests  what arrived: method, path, query, headers, body (?path=/api/settings narrows);
 *                               DELETE forgets it
 *   GET    /__control/token     { token, user_id } of the scenario's user; ?account=ID for another one,
 *                               ?life=SECONDS for a token of its own with that life (negative: expired)
 *   POST   /__control/set       { clockOffsetMs?, minVersion?, downloadUrl? }
 *   POST   /__control/device    { decision?: "approve" | "decline", userCode?, account? }: decides a device code as
 *                               the person in front of the confirmation page does; without a code, the newest
 *
 * A fault's `path` is exact, or closes with `*`.
 */
export function controlRoutes(service: Service, faults: Faults): Router {
  const router = new Router()
  faults.addRoutes(router)
  const devTokens = new Map<number, string>()

  const personOf = (id: string | null) => {
    const person = id === undefined || id === null ? service.people.first : service.people.byId(Number(id))
    if (!person) throw new Refusal(404, { detail: `no user ${String(id)}` })
    return person
  }

  return router
    .on('GET', '/__control/token', ({ query }) => {
      const { id } = personOf(query.get('account'))
      const life = query.get('life')
      if (life !== null) return { token: service.tokens.issue(id, Number(life)), user_id: id }
      let token = devTokens.get(id)
      if (!token || 'refused' in service.tokens.check(token)) token = service.tokens.issue(id)
      devTokens.set(id, token)
      return { token, user_id: id }
    })
    .on('POST', '/__control/set', (call) => {
      const { clockOffsetMs, minVersion, downloadUrl } = optionsOf(call)
      if (typeof clockOffsetMs === 'number') service.clock.offsetMs = clockOffsetMs
      if (typeof minVersion === 'string') service.release.min_version = minVersion
      if (typeof downloadUrl === 'string') service.release.download_url = downloadUrl
      return { ok: true }
    })
    .on('POST', '/__control/device', (call) => {
      const { decision, userCode, account } = optionsOf(call)
      const code = typeof userCode === 'string' ? userCode : service.deviceCodes.newestUserCode
      const personId =
        decision === 'decline' ? null : personOf(account === undefined ? null : String(account)).id
      if (!code || !service.deviceCodes.decide(code, personId))
        throw new Refusal(404, { detail: 'no such code' })
      return { ok: true, user_code: code }
    })
}

const optionsOf = ({ body }: Call) => (body ?? {}) as Record<string, unknown>
