/*
 * Checks which message the user gets when a review request fails or the server refuses it. A
 * readable server text is passed on, while a bare error code is replaced by a known wording or a
 * fallback.
 */
import { expect, it } from 'vitest'
import { ApiError } from '@shared/api'
import { formatRoastError, roastErrorText } from './roastErrors'

/**
 * The stage is also passed on its own, because `formatRoastError` reads it from the error and not
 * from the body.
 */
const failed = (status: number, body?: object, message = 'Ошибка сервера') => {
  const { stage } = (body ?? {}) as { stage?: string }
  return new ApiError(message, { status, body, stage })
}

// The second value is only a part of the expected message. Without a body there is no stage, so
// the plain 504 gets the general timeout text.
it.each<[unknown, string]>([
  [new TypeError('network error'), 'Нет связи с сервером'],
  [failed(504, { stage: 'hh_ru' }), 'hh.ru долго отвечает'],
  [failed(504, { stage: 'apply' }), 'Не удалось применить правки — hh.ru'],
  [failed(504), 'Превышено время ожидания.'],
  [failed(502, { error: 'Модель занята' }), 'Модель занята'],
  [failed(502, { error: 'ai_failed' }), 'Ошибка ИИ.'],
  [failed(413), 'Файл слишком большой'],
  [failed(429), 'Слишком много запросов.'],
  [failed(409, { error: 'operation_conflict' }), 'Данные изменились'],
  [failed(400, {}, 'Резюме скрыто'), 'Резюме скрыто'],
  [failed(500, {}, 'Internal Server Error'), 'Ошибка сервера (500).'],
  [new SyntaxError("Unexpected token '<'"), 'Запасной текст'],
])('explains %s', (failure, text) => {
  expect(formatRoastError(failure, 'Запасной текст')).toContain(text)
})

it('words the codes of refused reviews, and shows other refusals as they came', () => {
  expect(roastErrorText('operation_already_consumed')).toContain('открой её во вкладке «История»')
  expect(roastErrorText('Лимит исчерпан')).toBe('Лимит исчерпан')
  expect(roastErrorText('some_new_code: details')).toBe('Разбор прервался. Попробуй ещё раз.')
})
