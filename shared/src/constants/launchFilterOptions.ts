import { t } from '@shared/i18n'
import { labelled } from '@shared/utils/labelled'

/** The codes of an HH search as the board knows them, in the order in which they are offered. */

export const WORK_FORMAT_OPTIONS = [
  labelled('ON_SITE', () => t('На месте работодателя')),
  labelled('REMOTE', () => t('Удалённо')),
  labelled('HYBRID', () => t('Гибрид')),
  labelled('FIELD_WORK', () => t('Разъездной')),
]

/**
 * Two marks that the board sets by itself. They don't complement each other: an employer may carry both. At most
 * one is searched for; null is no preference.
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
