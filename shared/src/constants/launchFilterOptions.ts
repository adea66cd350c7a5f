import { t } from '@shared/i18n'
import { labelled } from '@shared/utils/labelled'

/** HH's codes, in the order in which the options show. */

export const WORK_FORMAT_OPTIONS = [
  labelled('ON_SITE', () => t('На месте работодателя')),
  labelled('REMOTE', () => t('Удалённо')),
  labelled('HYBRID', () => t('Гибрид')),
  labelled('FIELD_WORK', () => t('Разъездной')),
]

/**
 * HH marks vacancies with these, and a vacancy may have both marks. A search uses one of them at most; null means that
 * it doesn't matter.
 */
export const EMPLOYMENT_CONTRACT_OPTIONS = [
  labelled(false, () => t('Только трудовой договор')),
  labelled(true, () => t('Готовы оформить по ГПХ')),
]

export const WORK_SCHEDULE_OPTIONS = [
  { value: 'FIVE_ON_TWO_OFF', label: '5/2' },
  { value: 'TWO_ON_TWO_OFF', label: '2/2' },
  { value: 'SIX_ON_ONE_OFF', label: '6/1' },
  { value: 'THREE_ON_THREE_OFF', label: '3/3' },
  labelled('FLEXIBLE', () => t('Свободный')),
  labelled('OTHER', () => t('Другое')),
]
