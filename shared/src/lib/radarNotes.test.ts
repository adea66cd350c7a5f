/*
 * Checks the texts about radars that are on hold, belong to another account or have just been
 * moved. Each table starts from a complete sample and changes a few fields, so a row shows only
 * what its wording depends on.
 */
import { expect, it } from 'vitest'
import type { OtherAccountRadars, Radar } from '@shared/api'
import { hasLocalHhSignIn } from './hhMissingText'
import { otherAccountNote, radarMoveMessage } from './radarOtherAccounts'
import { radarPauseNote } from './radarPause'

const PAUSED = { paused_at: '2026-12-31T10:00:00Z', pause_reason: 'session_expired' } as Radar

// The columns are the changed fields, whether the radar is scheduled, and the whole text. The
// reason 'new' is one that the code doesn't know; it must still give advice, without claiming that
// the sign-in has expired.
it.each<[Partial<Radar>, boolean, string | undefined]>([
  [{ paused_at: null }, true, undefined],
  [{}, false, 'Пауза: вход в аккаунт hh.ru истёк. Войди в него заново.'],
  [
    { account_login: '79991234567' },
    true,
    'Пауза: вход в аккаунт hh.ru «+7 (999) 123-45-67» истёк. Войди в него заново. Запуск продолжится сам.',
  ],
  [
    { account_label: 'Основной', pause_reason: 'new' },
    false,
    'Пауза: войди заново в аккаунт hh.ru «Основной».',
  ],
  [{ pause_reason: 'no_account' }, false, 'Пауза: аккаунт hh.ru не подключён. Подключи его.'],
])('says why a radar is held: %j', (changes, scheduled, text) => {
  // The texts contain no-break spaces, which are replaced so that the expected ones can be typed
  // with ordinary spaces. A radar that isn't paused has no note, hence undefined.
  expect(radarPauseNote({ ...PAUSED, ...changes }, scheduled)?.text.replaceAll('\xA0', ' ')).toBe(text)
})

it('tells users with a sign-in on this computer that the server needs one of its own', () => {
  // This flag is shared by the whole module. It is reset before the first expectation, so that a
  // failure can't leave it set for later tests.
  hasLocalHhSignIn.value = true
  const note = radarPauseNote({ ...PAUSED, pause_reason: 'no_account' }, false)
  hasLocalHhSignIn.value = false
  expect(note?.text).toContain('серверу нужен отдельный вход')
  expect(note?.action.to).toBe('/hh-accounts')
})

const OTHER: OtherAccountRadars = { hh_session_id: 7, is_valid: true, radars_total: 5, radars_paused: 0 }

// The sample has neither a label nor a login, so the account is named by its session id, 7. The
// `$` of the last row makes sure that an expired sign-in gets no hint about where the radars can
// be seen.
it.each<[Partial<OtherAccountRadars>, RegExp]>([
  [{}, /«Аккаунт #7» ещё 5 запусков\. Они видны/],
  [{ radars_paused: 2 }, /ещё 5 запусков, 2 из них на паузе\./],
  [{ radars_paused: 5 }, /ещё 5 запусков на паузе\./],
  [{ is_valid: false, radars_total: 1 }, /ещё 1 запуск, но вход в этот аккаунт истёк\.$/],
])('tells of the radars of another account: %j', (changes, text) => {
  expect(otherAccountNote({ ...OTHER, ...changes }).text).toMatch(text)
})

it('says what a move has changed, and when the list is out of date', () => {
  const moved = radarMoveMessage({ ok: true, schedule_disabled: true, resume_reset: true })
  // One sentence each for the move, the schedule and the resume, so splitting between sentences
  // gives three parts.
  expect(moved.text.split('. ')).toHaveLength(3)
  const full = { ok: false, error: 'radar_limit' }
  expect(radarMoveMessage(full).refresh).toBe(false)
  expect(radarMoveMessage(full).text).toMatch(/Выключи или удали/)
  // Who has switched one off already needs another advice.
  expect(radarMoveMessage(full, true).text).toMatch(/Удали один/)
  expect(radarMoveMessage({ ok: false, error: 'not_on_other_account' }).refresh).toBe(true)
})
