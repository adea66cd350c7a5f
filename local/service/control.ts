import type { Faults } from '../shared/faults'
import { type Call, Refusal, Router } from '../shared/http'
import type { Service } from './Service'

/**
 * Commands for tests and tools. They need no sign-in, and work from this computer only. Bodies are JSON; every key is
 * optional unless marked as needed.
 *
 *   POST   /__control/faults    a `FaultRule` for later requests; GET lists the rules, DELETE removes them all
 *   GET    /__control/requests  the received requests: method, path, query, headers, body; ?path=/api/settings selects
 *                               some; DELETE clears the list
 *   GET    /__control/scenario  { scenario }: the name of the scenario with which the service was started
 *   POST   /__control/token     { account, life }: returns { token, user_id } of the first user, or of the user with the
 *                               id `account`; `life` in seconds makes a new token, expired if negative
 *   POST   /__control/set       { clockOffsetMs, minVersion, downloadUrl }; moving the clock forward also ends all
 *                               simulated waiting
 *   POST   /__control/settings  changes the first user's settings (not the filters) without validation
 *   POST   /__control/device    { decision: "approve" | "decline", userCode, account }: confirms a device sign-in as the
 *                               user does in the browser; by default the newest
 *   GET    /__control/feedback  { feedback }: the messages from users to the team
 *   GET    /__control/pictures  { hhLogin, run }: the answers to the captchas that are shown now
 */
export function controlRoutes(service: Service, faults: Faults, scenario: string): Router {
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
    .on('GET', '/__control/scenario', () => ({ scenario }))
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
