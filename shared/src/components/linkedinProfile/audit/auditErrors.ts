/*
 * Turns the error codes of auditing, rewriting, reading and writing a profile into sentences for
 * the user. Each function looks the code up in the table for its task and falls back to a general
 * sentence, so an unknown code still gives a text.
 */
import { LINKEDIN_TOOL_ERRORS } from '@shared/components/linkedinProfile/toolErrors'
import { t } from '@shared/i18n'
import { operationErrorText } from '@shared/lib/apiErrors'
import { type Words, wordsOf } from '@shared/utils/wordsOf'

/**
 * The entries are functions, so `t` runs when a text is needed and not when the module loads.
 */
const AI_ERRORS: Words = {
  profile_too_short: () =>
    t('Вставь текст профиля целиком — минимум пара абзацев (headline, «О себе», навыки).'),
  ai_failed: () => t('AI не справился с ответом. Попробуй ещё раз через минуту.'),
}

const unrecognized = () =>
  t('Не удалось распознать профиль. Открой свою страницу LinkedIn и вставь текст вручную.')

/**
 * The shared texts are spread first, so an entry below wins over one with the same key.
 */
const TOOL_ERRORS: Words = {
  ...LINKEDIN_TOOL_ERRORS,
  empty: unrecognized,
  no_linkedin_session: () => t('Сначала войди в LinkedIn на Главной — тогда соберём профиль автоматически.'),
}

/** For an audit whose outcome the server knows, although this window never got it. */
export const auditOperationText = (code?: string) =>
  operationErrorText(code, {
    operation_already_consumed: t(
      'Аудит уже выполнен, но ответ не дошёл до этой вкладки. Повтор не поможет — напиши в поддержку, мы проверим.',
    ),
  })

/**
 * `auditOperationText` may return nothing, which lets the last text step in here and lets `run`
 * choose its own.
 */
export const auditErrorText = (code: string) =>
  wordsOf(AI_ERRORS, code) ?? auditOperationText(code) ?? t('Ошибка. Попробуй ещё раз.')

export const rewriteErrorText = (code: string) =>
  wordsOf(AI_ERRORS, code) ?? t('Не удалось сгенерировать. Попробуй ещё раз.')

/** Why the profile couldn't be read, and how the user can go on without waiting. */
export function readErrorText(code = 'empty'): string {
  // The text for `empty` already asks the user to paste by hand, so it skips the added hint.
  // `no_linkedin_session` gets its own sentence plus that hint.
  const reason = code === 'empty' ? undefined : wordsOf(TOOL_ERRORS, code)
  return reason ? `${reason} ${t('Или вставь текст вручную — для анализа этого хватит.')}` : unrecognized()
}

export const writeErrorText = (code = 'network') =>
  wordsOf(TOOL_ERRORS, code) ??
  t('LinkedIn не дал применить одно из полей. Ничего не скрываем: проверь профиль и повтори.')
