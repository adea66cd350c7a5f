/*
 * Divides the calendar year into five hiring phases, each with its texts, as plain data in
 * calendar order. The lengths add up to twelve (1 + 3 + 3 + 3 + 2), so the phases cover the year
 * without a gap.
 */
import { t } from '@shared/i18n'

export interface HiringSeasonPhase {
  id: string
  /** How many months it lasts. */
  length: number
  /**
   * A function, so that the text is looked up when it is needed and not once when the module
   * loads.
   */
  months: () => string
  title: () => string
  description: () => string
  /**
   * Left out for an ordinary phase.
   */
  peak?: boolean
}

export const HIRING_SEASON_PHASES: readonly HiringSeasonPhase[] = [
  {
    id: 'jan',
    length: 1,
    months: () => t('Январь'),
    title: () => t('Разгон'),
    description: () => t('После каникул команды возвращают подбор в работу.'),
  },
  {
    id: 'feb-apr',
    length: 3,
    months: () => t('Февраль–апрель'),
    title: () => t('Весенний рост'),
    description: () => t('Вакансий и собеседований обычно становится больше.'),
    peak: true,
  },
  {
    id: 'may-jul',
    length: 3,
    months: () => t('Май–июль'),
    title: () => t('Неровный темп'),
    description: () => t('Праздники и отпуска могут замедлять решения.'),
  },
  {
    id: 'aug-oct',
    length: 3,
    months: () => t('Август–октябрь'),
    title: () => t('Осенняя волна'),
    description: () => t('Компании возобновляют проекты и активнее закрывают позиции.'),
    peak: true,
  },
  {
    id: 'nov-dec',
    length: 2,
    months: () => t('Ноябрь–декабрь'),
    title: () => t('Снижение'),
    description: () => t('К концу года новый подбор чаще замедляется.'),
  },
]
