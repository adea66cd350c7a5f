import { t } from '@shared/i18n'
import { labelled } from '@shared/utils/labelled'

/** Options of a LinkedIn search. Their codes differ from those of the other boards. */

export const WORK_FORMAT_OPTIONS = [
  labelled('REMOTE', () => t('Удалённо')),
  labelled('HYBRID', () => t('Гибрид')),
  labelled('ON_SITE', () => t('В офисе')),
]

export const DATE_POSTED_OPTIONS = [
  labelled('', () => t('Любая')),
  labelled('day', () => t('За сутки')),
  labelled('week', () => t('За неделю')),
  labelled('month', () => t('За месяц')),
]

export const EXPERIENCE_OPTIONS = [
  labelled('1', () => t('Стажировка')),
  labelled('2', () => t('Начальный')),
  labelled('3', () => t('Средний')),
  { value: '4', label: 'Senior' },
  labelled('5', () => t('Директор')),
  labelled('6', () => t('Топ-менеджмент')),
]

export const JOB_TYPE_OPTIONS = [
  labelled('F', () => t('Полная')),
  labelled('P', () => t('Частичная')),
  labelled('C', () => t('Контракт')),
  labelled('T', () => t('Временная')),
  labelled('I', () => t('Стажировка')),
]

export const SALARY_CURRENCIES = ['USD', 'EUR', 'GBP', 'RUB']
