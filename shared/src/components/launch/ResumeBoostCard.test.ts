/*
 * Checks the card that lifts a résumé in the search, with a stopped clock and a fake server.
 * Reading the settings returns the account in `active`, other reads return `status`, and a press
 * is answered by `answer`. These variables are read at each request, so a test can change the
 * server's state between opening the card and pressing the button.
 */
import { flushPromises, mount, RouterLinkStub } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { announceHhSwitch } from '@shared/lib/activeHhAccount'
import { fakeService, json, type RecordedCall } from '../../../../test/ui/fakeService'
import ResumeBoostCard from './ResumeBoostCard.vue'

const push = vi.fn()
vi.mock('vue-router', () => ({ RouterLink: RouterLinkStub, useRouter: () => ({ push }) }))

const NOW = Date.parse('2026-12-31T10:00:00Z')
/**
 * Relative to the stopped clock, so the remaining times in the expected texts are exact; a
 * negative number lies in the past.
 */
const inMinutes = (minutes: number) => new Date(NOW + minutes * 60_000).toISOString()

let status: Response | object
let answer: () => Response | object | Promise<object>
let calls: RecordedCall[]
let active: number | undefined
beforeEach(() => {
  active = undefined
  vi.useFakeTimers({ now: NOW })
  calls = fakeService(({ method, path }) => {
    if (path.endsWith('/settings')) return { filters: {}, hh_session_id: active }
    return method === 'GET' ? status : answer()
  })
})
afterEach(() => {
  vi.useRealTimers()
})

async function open() {
  const card = mount(ResumeBoostCard)
  await flushPromises()
  const press = async () => {
    await card.get('button').trigger('click')
    await flushPromises()
  }
  return { card, press }
}

// Minutes are rounded up: 0.1 is six seconds and gives 1 minute. 60 gives a full hour without
// minutes, and a time in the past makes the button available. A missing session outweighs the
// waiting time.
it.each([
  ['Доступно через 1 ч 1 мин', { has_session: true, next_available: inMinutes(61) }],
  ['Доступно через 1 ч', { has_session: true, next_available: inMinutes(60) }],
  ['Доступно через 1 мин', { has_session: true, next_available: inMinutes(0.1) }],
  ['Поднимет в топ', { has_session: true, next_available: inMinutes(-1) }],
  ['Сначала подключите HH', { has_session: false, next_available: inMinutes(61) }],
  ['нажми, чтобы повторить', json({}, 500)],
])('says "%s"', async (words, given) => {
  status = given
  const { card } = await open()
  expect(card.text()).toMatch(words)
  // Only waiting disables the button. After a failed read it must stay active, because pressing it
  // is the way to repeat.
  expect('disabled' in card.get('button').attributes()).toBe(words.startsWith('Доступно'))
})

it.each<[string, () => Response | object | Promise<object>]>([
  ['Готово — резюме в топе', () => ({ ok: true, message: 'boosted' })],
  ['раз в 4 часа', () => ({ ok: true, message: 'already_boosted' })],
  ['Не удалось, попробуйте позже', () => ({ ok: false })],
  ['Не удалось, попробуйте позже', () => json({}, 429)],
  ['Не удалось, попробуйте позже', () => json({ detail: 'too_many' }, 429)],
  ['Подождите час', () => json({ detail: { error: 'too_many', message: 'Подождите час' } }, 429)],
  ['подъём мог пройти', () => Promise.reject(new TypeError('Failed to fetch'))],
])('after a press it says "%s", and reads the time of the next one', async (words, given) => {
  status = { has_session: true }
  answer = given
  const { card, press } = await open()
  // Changed after the card has opened, so the button can be disabled below only if the card reads
  // the status again after the press, even after a failure.
  status = { has_session: true, next_available: inMinutes(240) }
  await press()
  expect(card.text()).toMatch(words)
  expect(card.get('button').attributes()).toHaveProperty('disabled')
  // Exactly one request with an empty body is expected, so a lost answer must not lead to a second
  // attempt.
  expect(calls.filter(({ method }) => method === 'POST').map(({ body }) => body)).toEqual([{}])
})

it('moves nothing when another HH account has become active elsewhere', async () => {
  status = { has_session: true }
  announceHhSwitch(7)
  const { card, press } = await open()
  // The card was opened under account 7, but the settings now name 8. The press has to notice this
  // before it sends anything.
  active = 8
  await press()
  expect(card.text()).toContain('Аккаунт HH сменился, поэтому ничего не сделано.')
  expect(calls.filter(({ method }) => method === 'POST')).toEqual([])
})

it('says that the sign-in has expired when there is an account all the same', async () => {
  status = { has_session: false }
  announceHhSwitch(7)
  const { card } = await open()
  expect(card.text()).toContain('Вход на hh.ru истёк.')
  // The status still has no session; only the known account is gone, and that alone changes the
  // advice from signing in again to connecting an account.
  announceHhSwitch(null)
  await flushPromises()
  expect(card.text()).toContain('Сначала подключите HH')
})
