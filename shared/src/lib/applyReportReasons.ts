/*
 * Turns the reason codes in a run's report into text in the interface language. The caller says
 * whether the vacancy was skipped or the application failed, and this picks the table that
 * `wordsOf` searches for the code. A code without words there gets a general sentence, so the
 * caller has a text to show in either case.
 */
import { t } from '@shared/i18n'
import { type Words, wordsOf } from '@shared/utils/wordsOf'

/**
 * The values are functions, so `t` runs when a text is needed and not when the module loads; a
 * plain string would keep the language of that moment. Two codes may share one text, as
 * `below_match_score` and `match_score_below_threshold` do.
 */
const SKIP_REASONS: Words = {
  blacklist: () => t('Компания в списке исключений'),
  repeat_employer: () => t('Повторная вакансия от компании'),
  salary: () => t('Не прошла фильтр по зарплате'),
  keywords: () => t('Слово-исключение в названии'),
  military_policy: () => t('Военная вакансия'),
  ai_filter: () => t('Не прошла AI-фильтр'),
  match_score_below_threshold: () => t('Соответствие резюме ниже порога'),
  match_score_unavailable: () => t('Оценка соответствия недоступна'),
  below_match_score: () => t('Соответствие резюме ниже порога'),
  description_mismatch: () => t('Не подходит по описанию'),
  external: () => t('Отклик на сайте работодателя'),
  no_button: () => t('Кнопка отклика недоступна'),
  response_form_unavailable: () => t('Форма отклика недоступна'),
  archived: () => t('Вакансия закрыта'),
  challenge: () => t('Требуется ручная проверка'),
  questions: () => t('Не заполнены обязательные вопросы'),
  hh_form: () => t('Нужно заполнить форму вручную'),
  cover_letter_unavailable: () => t('Не удалось подготовить письмо'),
  cover_letter_required: () => t('Требуется сопроводительное письмо'),
  profile_data: () => t('Нужно дополнить профиль'),
  resume_visibility: () => t('Нужно открыть работодателю доступ к резюме'),
  resume_selection: () => t('Выбранное резюме не подтверждено — отклик не отправлен'),
  already_applied_other_resume: () => t('Отклик уже отправлен с другим резюме'),
  hh_other_resume: () => t('Площадка подставила другое резюме — отклик не отправлен'),
}

/**
 * `resume_selection` is in both tables: as a skip it says that nothing was sent, as an error only
 * that the resume could not be confirmed. Merging the tables would lose one of the two.
 */
const ERROR_REASONS: Words = {
  hh_limit: () => t('Лимит откликов площадки'),
  not_confirmed: () => t('Отправка отклика не подтверждена'),
  no_submit: () => t('Кнопка отправки недоступна'),
  form_validation: () => t('Форма не приняла данные'),
  timeout: () => t('Страница не загрузилась вовремя'),
  session: () => t('Сессия аккаунта оборвалась'),
  match_scoring: () => t('Не удалось проверить соответствие'),
  match_score_config: () => t('Некорректный порог соответствия'),
  resume_selection: () => t('Не удалось подтвердить выбранное резюме'),
  other: () => t('Внутренняя ошибка сервиса'),
}

/** Why a run skipped a vacancy, or failed to apply to it. The same code can mean different things. */
export function applyReportReason(code: string, kind: 'skip' | 'error'): string {
  const reasons = kind === 'skip' ? SKIP_REASONS : ERROR_REASONS
  return wordsOf(reasons, code) ?? t('Причина в старом отчёте не распознана')
}
