import { PLATFORM_LABEL } from '@shared/constants/platforms'
import { t } from '@shared/i18n'

/** Options of the launch form, in display order. */

/** When the page has to choose a board, it takes the first connected one. */
export const PLATFORM_OPTIONS = [
  {
    value: 'hh',
    label: PLATFORM_LABEL.hh,
    get description() {
      return t('Точные фильтры и сопроводительные письма')
    },
  },
  {
    value: 'linkedin',
    label: PLATFORM_LABEL.linkedin,
    get description() {
      return t('Easy Apply и формы на сайтах работодателей')
    },
  },
  {
    value: 'avito',
    label: PLATFORM_LABEL.avito,
    get description() {
      return t('Локальные вакансии, смены и массовый найм')
    },
  },
] as const

/** How long the pauses between applications are. */
export const SPEED_OPTS = [
  {
    value: 'careful',
    get label() {
      return t('Осторожно')
    },
    get hint() {
      return t('Самые длинные паузы, медленно')
    },
  },
  {
    value: 'normal',
    get label() {
      return t('Обычно')
    },
    get hint() {
      return t('Сбалансированно')
    },
  },
  {
    value: 'fast',
    get label() {
      return t('Быстро')
    },
    get hint() {
      return t('Почти без пауз — выше риск бана')
    },
  },
] as const

export const speedLabel = (speed: string | undefined): string | undefined =>
  SPEED_OPTS.find(({ value }) => value === speed)?.label

/** By the day numbers of the schedule: 0 is Monday. */
export const weekdayLabels = () => [t('Пн'), t('Вт'), t('Ср'), t('Чт'), t('Пт'), t('Сб'), t('Вс')]
