/*
 * Checks the texts for ended and refused runs, including codes without an entry, and how target
 * counts are clamped and validated.
 */
import { expect, it } from 'vitest'
import {
  clampTargetVacancies,
  isValidTargetVacancies,
  RUN_START_ERROR_RU,
  runStartError,
  stopReasonMessage,
} from './runMessages'

it('words the ends and refusals of runs', () => {
  expect(stopReasonMessage('hh', 'daily_limit')).toContain('200 откликов за 24 часа.')
  expect(stopReasonMessage('avito', 'daily_limit')).toBe('Дневной лимит платформы исчерпан.')
  expect(stopReasonMessage('linkedin', 'platform_restricted')).toMatch(/^LinkedIn .* Открой LinkedIn /)
  expect(['target_reached', undefined].map((reason) => stopReasonMessage('hh', reason))).toEqual(['', ''])
  expect(runStartError('avito', 'not_ready')).toMatch(/^Не удалось запустить отклики на Avito\./)
  // The networking table has no fallback: a code it lacks gives undefined, while `runStartError`
  // answers the same code with a general text.
  expect(RUN_START_ERROR_RU.not_ready).toBeUndefined()
})

// Text such as '15' can be clamped, yet isn't valid as it stands.
it.each([
  [0, 1, false],
  [-7, 1, false],
  [3.9, 3, false],
  [200, 200, true],
  [1000, 200, false],
  ['15', 15, false],
  ['many', 1, false],
])('takes %j as a count of %i', (value, clamped, valid) => {
  expect([clampTargetVacancies(value), isValidTargetVacancies(value)]).toEqual([clamped, valid])
})
