/*
 * Answers the requests about how the signed-in user can sign in. Reading and unlinking work
 * directly on the person's record, while linking only begins here. Both start requests return an
 * address on the host that the request came to, and the record changes later, when the user
 * submits the page behind that address. For Telegram the caller also gets the link's token and can
 * ask for its status with it.
 */
import { optional, text } from '../../shared/fields'
import { type Endpoint, endpoint, refuse } from '../http/endpoint'
import type { Service } from '../Service'

/**
 * Served whole, disabled entries included, but linking accepts only the enabled ones: `google` is
 * listed and still gets the 404 below.
 */
const PROVIDERS = [
  { id: 'yandex', name: 'Яндекс', enabled: true },
  { id: 'vk', name: 'VK ID', enabled: true },
  { id: 'google', name: 'Google', enabled: false },
]

/** The signed-in user, their sign-in providers and their Telegram link. */
export function identityEndpoints({ signInCodes, telegramLinks }: Service): Endpoint[] {
  return [
    endpoint('GET /auth/me', {
      answer: (_, { id, username, email, telegramId }) => ({
        user_id: id,
        username,
        email,
        telegram_id: telegramId,
      }),
    }),
    endpoint('GET /account', { answer: (_, { telegramId }) => ({ telegram_linked: telegramId !== null }) }),
    endpoint('GET /auth/providers', { answer: () => ({ providers: PROVIDERS }) }),
    endpoint('GET /auth/linked-providers', {
      answer: (_, { linkedProviders }) => ({ linked: linkedProviders.map((provider) => ({ provider })) }),
    }),
    endpoint('POST /auth/:provider/link/start', {
      answer: ({ params, headers }, person) => {
        const provider = PROVIDERS.find(({ id, enabled }) => enabled && id === params.provider)
        if (!provider) throw refuse(404, 'provider_unavailable', 'Этот способ входа сейчас недоступен.')
        // The state ties the page to this user: the provider page passes it back, and the user's
        // id is looked up from it.
        const query = new URLSearchParams({ provider: provider.id, state: signInCodes.make(person.id) })
        return { auth_url: `http://${headers.host}/provider?${query.toString()}` }
      },
    }),
    endpoint('POST /auth/telegram-link', {
      body: { transfer_token: optional(text({ min: 1, max: 200 })) },
      answer: ({ body, headers }, person) => {
        // Without a transfer token this makes a plain link. An unknown token and another user's
        // both give null, so the caller can't tell them apart.
        const token = telegramLinks.start(person, body.transfer_token)
        if (!token) throw refuse(404, 'transfer_not_found', 'Запрос на перенос истёк. Повтори вход в HH.')
        return { link_url: `http://${headers.host}/telegram?start=${token}`, token }
      },
    }),
    endpoint('GET /auth/telegram-link/status', {
      query: { token: text({ min: 1, max: 200 }) },
      // The person is passed along because a token that belongs to somebody else must read as
      // `expired`.
      answer: ({ query }, person) => telegramLinks.status(query.token, person),
    }),
    /** Users without any other provider signed up in Telegram, so their account stays there. */
    endpoint('POST /auth/telegram-unlink', {
      answer: (_, person) => {
        // Checked before the reset, so a second unlink in a row gets the 409.
        if (person.telegramId === null) throw refuse(409, 'telegram_not_linked', 'Telegram не привязан.')
        person.telegramId = null
        return { ok: true, kept: person.linkedProviders.length ? 'web' : 'telegram' }
      },
    }),
  ]
}
