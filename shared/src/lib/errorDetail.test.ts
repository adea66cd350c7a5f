/*
 * Checks with tables of cases how the detail of an error answer becomes a message, a code and a
 * list of fields, and how many seconds a `Retry-After` header yields.
 */
import { expect, it } from 'vitest'
import { parseErrorDetail, retryAfterSeconds, tooManyRequestsMessage } from './errorDetail'

/**
 * Listed twice below: its message then appears once, but both entries stay in `fields`. The path
 * loses "body" and becomes "filters.query".
 */
const missing = { loc: ['body', 'filters', 'query'], type: 'missing' }
const long = { type: 'string_too_long', ctx: { max_length: 500 } }

it.each([
  [
    'unsafe_resume_url: не тот сайт',
    { message: 'unsafe_resume_url: не тот сайт', code: 'unsafe_resume_url' },
  ],
  ['Ошибка', { message: 'Ошибка' }],
  [
    [missing, missing, long],
    {
      message: 'Заполни обязательные поля. Слишком длинный текст: не больше 500 символов.',
      code: 'validation_error',
      fields: [
        { loc: 'filters.query', type: 'missing' },
        { loc: 'filters.query', type: 'missing' },
        { loc: '', type: 'string_too_long', max: 500 },
      ],
    },
  ],
  [[], { message: 'Проверь введённые данные.', code: 'validation_error', fields: [] }],
  [
    { error: 'Не код', code: 'ai_failed', message: 'Не вышло' },
    { message: 'Не вышло', code: 'ai_failed' },
  ],
  [{ error: 'ai_failed' }, { message: 'ai_failed', code: 'ai_failed' }],
  [{}, { message: 'Не удалось выполнить действие. Попробуй ещё раз.' }],
])('reads the detail %j', (raw, parsed) => {
  expect(parseErrorDetail(raw)).toEqual(parsed)
})

it.each([
  [' 120 ', 120],
  ['0', 0],
  ['1.5', undefined],
  ['-3', undefined],
  ['soon', undefined],
  [null, undefined],
  ['Thu, 01 Jan 2026 00:01:30 GMT', 90],
  ['Wed, 31 Dec 2025 00:00:00 GMT', 0],
])('waits as long as Retry-After %j asks', (header, seconds) => {
  // The clock is fixed at midnight UTC, so a date 90 seconds later gives 90, and one from the day
  // before gives 0 instead of a negative wait.
  expect(retryAfterSeconds(header, Date.UTC(2026, 0, 1))).toBe(seconds)
})

// Zero counts as no number here, just like a missing argument.
it('names no number of seconds when there is nothing to wait for', () => {
  expect(tooManyRequestsMessage(0)).toBe('Слишком много запросов. Повтори чуть позже.')
})
