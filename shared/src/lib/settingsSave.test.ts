/*
 * Pins down which answers to a save count as failures, for a single choice and for search filters,
 * and when a letter of the user's own is refused as empty.
 */
import { expect, it } from 'vitest'
import { extractFiltersSaveError, extractSaveError, fixedLetterEmptyError } from './settingsSave'

it.each([
  [null, null, null],
  [{ ok: true }, null, null],
  [{ ok: false }, 'Ошибка сохранения', null],
  [{ ok: false, error: 'Модели нет', reason: 'unknown_model' }, 'Модели нет', null],
  [
    { ok: false, reason: 'no_active_session' },
    'Ошибка сохранения',
    'Подключите HH-аккаунт, чтобы сохранить фильтры',
  ],
  [{ ok: false, error: 'Нет аккаунта', reason: 'no_active_session' }, 'Нет аккаунта', 'Нет аккаунта'],
])('%j: a choice says %s, filters say %s', (answer, choice, filters) => {
  expect(extractSaveError(answer)).toBe(choice)
  // Filters fail only for `no_active_session`; with `unknown_model` they were saved although the
  // choice was refused.
  expect(extractFiltersSaveError(answer)).toBe(filters)
})

it.each([
  [false, '', false],
  [true, null, false],
  [true, '   ', true],
  [true, ' а ', false],
])('letters on: %s, own letter "%s", refused: %s', (use_cover_letter, fixed_cover_letter, refused) => {
  // A null letter passes, while one of blanks alone is refused.
  expect(Boolean(fixedLetterEmptyError({ use_cover_letter, fixed_cover_letter }))).toBe(refused)
})
