import { t } from '@shared/i18n'

/** The codes of an HH search as the board knows them, in the order in which they are offered. */

export const WORK_FORMAT_OPTIONS = [
  {
    value: 'ON_SITE',
    get label() {
      return t('На месте работодателя')
    },
  },
  {
    value: 'REMOTE',
    get label() {
      return t('Удалённо')
    },
  },
  {
    value: 'HYBRID',
    get label() {
      return t('Гибрид')
    },
  },
  {
    value: 'FIELD_WORK',
    get label() {
      return t('Разъездной')
    },
  },
] as const

/**
 * Two marks that the board sets by itself. They don't complement each other: an employer may carry both. At most
 * one is searched for; null is no preference.
 */
export const EMPLOYMENT_CONTRACT_OPTIONS = [
  {
    value: false,
    get label() {
      return t('Только трудовой договор')
    },
  },
  {
    value: true,
    get label() {
      return t('Готовы оформить по ГПХ')
    },
  },
] as const

export const WORK_SCHEDULE_OPTIONS = [
  { value: 'FIVE_ON_TWO_OFF', label: '5/2' },
  { value: 'TWO_ON_TWO_OFF', label: '2/2' },
  { value: 'SIX_ON_ONE_OFF', label: '6/1' },
  { value: 'THREE_ON_THREE_OFF', label: '3/3' },
  {
    value: 'FLEXIBLE',
    get label() {
      return t('Свободный')
    },
  },
  {
    value: 'OTHER',
    get label() {
      return t('Другое')
    },
  },
] as const
