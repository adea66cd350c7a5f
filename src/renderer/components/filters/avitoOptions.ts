import { t } from '@shared/i18n'
import { labelled } from '@shared/utils/labelled'

/** Options of an Avito search. Their codes differ from those of the other boards. */

export const WORK_FORMAT_OPTIONS = [
  labelled('REMOTE', () => t('Удалённо')),
  labelled('HYBRID', () => t('Гибрид')),
  labelled('OFFICE', () => t('В офисе')),
]

export const EXPERIENCE_OPTIONS = [
  labelled('NONE', () => t('Без опыта')),
  labelled('Y1', () => t('От 1 года')),
  labelled('Y3', () => t('От 3 лет')),
  labelled('Y5', () => t('От 5 лет')),
  labelled('Y10', () => t('От 10 лет')),
]

export const SCHEDULE_OPTIONS = [
  labelled('FIXED', () => t('Фиксированный')),
  labelled('FLEX', () => t('Гибкий')),
  labelled('SHIFT', () => t('Сменный')),
  labelled('WATCH', () => t('Вахта')),
]

export const EMPLOYMENT_OPTIONS = [
  labelled('FULL', () => t('Полная')),
  labelled('PART', () => t('Частичная')),
  labelled('TEMP', () => t('Временная')),
]
