import type { Faults } from '../shared/faults'
import { type Call, Refusal, Router } from '../shared/http'
import type { Service } from './Service'

/**
 * What tests and tools may ask of a running service, without a sign-in and from this machine only. Bodies are JSON,
 * and every key is optional unless it is said otherwise.
 *
 *   POST   /__control/faults    { path (needed), method, times, delayMs, status, body, headers, hang, drop, loseAnswer }:
 *                               trouble for the requests to come; `path` is exact, or closes with `*`
 *   GET    /__control/faults    the rules that still stand; DELETE drops them all
 *   GET    /__control/requests  what arrived: method, path, query, headers, body (?path=/api/settings narrows);
 *                               DELETE forgets it
 *   POST   /__control/token     { account, life }: { token, user_id } of the scenario's user, or of user `account`; with
 *                               `life` (seconds, negative for an expired one) a token of its own
 *   POST   /__control/set       { clockOffsetMs, minVersion, downloadUrl }; the moved clock also makes everything that
 *                               takes its time here happen at once
 *   POST   /__control/settings  changes the user's own settings (not the filters) past every check
 *   POST   /__control/device    { decision: "approve" | "decline", userCode, account }: decides a device code as the person
 *                               in front of the confirmation page does; without a code, the newest
 *   GET    /__control/feedback  { feedback }: what users wrote to the team
 *   GET    /__control/pictures  { hhLogin, run }: what the captchas that the user sees just now say
 */
export function controlRoutes(service: Service, faults: Faults): Router {
  const router = new Router()
  faults.addRoutes(router)
  const devTokens = new Map<number, string>()

  const personOf = (id: unknown) => {
    const person = typeof id === 'number' ? service.people.byId(id) : service.people.first
    if (!person) throw new Refusal(404, { detail: 'no such user' })
    return person
  }

  const token = (call: Call) => {
    const { account, life } = optionsOf(call)
    const { id } = personOf(account)
    if (typeof life === 'number') return { token: service.tokens.issue(id, life), user_id: id }
    let known = devTokens.get(id)
    if (!known || 'refused' in service.tokens.check(known)) known = service.tokens.issue(id)
    devTokens.set(id, known)
    return { token: known, user_id: id }
  }

  return router
    .on('GET', '/__control/token', token)
    .on('POST', '/__control/token', token)
    .on('POST', '/__control/set', (call) => {
      const { clockOffsetMs, minVersion, downloadUrl } = optionsOf(call)
      if (typeof clockOffsetMs === 'number') service.clock.offsetMs = clockOffsetMs
      if (typeof minVersion === 'string') service.release.min_version = minVersion
      if (typeof downloadUrl === 'string') service.release.download_url = downloadUrl
      return { ok: true }
    })
    .on('POST', '/__control/settings', (call) => {
      Object.assign(service.people.first.settings, optionsOf(call))
      return { ok: true }
    })
    .on('GET', '/__control/feedback', () => ({ feedback: service.feedback }))
    .on('GET', '/__control/pictures', () => {
      const { hhLogin, run } = service.people.first
      return { hhLogin: hhLogin?.captcha?.text ?? null, run: run?.captchaText ?? null }
    })
    .on('POST', '/__control/device', (call) => {
      const { decision, userCode, account } = optionsOf(call)
      const code = typeof userCode === 'string' ? userCode : service.deviceCodes.newestUserCode
      const personId = decision === 'decline' ? null : personOf(account).id
      if (!code || !service.deviceCodes.decide(code, personId))
        throw new Refusal(404, { detail: 'no such code' })
      return { ok: true, user_code: code }
    })
}

const optionsOf = ({ body }: Call) => (body ?? {}) as Record<string, unknown>
