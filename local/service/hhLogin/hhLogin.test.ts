import { afterEach, beforeEach, expect, it } from 'vitest'
import { startTestService, type TestService } from '../testing/callService'

let service: TestService
beforeEach(async () => {
  service = await startTestService()
})
afterEach(() => service.close())

/**
 * Returns the body alone, because a refused step is told by `ok` and `error` in it.
 */
const step = async (path: string, body?: object) =>
  (await service.call(`POST /api/hh/login/${path}`, body)).body
const accounts = async () =>
  (await service.call('GET /api/hh/sessions')).body.items as {
    id: number
    hh_email: string
    is_active: boolean
  }[]

it('waits with the identifier until somebody has read the captcha, then takes the right code only', async () => {
  await step('start', {})
  const waiting = step('identifier', { login: 'captcha@example.com' })
  const seen = async () => (await service.call('GET /api/hh/login/captcha')).body
  // Polls because the captcha appears only after the simulated page delay, while the identifier
  // request is still open.
  await expect
    .poll(seen, { timeout: 5000 })
    .toMatchObject({ has_captcha: true, image_base64: expect.any(String) })
  // The sign-in's own endpoint gives only the image; the control route gives its text.
  const { hhLogin: text } = await service.control('/pictures')
  await step('captcha', { answer: text })
  expect(await waiting).toMatchObject({ ok: true, resend_after_seconds: 60 })

  expect(await step('otp', { code: '0000' })).toMatchObject({ ok: false, error: 'wrong_code' })
  expect(await step('otp', { code: '1234' })).toMatchObject({ ok: true })
  expect((await accounts()).filter((account) => account.is_active)).toMatchObject([
    { hh_email: 'captcha@example.com' },
  ])
  // Success ended the sign-in, so even the right code is refused now.
  expect(await step('otp', { code: '1234' })).toMatchObject({ ok: false, error: 'no_session' })
})

it('ends a waiting step at once when the sign-in is cancelled', async () => {
  await step('start', {})
  const waiting = step('identifier', { login: 'slow@example.com' })
  // Cancelling also removes the sign-in from the person, but the waiting request still holds the
  // object and sees its step change.
  await step('cancel')
  expect(await waiting).toMatchObject({ ok: false, error: 'no_session' })
})

it('keeps another account apart when one was to be signed in again', async () => {
  const [account] = await accounts()
  await step('start', { reauth_email: account?.hh_email, reauth_session_id: account?.id })
  await step('password/identifier', { login: 'other@example.com' })
  // This password is neither `wrong` nor `code`, so the sign-in finishes without a second step.
  expect(await step('password', { password: ' secret ' })).toMatchObject({
    ok: true,
    reauth_target_mismatch: true,
    reauth_mismatch_reason: 'other_account',
  })
  // The account that was to be renewed stays, and the other one is added beside it.
  expect(await accounts()).toHaveLength(2)
})

it('moves the account of a Telegram profile here once the bot has confirmed it', async () => {
  await step('start', {})
  await step('password/identifier', { login: 'telegram@example.com' })
  const refused = await step('password', { password: 'secret' })
  expect(refused.error).toBe('account_already_linked')

  // The token from the refusal is exchanged for a link token, which the status request and the
  // bot's buttons then share.
  const { body: link } = await service.call('POST /api/auth/telegram-link', {
    transfer_token: refused.transfer_token,
  })
  const status = async () =>
    (await service.call(`GET /api/auth/telegram-link/status?token=${String(link.token)}`)).body.status
  // Posts a form, as the bot's page would: `start` leads to the question, `merge` agrees to the
  // transfer.
  const press = (button: string) =>
    service.call('POST /telegram', new URLSearchParams({ start: String(link.token), button }), {
      'Content-Type': 'application/x-www-form-urlencoded',
    })
  expect(await status()).toBe('waiting')
  await press('start')
  expect(await status()).toBe('confirm_required')
  await press('merge')
  expect(await status()).toBe('transferred')
  expect((await accounts()).map((account) => account.hh_email)).toContain('telegram@example.com')
})
