/*
 * Exercises how a session is read, timed and ended, and in what order the state bus delivers its
 * events. Hand-made tokens go through the payload reader and the clock correction. The two ways of
 * ending a session then run against filled browser storage and a fake service. Local storage is
 * emptied before each test because the clock offset and the user's keys are kept there.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApi, setApiBase } from '@shared/api'
import { fakeService } from '../../../test/ui/fakeService'
import { notifyServerStateEvent, onServerStateEvent, sessionEpoch } from './serverStateBus'
import { correctClock, decodeJwtPayload, isJwtExpired, logout, userLogout } from './session'

/**
 * The JSON becomes UTF-8 bytes first, since `btoa` throws on characters above 255. The
 * replacements then give the URL form of base64 without padding, which `decodeJwtPayload` has to
 * undo. Header and signature are mere letters, because the signature isn't checked.
 */
const token = (payload: unknown) => {
  const bytes = new TextEncoder().encode(JSON.stringify(payload))
  const text = btoa(String.fromCharCode(...bytes))
  return `h.${text.replace(/\+/g, '-').replace(/\//g, '_').replace(/=+$/, '')}.s`
}

beforeEach(() => localStorage.clear())
afterEach(() => vi.useRealTimers())

it.each([
  ['with letters of any alphabet', token({ sub: '42', name: 'Жанна ÿ?>' }), '42'],
  ['that holds no JSON', 'h.e30!.s', undefined],
  ['that holds no object', token('text'), undefined],
  ['without a payload', 'token', undefined],
  ['that is missing', null, undefined],
])('reads the account from a token %s', (_title, value, account) => {
  expect(decodeJwtPayload(value)?.sub).toBe(account)
  // Only the server can tell.
  expect(isJwtExpired(value)).toBe(false)
})

const DAY = 86_400_000
it.each([
  ['right', 0],
  ['two days fast', 2 * DAY],
  ['a year slow', -365 * DAY],
])('a token expires a day after the sign-in, also when the clock is %s', (_, ahead) => {
  vi.useFakeTimers()
  // A clock that is two days fast puts the issue time 172,800,000 ms behind `Date.now()`.
  // `correctClock` stores that difference, and the expiry check subtracts it again.
  const issued = Math.floor((Date.now() - ahead) / 1000)
  const fresh = token({ iat: issued, exp: issued + DAY / 1000 })
  correctClock(fresh)
  vi.advanceTimersByTime(DAY)
  expect(isJwtExpired(fresh)).toBe(false)
  // Expiry has a grace of 60 seconds, so a token is still accepted exactly one day on, and refused
  // two minutes later.
  vi.advanceTimersByTime(120_000)
  expect(isJwtExpired(fresh)).toBe(true)
})

it('a sign-out revokes the token and leaves nothing of the user behind', () => {
  const kept = ['zelvora_interface_language', 'yvo-web-theme']
  const own = ['yvo_onboarded', 'roastResume:v2:1:2', 'resumeAnalysis:v2:1:none', 'roastResume:v2:9:9']
  for (const key of [...kept, ...own]) localStorage.setItem(key, 'x')
  sessionStorage.setItem('zv_hh_account_transfer_token', 'secret')
  setApiBase('https://zelvora.test')
  createApi(() => 'Bearer t')
  // Every request fails, which shows that the local clean-up doesn't depend on the server's
  // answer.
  const calls = fakeService(() => Promise.reject(new TypeError('fetch failed')))
  const before = sessionEpoch.value
  userLogout()
  expect(Object.keys(localStorage).sort()).toEqual(kept.sort())
  expect(sessionStorage.length).toBe(0)
  expect(sessionEpoch.value).toBe(before + 1)
  expect(calls).toMatchObject([{ method: 'POST', path: '/api/auth/logout', init: { keepalive: true } }])

  // Without a bearer token there is nothing to revoke, so the count of requests stays at one.
  createApi(() => '')
  userLogout()
  expect(calls).toHaveLength(1)
})

it('a session that ended by itself keeps what belongs to its owner', () => {
  localStorage.setItem('roastResume:v2:1:2', 'x')
  localStorage.setItem('yvo_onb_checklist', 'x')
  logout()
  // Only `userLogout` removes keys by prefix; `logout` alone drops just the fixed keys.
  expect(Object.keys(localStorage)).toEqual(['roastResume:v2:1:2'])
})

it('the bus reaches everybody who listened when the event came', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const heard: string[] = []
  const stop = [
    onServerStateEvent(() => {
      throw new Error('broken')
    }),
    onServerStateEvent(() => {
      heard.push('first')
      // The third listener is removed and a late one added while the first event is being
      // delivered. That event still reaches "second" and not "late". The next one reaches the
      // "late" from the first round, but not the one added during its own.
      stop[2]?.()
      stop.push(onServerStateEvent(() => heard.push('late')))
    }),
    onServerStateEvent(() => heard.push('second')),
  ]
  notifyServerStateEvent('settings-mutated')
  expect(heard).toEqual(['first', 'second'])
  notifyServerStateEvent('settings-mutated')
  expect(heard).toEqual(['first', 'second', 'first', 'late'])
  // The broken listener throws once per event, and each time the others are still called.
  expect(warn).toHaveBeenCalledTimes(2)
  for (const unsubscribe of stop) unsubscribe()
})
