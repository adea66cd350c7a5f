/*
 * Checks the pause and budget helpers against a date fixed at noon UTC. The small builders make
 * the limits, and the expected texts are in Moscow time, three hours ahead.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { setInterfaceLanguage } from '@shared/i18n'
import {
  formatHhApplyPauseUntil,
  hhBudgetLabel,
  hhBudgetResetLabel,
  hhBudgetTone,
  isHhApplyLimitPaused,
} from './hhLimits'

const NOON = '2026-01-01T12:00:00Z'

beforeEach(() => vi.setSystemTime(NOON))
// The language is shared state: without this, the switch to English would reach later tests.
afterEach(() => setInterfaceLanguage('ru'))

const pause = (paused_until: string | null, is_paused = true) => ({ is_paused, paused_until })
const budget = (remaining: number, reset_at: string | null = NOON) => ({
  used: 200 - remaining,
  limit: 200,
  remaining,
  window_hours: 24,
  reset_at,
})

// The end must lie strictly after now, so a pause that ends this very moment is over. A missing or
// unreadable end parses to NaN, which is never greater, so it doesn't count as a pause.
it.each([
  ['until later', pause('2026-01-01T12:00:01Z'), true],
  ['until this moment', pause(NOON), false],
  ['lifted before its end', pause('2026-01-02T12:00:00Z', false), false],
  ['until an unreadable time', pause('завтра'), false],
  ['without an end', pause(null), false],
  ['unknown', null, false],
])('knows whether an account is paused: %s', (_, limit, paused) =>
  expect(isHhApplyLimitPaused(limit, new Date(NOON))).toBe(paused),
)

it('tells the time of the job board', () => {
  expect(formatHhApplyPauseUntil('2026-01-01T21:30:00Z')).toBe('2 янв., 00:30 МСК')
  expect([formatHhApplyPauseUntil('завтра'), formatHhApplyPauseUntil(null)]).toEqual(['', ''])
  setInterfaceLanguage('en')
  expect(formatHhApplyPauseUntil('2026-01-01T21:30:00Z')).toContain('Jan 2, 00:30')
})

it('sums up a budget, and tells its reset only once it is spent', () => {
  // The warning starts at 15% of the limit: of 200 that is 30, so 31 left is still fine and 30
  // isn't.
  expect([31, 30, 1, 0, -2].map((left) => hhBudgetTone(budget(left)))).toEqual([
    'ok',
    'warn',
    'warn',
    'spent',
    'spent',
  ])
  expect(hhBudgetLabel(budget(163))).toBe('37 из 200 за 24 часа')
  expect([budget(5), budget(0), budget(0, null), null].map(hhBudgetResetLabel)).toEqual([
    '',
    '1 янв., 15:00 МСК',
    '',
    '',
  ])
})
