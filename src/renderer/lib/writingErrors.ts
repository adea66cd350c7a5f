/*
 * Turns a failure in the writing studio into a text for the user. The code is taken from the
 * failure and looked up in TEXTS; explain adds a general message for a code that has no entry. The
 * entries are functions, so t() doesn't run while the module loads.
 */
import { t } from '@shared/i18n'
import { apiErrorCode } from '@shared/lib/apiErrors'
import { type Words, wordsOf } from '@shared/utils/wordsOf'

/** Codes of the sidecar and of the service, for everything but the publication. */
const TEXTS: Words = {
  input_too_long: () =>
    t('Слишком большой объём источников, включая резюме. Сократите ввод или отключите резюме.'),
  invalid_ai_output: () => t('AI вернул неполный или некорректный ответ. Текст остался без изменений.'),
  ai_timeout: () => t('AI не ответил вовремя. Текст остался на месте. Можно повторить запрос вручную.'),
  ai_failed: () => t('Не удалось получить ответ AI. Проверьте соединение и повторите запрос.'),
  // The cause is open here: another window may have changed the document, or an earlier save of
  // this one was not confirmed. The text therefore offers a comparison or a copy.
  revision_conflict: () =>
    t(
      'Документ изменён в другом окне или предыдущая запись не подтверждена. Сравните редакции или сохраните свою копию.',
    ),
  // Unlike revision_conflict, this says that the saved revision is already shown, so it fits only
  // after the editor has taken that revision over.
  caught_up: () =>
    t(
      'Документ изменён в другом окне. Теперь здесь сохранённая редакция: проверьте её и повторите действие.',
    ),
  // Without an answer the change may or may not have been saved, so the text claims neither.
  answer_lost: () => t('Ответ не получен. Проверяем, сохранилось ли изменение.'),
  owner_changed: () => t('Аккаунт изменился. Откройте студию в нужном аккаунте.'),
  auth_required: () => t('Для доступа к черновикам войдите в Zelvora.'),
  resume_unavailable: () => t('В Zelvora нет активного резюме с текстом.'),
  run_active: () => t('Сейчас браузер занят другой задачей. Повторите импорт профиля позже.'),
  platform_session_missing: () => t('Для импорта профиля подключите LinkedIn на главной странице.'),
  empty: () => t('Профиль не удалось прочитать. Добавьте факты вручную.'),
}

/**
 * Returns undefined for an unknown code, which lets a caller choose its own fallback, as explain
 * does.
 */
export const writingErrorText = (code: string): string | undefined => wordsOf(TEXTS, code)

/** Returns the code of a thrown error: the sidecar sends it as the message. */
export const writingErrorCode = (failure: unknown): string =>
  apiErrorCode(failure) ?? (failure instanceof Error ? failure.message : String(failure))

/** Returns what a failure tells the user. */
export const explain = (failure: unknown): string =>
  writingErrorText(writingErrorCode(failure)) ??
  t('Не удалось выполнить действие. Текст остался в редакторе. Проверьте соединение и повторите.')
