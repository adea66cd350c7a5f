/*
 * Checks how failures are turned into words for the user: explanations of failed applications,
 * codes found in errors of several shapes, texts for those codes, and the fallback for messages
 * not meant for users. Most cases are tables of an input and the expected result. The interface
 * language is shared state, so it is set back after each test.
 */
import { afterEach, expect, it } from 'vitest'
import { ApiError } from '@shared/api'
import { setInterfaceLanguage } from '@shared/i18n'
import { apiErrorCode, operationErrorText } from './apiErrors'
import { humanizeApplyError } from './errorMessages'
import { failureText } from './failureText'

// The last table switches to English, and the Russian texts expected elsewhere would fail if that
// leaked.
afterEach(() => setInterfaceLanguage('ru'))

it.each([
  [' apply_failed ', /^Не удалось подтвердить отправку/],
  ['Could not confirm application: Vacancy is archived', /^Вакансия в архиве/],
  ['Form validation: resume-visibility', /^HH отклонил форму/],
  ['Error: Resume-Visibility', /скрыто от работодателя.*на hh\.ru/],
  ['HH rejected application as spam', /спамом/],
  ['HH rejected application: closed', /отказался принять/],
  ['Skipped: required questions', /анкеты/],
  ['HH apply HTTP 502', /^hh\.ru ответил ошибкой/],
])('explains %j', (reason, words) => {
  expect(humanizeApplyError(reason)).toMatch(words)
})

// A code must match exactly, so "apply_failed: detail" gets no explanation. The last case keeps
// its outer spaces, because trimming serves only the comparison.
it.each([null, undefined, '', '  ', 'apply_failed: detail', ' Уже объяснено. '])(
  'leaves %j as it is',
  (reason) => {
    expect(humanizeApplyError(reason)).toBe(reason)
  },
)

// A value that isn't a code, such as "Не код" or "Текст", is passed over and the next place is
// tried; `detail` comes before `error`.
it.each([
  ['unsafe_resume_url: не тот сайт', 'unsafe_resume_url'],
  ['Не удалось', undefined],
  [null, undefined],
  [['ai_failed'], undefined],
  [{ ok: false, error: 'ai_failed' }, 'ai_failed'],
  [new ApiError('', { status: 500, body: { detail: { error: 'ai_failed' } } }), 'ai_failed'],
  [{ code: 'Не код', body: { detail: 'limit: 3', error: 'later' } }, 'limit'],
  [{ body: { detail: 'Текст', error: 'later' } }, 'later'],
])('finds the code in %j', (failure, code) => {
  expect(apiErrorCode(failure)).toBe(code)
})

it('a page’s own words win over the shared ones', () => {
  expect(operationErrorText('operation_released')).toBe('Запрос был отменён. Попробуй ещё раз.')
  // An empty text of the page still counts as its own and isn't replaced by the shared one.
  expect(operationErrorText('operation_released', { operation_released: '' })).toBe('')
  // A name that every object inherits must not be taken for a known code.
  expect(operationErrorText('constructor')).toBeNull()
  expect(operationErrorText(undefined)).toBeNull()
})

// "Not Found" falls back in Russian because it has no Cyrillic letter, while the parser's error
// falls back even in English because of its name.
it.each([
  ['ru', new ApiError('Нет связи с сервером.', { status: 0 }), 'Нет связи с сервером.'],
  ['en', new ApiError('Server error (500)', { status: 500 }), 'Server error (500)'],
  ['ru', new ApiError('Not Found', { status: 404 }), 'fallback'],
  ['ru', new ApiError('operation_in_progress', { status: 409 }), 'fallback'],
  ['en', new SyntaxError('Unexpected token \'<\', "<!doctype "... is not valid JSON'), 'fallback'],
  ['ru', new Error(' '), 'fallback'],
  ['ru', 'Текст', 'fallback'],
] as const)('in %s, %s tells the user %j', (language, failure, text) => {
  setInterfaceLanguage(language)
  expect(failureText(failure, 'fallback')).toBe(text)
})
