/*
 * Connects the sign-in codes to tokens over HTTP. A client either polls with a device code until
 * the user decides, or exchanges the code that the browser brought back; both ways end in
 * `tokens.issue`. Renewal and logout then work on a token that already exists.
 */
import { text } from '../../shared/fields'
import { type Endpoint, endpoint, openEndpoint, refuse } from '../http/endpoint'
import type { Service } from '../Service'
import { DEVICE_LIFE_SECONDS, DEVICE_POLL_SECONDS } from './DeviceCodes'

/**
 * Gives null when the header is missing, has another scheme or holds a space within the token.
 */
export const bearerToken = (header: string | undefined) => /^Bearer (\S+)$/.exec(header ?? '')?.[1] ?? null

/** Signing in and out. `signInWebsite` has the pages on which the user confirms it. */
export function signInEndpoints(service: Service): Endpoint[] {
  const { deviceCodes, signInCodes, tokens } = service
  return [
    openEndpoint('POST /auth/device/start', {
      body: {},
      // The link repeats the host that the client used, so it leads back to the same service.
      answer: ({ headers }) => {
        const { deviceCode, userCode } = deviceCodes.start()
        return {
          device_code: deviceCode,
          user_code: userCode,
          verification_url: `http://${headers.host}/link?code=${userCode}`,
          interval: DEVICE_POLL_SECONDS,
          expires_in: DEVICE_LIFE_SECONDS,
        }
      },
    }),
    openEndpoint('POST /auth/device/token', {
      body: { device_code: text({ min: 1, max: 200 }) },
      // Only an approval is rewritten, with a token in place of the person's id; the other states
      // pass through unchanged.
      answer: ({ body }) => {
        const poll = deviceCodes.poll(body.device_code)
        return poll.status === 'approved' ? { status: poll.status, token: tokens.issue(poll.personId) } : poll
      },
    }),
    openEndpoint('POST /auth/exchange-code', {
      body: { code: text({ max: 200 }) },
      anyClient: true,
      answer: ({ body }) => {
        const personId = signInCodes.take(body.code)
        if (personId === null) throw refuse(400, 'Код входа не подошёл или истёк. Войди ещё раз.')
        return { token: tokens.issue(personId) }
      },
    }),
    /** Called by the sidecar. The old token stays valid until it expires. */
    endpoint('POST /auth/refresh', {
      anyClient: true,
      answer: (_, person) => ({ token: tokens.issue(person.id) }),
    }),
    endpoint('POST /auth/logout', {
      anyClient: true,
      // Without a bearer token the empty string is passed on, which `revoke` ignores, so logout
      // still answers `ok`.
      answer: ({ headers }) => {
        tokens.revoke(bearerToken(headers.authorization) ?? '')
        return { ok: true }
      },
    }),
  ]
}
