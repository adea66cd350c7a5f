import { ApiError, PAYLOAD_TOO_LARGE_MESSAGE, silentMessage } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { apiErrorCode, operationErrorText } from '@shared/lib/apiErrors'
import { failureText } from '@shared/lib/failureText'
import { isRecord } from '@shared/utils/isRecord'

/** Returns the server's message, or the fallback if it is only an error code. */
const serverText = (text: unknown, fallback: string) =>
  failureText(new Error(typeof text === 'string' ? text : ''), fallback)

const TIMEOUTS: Partial<Record<string, () => string>> = {
  hh_ru: () => t('{p0} долго отвечает. Попробуй через минуту.', { p0: HH_SITE }),
  ai: () => t('ИИ не успел ответить. Попробуй ещё раз.'),
  apply: () => t('Не удалось применить правки — {p0} долго отвечает.', { p0: HH_SITE }),
}

/** Returns the message for the user after a failed request. */
export function formatRoastError(failure: unknown, fallback = t('Ошибка')): string {
  const message = failure instanceof Error ? failure.message : ''
  if (failure instanceof TypeError || /failed to fetch|load failed|networkerror/i.test(message)) {
    return t('Нет связи с сервером. Проверь интернет и попробуй снова.')
  }
  const { status, stage, body } = failure instanceof ApiError ? failure : {}
  switch (status) {
    case 504:
      return TIMEOUTS[stage ?? '']?.() ?? t('Превышено время ожидания. Попробуй ещё раз.')
    case 502:
      return serverText(
        isRecord(body) && body.error,
        t('Ошибка ИИ. Попробуй ещё раз или напиши в поддержку.'),
      )
    case 413:
      return t(PAYLOAD_TOO_LARGE_MESSAGE)
    case 401:
      return t('Сессия истекла. Войди заново.')
    case 429:
      return t('Слишком много запросов. Подожди минуту.')
  }
  const unsaid = status && status >= 500 ? silentMessage(status) : fallback
  return operationErrorText(apiErrorCode(failure)) ?? failureText(failure, unsaid)
}

/** Returns the message for an error that the server has sent instead of a review, or in the middle of one. */
export function roastErrorText(error: string): string {
  const own = operationErrorText(apiErrorCode(error), {
    operation_in_progress: t('Эта прожарка ещё идёт. Подожди минуту и запусти снова.'),
    operation_already_consumed: t('Эта прожарка уже готова — открой её во вкладке «История».'),
    operation_released: t(
      'Прошлая попытка прожарки отменена, лимит за неё не списан. Запусти прожарку ещё раз.',
    ),
  })
  return own ?? serverText(error, t('Разбор прервался. Попробуй ещё раз.'))
}

/** Returns the message for an error that the server has sent instead of edits. */
export function previewErrorText(error: string | null | undefined, fallback: string): string {
  return operationErrorText(apiErrorCode(error)) ?? serverText(error, fallback)
}
