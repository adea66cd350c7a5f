/*
 * Exposes the sign-in as HTTP endpoints. Starting one stores an `HhLogin` on the person, and later
 * requests find it there and pass their input to it, so the steps themselves keep no state here. A
 * step may stay open while the board shows a captcha; the client meanwhile fetches the picture and
 * posts the answer through separate requests, which let the open one continue.
 */
import { nullable, oneOf, optional, text, whole } from '../../shared/fields'
import { type Endpoint, endpoint, refuse } from '../http/endpoint'
import type { Person } from '../people'
import { qrPicture } from '../pictures/qrPicture'
import type { Service } from '../Service'
import { HhLogin, refused } from './HhLogin'

const login = { login: text({ min: 1, max: 254 }) }
const code = { code: text({ min: 1, max: 16 }) }
const password = { password: text({ min: 1, max: 256 }) }

/** The steps of an HH sign-in. A user has one at a time: a new one replaces it. */
export function hhLoginEndpoints({ clock, telegramLinks }: Service): Endpoint[] {
  /** Runs a step of the current sign-in, or refuses when there is none. */
  const step = ({ hhLogin }: Person, work: (open: HhLogin) => unknown) =>
    hhLogin ? work(hhLogin) : refused('no_session')

  return [
    endpoint('POST /hh/login/start', {
      body: { reauth_email: optional(text({ max: 254 })), reauth_session_id: optional(nullable(whole(1))) },
      answer: async ({ body }, person) => {
        const id = body.reauth_session_id
        const renewed = id ? person.hhAccounts.byId(id) : null
        // Checked before the old sign-in is cancelled, so a request for an unlinked account leaves
        // the current one running. The lookup covers this person's accounts only.
        if (id && !renewed) throw refuse(404, 'hh_session_not_found', 'Этот аккаунт уже отвязан.')
        // Requests still waiting on the old sign-in hold its object, so replacing the field alone
        // would not end them.
        person.hhLogin?.cancel()
        person.hhLogin = new HhLogin(clock, person, renewed, (identity) =>
          telegramLinks.offerTransfer(person.id, identity),
        )
        await clock.pause(300)
        return { ok: true }
      },
    }),
    endpoint('POST /hh/login/cancel', {
      answer: (_, person) => {
        // The order matters: once the field is null, the waiting steps can no longer be reached to
        // be ended.
        person.hhLogin?.cancel()
        person.hhLogin = null
        return { ok: true }
      },
    }),
    endpoint('POST /hh/login/identifier', {
      body: login,
      answer: ({ body }, person) => step(person, (open) => open.identifier(body.login)),
    }),
    endpoint('POST /hh/login/password/identifier', {
      body: login,
      answer: ({ body }, person) => step(person, (open) => open.passwordIdentifier(body.login)),
    }),
    endpoint('POST /hh/login/password', {
      body: password,
      answer: ({ body }, person) => step(person, (open) => open.password(body.password)),
    }),
    endpoint('POST /hh/login/otp', {
      body: code,
      answer: ({ body }, person) => step(person, (open) => open.code(body.code)),
    }),
    endpoint('POST /hh/login/social/start', {
      body: { provider: oneOf('vk', 'mail', 'ok') },
      answer: ({ body }, person) =>
        step(person, async (open) => {
          const answer = await open.chooseProvider(body.provider)
          // Only `vk` offers a QR code. The person and the time go into its content, so a later
          // start gives a different one. `chooseProvider` has just begun the count that `checkQr`
          // looks at.
          return answer.ok && body.provider === 'vk'
            ? { ...answer, qr_image: qrPicture(`vk ${person.id} ${clock.now()}`) }
            : answer
        }),
    }),
    endpoint('POST /hh/login/social/login', {
      body: { login: text({ min: 1, max: 128 }) },
      answer: ({ body }, person) => step(person, (open) => open.providerLogin(body.login)),
    }),
    endpoint('POST /hh/login/social/password', {
      body: password,
      answer: ({ body }, person) => step(person, (open) => open.providerPassword(body.password)),
    }),
    endpoint('POST /hh/login/social/code', {
      body: code,
      answer: ({ body }, person) => step(person, (open) => open.providerCode(body.code)),
    }),
    endpoint('POST /hh/login/social/vk-sms', {
      answer: (_, person) => step(person, (open) => open.providerSms()),
    }),
    endpoint('POST /hh/login/social/qr-check', {
      answer: (_, person) => step(person, (open) => open.checkQr()),
    }),
    endpoint('GET /hh/login/captcha', {
      answer: (_, { hhLogin }) => {
        // Read once, so that the flag and the image describe the same frame. Without a sign-in or
        // a captcha the answer is `false` and null.
        const frame = hhLogin?.captcha?.frame
        return { has_captcha: Boolean(frame), image_base64: frame?.image ?? null }
      },
    }),
    endpoint('POST /hh/login/captcha', {
      body: { answer: text({ min: 1, max: 32 }) },
      answer: ({ body }, { hhLogin }) => {
        // Unlike the steps, which answer `no_session` in a normal body, this fails with status
        // 409.
        if (!hhLogin) throw refuse(409, 'no_session', 'Вход прерван. Начни заново.')
        // The answer is `ok` for a wrong text too. The client learns the result from the next
        // picture or from the step that was waiting.
        hhLogin.answerCaptcha(body.answer)
        return { ok: true }
      },
    }),
  ]
}
