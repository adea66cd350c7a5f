/*
 * Drives `useAccountIdentity` through a fake service whose answers each test can replace between
 * calls. The tests cover loading, the query left by a provider's page, linking in an outside
 * browser and unlinking Telegram. State is read from the returned reactive object, while `calls`
 * and `order` show which requests were made and in what order.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type EffectScope, effectScope } from 'vue'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import { useAccountIdentity } from './useAccountIdentity'

/**
 * Keyed by method and path, such as 'GET /api/auth/me'. The functions run at each request, so an
 * answer replaced in the middle of a test counts from the next request on.
 */
let answers: Record<string, () => object>
let calls: RecordedCall[]
let scope: EffectScope

beforeEach(() => {
  answers = {
    'GET /api/auth/me': () => ({ user_id: 1, username: '', email: 'anna@example.com', telegram_id: 7 }),
    'GET /api/auth/linked-providers': () => ({ linked: [{ provider: 'yandex' }] }),
    'GET /api/auth/providers': () => ({
      providers: [
        { id: 'yandex', name: 'Яндекс ID', enabled: true },
        { id: 'vk', name: 'VK ID', enabled: true },
        { id: 'google', name: 'Google', enabled: false },
      ],
    }),
  }
  calls = fakeService((call) => answers[`${call.method} ${call.path}`]?.() ?? { ok: true })
  scope = effectScope()
})
// Stopping the scope removes the window's focus listener. Otherwise instances from earlier tests
// would also react to the focus events sent below.
afterEach(() => scope.stop())

/**
 * The composable registers its cleanup with `onScopeDispose`, so it has to be created inside a
 * scope.
 */
const open = (options?: Parameters<typeof useAccountIdentity>[0]) =>
  scope.run(() => useAccountIdentity(options))!
const refusal = (detail: string) => json({ detail }, 409)

it('each answer counts by itself', async () => {
  const identity = open()
  answers['GET /api/auth/me'] = () => refusal('нет')
  await identity.load()
  expect(identity.identityKnown).toBe(false)
  expect(identity.problem?.()).toContain('Не удалось загрузить данные профиля')
  // The failed profile request doesn't hold back the providers. Google is missing because it is
  // offered with `enabled: false`.
  expect(identity.enabledProviders.map(({ id }) => [id, identity.isProviderLinked(id)])).toEqual([
    ['yandex', true],
    ['vk', false],
  ])
})

it('sign-ins whose links could not be read don’t count as not linked', async () => {
  const identity = open()
  // The list of offered providers still arrives, but both lists are read together, so the failure
  // of one leaves neither.
  answers['GET /api/auth/linked-providers'] = () => ({ ok: false })
  await identity.load()
  expect([identity.providersError, identity.enabledProviders]).toEqual([
    'Не удалось загрузить способы входа.',
    [],
  ])
  answers['GET /api/auth/linked-providers'] = () => ({ linked: [{ provider: 'vk' }] })
  await identity.reloadProviders()
  expect([identity.providersError, identity.isProviderLinked('vk')]).toEqual(['', true])
})

// The columns are the query, the success text, the error text and whether the query held an
// outcome. A `linked` text wins over an error. 'constructor' must not match a property that plain
// objects inherit. Repeated error codes arrive as an array: they show no message, yet still count
// as an outcome.
it.each([
  [{ linked: 'yandex' }, 'Яндекс привязан', undefined, true],
  [{ linked: 'yandex', error: 'access_denied' }, 'Яндекс привязан', undefined, true],
  [{ linked: 'constructor', error: 'access_denied' }, undefined, undefined, true],
  [{ error: 'access_denied' }, undefined, 'Привязка отменена.', true],
  [{ error: 'constructor' }, undefined, 'Не удалось привязать аккаунт. Попробуйте ещё раз.', true],
  [{ error: ['access_denied', 'auth_required'] }, undefined, undefined, true],
  [{ linked: '', from: 'home' }, undefined, undefined, false],
])('reads the outcome %j of a provider’s page', (query, success, problem, held) => {
  // Nothing has loaded at this point, so the name is the built-in 'Яндекс' and not 'Яндекс ID'
  // from the service.
  const identity = open()
  expect(identity.applyOAuthReturnQuery(query)).toBe(held)
  expect([identity.linkSuccess?.(), identity.problem?.()]).toEqual([success, problem])
})

it('a link that could not be started frees the buttons; one that was waits for the user to come back', async () => {
  const opened = vi.fn()
  vi.stubGlobal('open', opened)
  const identity = open()
  await identity.load()
  answers['POST /api/auth/vk/link/start'] = () => refusal('VK не отвечает.')
  // The second call finds `linkingProvider` already set and returns, which is why a single POST is
  // expected.
  await Promise.all([identity.linkProvider('vk'), identity.linkProvider('vk')])
  expect([identity.problem?.(), identity.linkingProvider]).toEqual(['VK не отвечает.', ''])
  expect(calls.filter(({ method }) => method === 'POST')).toHaveLength(1)

  answers['POST /api/auth/vk/link/start'] = () => ({ auth_url: 'https://id.example.com/vk' })
  await identity.linkProvider('vk')
  expect(opened).toHaveBeenCalledWith('https://id.example.com/vk', '_blank', 'noopener,noreferrer')
  expect([identity.problem, identity.linkingProvider]).toEqual([null, 'vk'])

  // The user returns for a moment, and again when the link is made.
  window.dispatchEvent(new Event('focus'))
  // The focus listener doesn't hand out its promise, so the reload it starts has to be flushed.
  await flushPromises()
  // The list still holds only yandex: the buttons are free again, but the opened provider stays
  // remembered for the next focus.
  expect([identity.linkingProvider, identity.linkSuccess]).toEqual(['', null])
  answers['GET /api/auth/linked-providers'] = () => ({ linked: [{ provider: 'vk' }] })
  window.dispatchEvent(new Event('focus'))
  await flushPromises()
  expect(identity.linkSuccess?.()).toBe('VK ID привязан')
})

it('an unlink that leaves the data with Telegram changes whom the window belongs to', async () => {
  const order: string[] = []
  const identity = open({ onOwnerChanged: () => Promise.resolve(order.push('owner')) })
  await identity.load()
  answers['POST /api/auth/telegram-unlink'] = () => refusal('Сначала останови запуск.')
  await identity.doUnlinkTelegram()
  expect([identity.problem?.(), identity.telegramLinked]).toEqual(['Сначала останови запуск.', true])

  answers['POST /api/auth/telegram-unlink'] = () => ({ kept: 'telegram' })
  // Replaced only after the first load, so that `order` records just the reload that follows the
  // unlink.
  answers['GET /api/auth/linked-providers'] = () => {
    order.push('providers')
    return { linked: [] }
  }
  await identity.doUnlinkTelegram()
  expect([identity.telegramLinked, identity.isProviderLinked('yandex'), identity.unlinkBusy]).toEqual([
    false,
    false,
    false,
  ])
  expect(identity.problem).toBeNull()
  // The owner's callback has to finish before the providers are read again.
  expect(order).toEqual(['owner', 'providers'])
})

// The numbers are the `user_id` in the later profile answer and the expected calls of
// `onOwnerChanged`. The account starts with id 1, so only 2 counts as a change.
it.each([
  ['the same user, whose edits stay', 1, 0],
  ['another user', 2, 1],
])('an unlink whose answer was lost is read from the account: %s', async (_, user_id, changes) => {
  const onOwnerChanged = vi.fn(() => Promise.resolve())
  const identity = open({ onOwnerChanged })
  await identity.load()
  answers['POST /api/auth/telegram-unlink'] = () => json({}, 502)
  await identity.doUnlinkTelegram()
  // The profile still has `telegram_id` 7, so the unlink didn't happen and the failure is shown.
  expect([identity.telegramLinked, Boolean(identity.problem)]).toEqual([true, true])
  // Now the profile has no Telegram, which proves the unlink although its request fails again.
  answers['GET /api/auth/me'] = () => ({ user_id, telegram_id: null })
  await identity.doUnlinkTelegram()
  expect([identity.telegramLinked, identity.problem]).toEqual([false, null])
  expect(onOwnerChanged).toHaveBeenCalledTimes(changes)
})
