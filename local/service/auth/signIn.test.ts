/*
 * Runs the sign-in flows over HTTP against a single test service that all tests here share. The
 * first two follow the device code and the browser sign-in up to a token, and the third checks
 * which tokens are refused. The order matters, because the last test revokes the token that the
 * service started with.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestService, type TestService } from '../testing/callService'

let service: TestService
beforeAll(async () => {
  service = await startTestService()
})
afterAll(() => service.close())

const FORM = { 'Content-Type': 'application/x-www-form-urlencoded' }

it('gives the token once, after a person confirmed the code on its page', async () => {
  const { call } = service
  const { body: start } = await call('POST /api/auth/device/start', {})
  const poll = async () =>
    (await call('POST /api/auth/device/token', { device_code: start.device_code })).body
  expect(await poll()).toEqual({ status: 'pending' })

  const page = new URL(String(start.verification_url))
  expect((await call(`GET ${page.pathname}${page.search}`)).body.text).toContain(start.user_code)
  const form = new URLSearchParams({
    user_code: String(start.user_code),
    decision: 'approve',
    account: '1077',
  })
  expect((await call('POST /link', form, FORM)).status).toBe(200)

  // Approval is checked before the polling pace, so this quick second poll is not told to slow
  // down. It also removes the code, which is why the next poll gets "expired".
  const approved = await poll()
  expect(approved.status).toBe('approved')
  const me = await call('GET /api/auth/me', undefined, { Authorization: `Bearer ${String(approved.token)}` })
  expect(me.body).toMatchObject({ user_id: 1077, email: 'novichok@example.com' })
  expect(await poll()).toEqual({ status: 'expired' })
})

it('brings the browser back to the sidecar with a code that is good for one token', async () => {
  const { call } = service
  const form = new URLSearchParams({ desktop_port: '45123', decision: 'approve' })
  // Reads the redirect's own address instead of following it, as nothing listens on that port.
  const back = new URL(
    String((await call('POST /api/auth/yandex/login', form, FORM)).headers.get('location')),
  )
  expect(back.origin).toBe('http://127.0.0.1:45123')
  const exchange = () => call('POST /api/auth/exchange-code', { code: back.searchParams.get('code') })
  expect((await exchange()).body.token).toMatch(/^[\w-]+\.[\w-]+\.[\w-]+$/)
  expect((await exchange()).status).toBe(400)

  // In an address, what precedes the @ is read as user name and password, so the host would become
  // what follows it. Such a port has to be refused.
  const elsewhere = new URLSearchParams({ desktop_port: '80@evil.example', decision: 'approve' })
  expect((await call('POST /api/auth/yandex/login', elsewhere, FORM)).status).toBe(400)
})

it('refuses expired, revoked and forged tokens, and renews a good one', async () => {
  const { call, control, token } = service
  const expired = await control('/token', { life: -5 })
  const [head, , signature] = token.split('.')
  // Another user's payload under the old signature. The distant expiry makes sure that the
  // signature is the reason for the refusal.
  const otherUser = Buffer.from(JSON.stringify({ sub: '1077', exp: 9e9 })).toString('base64url')
  // Has to come before the logout, which revokes the token that this call uses.
  const renewed = String((await call('POST /api/auth/refresh')).body.token)
  expect((await call('POST /api/auth/logout')).status).toBe(200)

  for (const [refused, error] of [
    [expired.token, 'token_expired'],
    [token, 'token_revoked'],
    [`${head}.${otherUser}.${signature}`, 'token_invalid'],
  ] as const) {
    const answer = await call('GET /api/auth/me', undefined, { Authorization: `Bearer ${String(refused)}` })
    expect(answer).toMatchObject({ status: 401, body: { detail: { error } } })
  }
  // The renewed token has an id of its own, so revoking the old one leaves it valid.
  const me = await call('GET /api/auth/me', undefined, { Authorization: `Bearer ${renewed}` })
  expect(me.body.user_id).toBe(1042)
})
