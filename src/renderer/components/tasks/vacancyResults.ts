/*
 * Turns the unchecked results of a run into rows that can be shown. `vacancyRows` drops entries
 * without a text title or an acceptable address, then takes the label from the first source that
 * applies: the notice about unblocking, the label for manual submission, or `reasonLabel`. It
 * keeps no state, so it has to be called again when `unblocked` changes.
 */
import { manualSubmitLabel } from '@/lib/externalAtsCopy'
import { applicationUrl as safeUrl } from '@/lib/linkedinAnswers'
import { t } from '@shared/i18n'
import { applicationTitle } from '@shared/lib/applicationTitle'
import { isRecord } from '@shared/utils/isRecord'
import { type Words, wordsOf } from '@shared/utils/wordsOf'

const MAX_RESULTS = 200
const MAX_TITLE = 300

/**
 * The values are functions, so `t` is called when a label is needed and not while the module
 * loads.
 */
const REASON_LABEL: Words = {
  dry_run: () => t('Готово к отправке'),
  needs_input: () => t('Нужно ответить на вопросы'),
  profile_incomplete: () => t('Нужно заполнить контакты'),
  resume_selection: () => t('Нужно выбрать резюме'),
  submission_unknown: () => t('Результат отправки не подтверждён'),
  submission_blocked: () => t('Отправка остановлена'),
  already_applied: () => t('Отклик уже отправлен'),
  easy_apply_unavailable: () => t('Быстрый отклик недоступен'),
  success: () => t('LinkedIn подтвердил отправку отклика'),
  linkedin_identity_unknown: () =>
    t('Не удалось проверить свой профиль LinkedIn. Выполните вход в LinkedIn на главном экране и повторите.'),
  linkedin_form_unavailable: () => t('Форма LinkedIn недоступна или изменилась'),
  linkedin_form_ambiguous: () =>
    t('Открыто несколько форм LinkedIn. Закройте лишние окна анкеты и повторите.'),
  linkedin_form_unrecognized: () => t('Не удалось распознать анкету LinkedIn'),
  linkedin_action_unavailable: () => t('В анкете недоступна кнопка следующего шага'),
  linkedin_step_unchanged: () => t('LinkedIn не перешёл к следующему шагу'),
  linkedin_step_limit: () => t('Анкета содержит больше шагов, чем удалось обработать'),
  linkedin_restricted: () => t('LinkedIn требует входа или проверки аккаунта'),
  apply_failed: () => t('Не удалось завершить отклик. Проверьте его состояние в LinkedIn.'),
}

export interface VacancyRow {
  title: string
  url: string
  label: string
  /** The user has to fill in a form on the employer's site. */
  manual: boolean
  /** LinkedIn didn't confirm the application. No other one is sent until the user has checked. */
  unconfirmed: boolean
}

/** Returns a row for each vacancy of a run. `unblocked` has the addresses that the user has unblocked since. */
export function vacancyRows(results: unknown, unblocked: ReadonlySet<string>): VacancyRow[] {
  if (!Array.isArray(results)) return []
  // The cut comes before the checks, so dropped entries count too: if 10 of the first 200 are
  // invalid, 190 rows remain and the 201st entry isn't used. An entry is dropped by returning an
  // empty list, which `flatMap` flattens away.
  return results.slice(0, MAX_RESULTS).flatMap((result: unknown) => {
    if (!isRecord(result)) return []
    const { title, url: address, reason, ats } = result
    const url = safeUrl(address)
    if (typeof title !== 'string' || !url) return []
    const manual = manualSubmitLabel(reason, ats)
    // The checked address is looked up, not the raw one, so `unblocked` must hold addresses in the
    // form that `safeUrl` returns. A match replaces the label and clears `unconfirmed`, but leaves
    // `manual` as it is.
    const free = unblocked.has(url)
    return {
      title: applicationTitle(title).slice(0, MAX_TITLE),
      url,
      label: free ? t('Блокировка снята — можно откликнуться снова') : (manual ?? reasonLabel(reason)),
      manual: manual !== null,
      unconfirmed: reason === 'submission_unknown' && !free,
    }
  })
}

function reasonLabel(reason: unknown): string {
  // A reason that isn't a string or has no entry, such as `new_reason`, gets the general text.
  return (typeof reason === 'string' && wordsOf(REASON_LABEL, reason)) || t('Проверка остановлена')
}
