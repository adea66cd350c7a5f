import type { Radar } from '@shared/api'
import { t } from '@shared/i18n'
import { type Words, wordsOf } from '@shared/utils/wordsOf'

const OUTCOME_NOTES: Words = {
  busy: () => t('Прошлый запуск отложен — шёл другой отклик. Повторю сам в течение дня.'),
  no_new: () => t('В прошлый запуск новых вакансий не нашлось.'),
  processed: () => t('В прошлый запуск вакансии обработаны, но отклики не отправлены.'),
  cancelled: () => t('Прошлый запуск отменён.'),
  search_failed: () => t('В прошлый запуск не удалось собрать выдачу — повторю в следующий слот.'),
  hh_limit: () => t('HH ограничил отклики — продолжу в следующий слот.'),
  error: () => t('Прошлый запуск сорвался — повторю в следующий слот.'),
}

/** For radars that don't run by themselves: nothing is promised. */
const UNSCHEDULED_NOTES: Words = {
  busy: () => t('Прошлый запуск отложен — шёл другой отклик.'),
  search_failed: () => t('В прошлый запуск не удалось собрать выдачу.'),
  hh_limit: () => t('В прошлый запуск HH ограничил отклики.'),
  error: () => t('Прошлый запуск сорвался.'),
}

/** How the radar's last run ended, if there is something to say. `scheduled`: it runs by itself. */
export function outcomeNote({ last_run_outcome: outcome }: Radar, scheduled: boolean): string | undefined {
  const code = outcome ?? ''
  return (scheduled ? undefined : wordsOf(UNSCHEDULED_NOTES, code)) ?? wordsOf(OUTCOME_NOTES, code)
}
