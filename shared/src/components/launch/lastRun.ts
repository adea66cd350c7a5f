import type { LastApplyReport } from '@shared/api'
import { t } from '@shared/i18n'
import { type Words, wordsOf } from '@shared/utils/wordsOf'

const STATES: Words = {
  cancelled: () => t('Остановлен пользователем'),
  error: () => t('Остановлен с ошибкой'),
  failed: () => t('Запуск прерван'),
  session_expired: () => t('Нужно подключить аккаунт заново'),
  no_resume: () => t('Резюме недоступно'),
  hh_limit_paused: () => t('Достигнут лимит площадки — аккаунт временно на паузе'),
  daily_limit: () => t('Достигнут дневной лимит'),
}

const STOP_REASONS: Words = {
  target_reached: () => t('План откликов выполнен'),
  end_of_listing: () => t('В выдаче закончились вакансии'),
  dedup: () => t('Новые страницы содержат уже обработанные вакансии'),
  filtered: () => t('Вакансии не прошли выбранные фильтры'),
  page_budget: () => t('Достигнут предел просмотра страниц'),
  search_error: () => t('Поиск остановился из-за ошибки'),
  submission_unknown: () =>
    t('Результат отправки не подтверждён — проверь историю на площадке перед новым запуском'),
  hh_captcha_required: () => t('Требуется ручная проверка в браузере'),
}

/** Returns the reason why a run has ended, as a text for the user. */
export function runEndText({ state, stats }: LastApplyReport): string {
  return (
    wordsOf(STATES, state ?? '') ??
    wordsOf(STOP_REASONS, stats?.stop_reason ?? '') ??
    t('Запуск завершён. Точная причина остановки в старом отчёте не сохранена.')
  )
}

/** Whether a report contains this number. Old ones don't have all of them. */
export const isCount = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0

/** Returns the setting that the user should relax to get more vacancies. Null if the run ended for another reason. */
export function settingToRelax({ stats }: LastApplyReport): 'match_score' | 'search_mode' | null {
  const belowScore = stats?.skip_reasons?.match_score_below_threshold
  if (isCount(belowScore) && belowScore > 0) return 'match_score'
  return stats?.stop_reason === 'filtered' || stats?.stop_reason === 'dedup' ? 'search_mode' : null
}
