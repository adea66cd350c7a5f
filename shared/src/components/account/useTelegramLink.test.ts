/*
 * Checks the Telegram link flow and the suggestion to link, against a fake service and fake
 * timers. Each test starts a link, changes what the service answers, then moves the clock so that
 * the poll picks the answer up. The composables run in an effect scope that is stopped after each
 * test, which also ends their timers.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type EffectScope, effectScope, nextTick, ref } from 'vue'
import { useTelegramLinkSuggestion } from '@shared/composables/useTelegramLinkSuggestion'
import { readHhAccountTransferToken, storeHhAccountTransferToken } from '@shared/lib/hhAccountTransfer'
import { notifyServerStateEvent, onServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, json, type RecordedCall } from '../../../../test/ui/fakeService'
import { useTelegramLink } from './useTelegramLink'

/**
 * Functions, not values, so a test can change the answer between two polls.
 */
let status: () => object
let me: () => object
let calls: RecordedCall[]
let scope: EffectScope

beforeEach(() => {
  vi.useFakeTimers()
  sessionStorage.clear()
  // What the suggestion remembers about the user outlives a scope. Without this reset, one test's
  // answer could stand in for the next one's request.
  notifyServerStateEvent('session-reset')
  status = () => ({ status: 'pending' })
  me = () => ({ user_id: 1 })
  calls = fakeService(({ path }) => {
    if (path === '/api/auth/me') return me()
    // The space in the token shows whether it is encoded in the status address, where it must
    // arrive as a%20b.
    if (path === '/api/auth/telegram-link') return { link_url: 'https://bot.example.com', token: 'a b' }
    return path.startsWith('/api/auth/telegram-link/status') ? status() : { status: 'ok' }
  })
  scope = effectScope()
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

const openLink = (transfer = false) => scope.run(() => useTelegramLink({ transfer }))!
const seen = (path: string) => calls.filter((call) => call.path.startsWith(path)).length

it('a transfer without its token asks nobody, however often it is tried', async () => {
  const link = openLink(true)
  await link.open()
  await link.startLink()
  expect([link.status, link.error]).toEqual([
    'error',
    'Запрос на перенос не найден. Вернись к подключению hh.ru и повтори вход.',
  ])
  // Neither opening the page nor starting the link may send a request, since without the token
  // there is nothing to transfer.
  expect(calls).toEqual([])
})

it('a transfer that only linked Telegram is no success, and can be tried again', async () => {
  storeHhAccountTransferToken('secret')
  const link = openLink(true)
  await link.startLink()
  expect(calls[0]?.body).toEqual({ transfer_token: 'secret' })
  status = () => ({ status: 'linked' })
  // One poll interval. The first check comes only after it, so the status set above is the first
  // one that the poll sees.
  await vi.advanceTimersByTimeAsync(3000)
  expect(calls.at(-1)?.path).toBe('/api/auth/telegram-link/status?token=a%20b')
  expect([link.status, link.error]).toEqual(['error', expect.stringContaining('не подтверждён')])
  // The token must survive this outcome, because the next attempt sends it again.
  expect(readHhAccountTransferToken()).toBe('secret')
})

// The first row stops well before the 20-minute deadline, so only the failed checks can have ended
// the wait. In the second row each check succeeds with 'pending', so only the deadline can.
it.each([
  ['a lost connection', () => json({}, 404), 5 * 60_000, 'Связь с сервером потеряна.'],
  ['20 minutes without an end', () => ({ status: 'pending' }), 21 * 60_000, 'Мы перестали ждать'],
])('%s ends the wait', async (_, answer, time, text) => {
  const link = openLink()
  await link.startLink()
  status = answer
  await vi.advanceTimersByTimeAsync(time)
  expect([link.status, link.error]).toEqual(['error', expect.stringContaining(text)])
})

it('a page that was left while its link was being made watches nothing', async () => {
  const link = openLink()
  const start = link.startLink()
  // Stopped while the request for the link is still under way. The answer arrives afterwards and
  // must not start the poll.
  scope.stop()
  await start
  await vi.advanceTimersByTimeAsync(60_000)
  expect(seen('/api/auth/telegram-link/status')).toBe(0)
})

it('suggests Telegram only to who is known to have none, and asks once in a session', async () => {
  const isOpen = ref(true)
  const { shouldSuggestTelegramLink: suggests } = scope.run(() => useTelegramLinkSuggestion(isOpen))!
  const reopen = async () => {
    isOpen.value = false
    await nextTick()
    isOpen.value = true
    await vi.advanceTimersByTimeAsync(0)
  }
  // isOpen was true from the start, yet nothing has been asked: the request needs a change from
  // closed to open.
  expect(seen('/api/auth/me')).toBe(0)
  await reopen()
  await reopen()
  // Two openings, one request: the answer is kept for the session.
  expect([suggests.value, seen('/api/auth/me')]).toEqual([true, 1])
  notifyServerStateEvent('session-reset')
  expect(suggests.value).toBe(false)
  me = () => ({ user_id: 2, telegram_id: 7 })
  await reopen()
  // The reset made the second request necessary, and telegram_id 7 in its answer keeps the
  // suggestion away.
  expect([suggests.value, seen('/api/auth/me')]).toEqual([false, 2])
})

it('a merge with another account brings everything that the window has loaded up to date', async () => {
  const heard: string[] = []
  const stop = onServerStateEvent((event) => heard.push(event))
  const link = openLink()
  await link.startLink()
  // This step makes the link a merge. A 'linked' without it ends in success too, but sends no
  // event.
  status = () => ({ status: 'confirm_required' })
  await vi.advanceTimersByTimeAsync(3000)
  status = () => ({ status: 'linked' })
  await vi.advanceTimersByTimeAsync(3000)
  stop()
  expect([link.status, heard]).toEqual(['success', ['hh-session-switched']])
})
