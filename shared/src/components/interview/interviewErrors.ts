/*
 * Turns the error codes of interview preparation and of answer analysis into texts for the user.
 * Both lookups try their own table first and then the texts that operations share. Only the one
 * for feedback ends in a general sentence; the one for preparation may return undefined and leaves
 * that case to its caller.
 */
import { t } from '@shared/i18n'
import { operationErrorText } from '@shared/lib/apiErrors'
import { type Words, wordsOf } from '@shared/utils/wordsOf'

const PREP_ERRORS: Words = {
  limit_reached: () => t('Дневной лимит AI-подготовки исчерпан — попробуй завтра.'),
  vacancy_required: () => t('Для этого отклика не сохранилось название вакансии.'),
  application_not_found: () => t('Отклик не найден — возможно, он удалён. Обнови воронку.'),
  ai_failed: () => t('AI не ответил. Попробуй ещё раз.'),
  // This code and the next are not in `PREP_FINAL`, so the retry that both texts ask for stays
  // possible.
  operation_in_progress: () =>
    t(
      'Вопросы ещё готовятся — подожди полминуты и нажми «Попробовать ещё раз». Не помогло — обнови страницу.',
    ),
  operation_already_consumed: () =>
    t('Вопросы уже подготовлены, но ответ не дошёл. Нажми «Попробовать ещё раз», чтобы загрузить их.'),
}
/** After these a retry can't help. */
export const PREP_FINAL: readonly string[] = ['limit_reached', 'vacancy_required', 'application_not_found']

const FEEDBACK_ERRORS: Words = {
  limit_reached: () => t('Дневной лимит разборов исчерпан — попробуй завтра.'),
  operation_in_progress: () =>
    t('Разбор ещё готовится — подожди полминуты и попробуй снова. Не помогло — обнови страницу.'),
  operation_already_consumed: () =>
    t('Этот разбор уже сделан, но ответ не дошёл. Измени ответ или обнови страницу.'),
}

/** Why there are no questions; undefined for an unknown code. */
export const prepErrorText = (code = '') =>
  wordsOf(PREP_ERRORS, code) ?? operationErrorText(code) ?? undefined

/**
 * The result is never undefined: when both lookups give nothing, the general sentence is used.
 */
export const feedbackErrorText = (code = '') =>
  wordsOf(FEEDBACK_ERRORS, code) ??
  operationErrorText(code) ??
  t('Не удалось разобрать ответ. Попробуй ещё раз.')
