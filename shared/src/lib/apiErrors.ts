import { t } from '@shared/i18n'
import { isRecord } from '@shared/utils/isRecord'
import { type Words, wordsOf } from '@shared/utils/wordsOf'
import { normalizeErrorCode } from './errorDetail'

/** Texts for the outcomes of repeated operations, the same on every page. */
const OPERATION_TEXT: Words = {
  operation_in_progress: () => t('Предыдущий запрос ещё выполняется. Подожди минуту и повтори.'),
  operation_already_consumed: () =>
    t(
      'Операция уже выполнена, но ответ не дошёл до этой вкладки. Повтор не поможет — напиши в поддержку, мы проверим.',
    ),
  operation_released: () => t('Запрос был отменён. Попробуй ещё раз.'),
  operation_conflict: () => t('Данные изменились во время повторной попытки. Запусти ещё раз.'),
}

/** Finds the error code in a thrown error, in an answer with `ok` false, or in a text. */
export function apiErrorCode(failure: unknown): string | undefined {
  if (!isRecord(failure)) return normalizeErrorCode(failure)
  const body = isRecord(failure.body) ? failure.body : {}
  const detail = isRecord(body.detail) ? body.detail.error : body.detail
  for (const candidate of [failure.code, failure.error, detail, body.error]) {
    const code = normalizeErrorCode(candidate)
    if (code) return code
  }
  return undefined
}

/** Returns the text for a code: from `overrides`, else from the shared table, else null. */
export function operationErrorText(
  code: string | null | undefined,
  overrides: Readonly<Record<string, string>> = {},
): string | null {
  if (!code) return null
  if (Object.hasOwn(overrides, code)) return overrides[code] ?? null
  return wordsOf(OPERATION_TEXT, code) ?? null
}
