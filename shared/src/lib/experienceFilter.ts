import { t } from '@shared/i18n'
import { commaItems } from '@shared/utils/commaList'

/** The HH board's ranges of experience, in the order in which they are offered. */
export const EXPERIENCE_OPTIONS = [
  {
    value: 'noExperience',
    get label() {
      return t('Без опыта')
    },
  },
  {
    value: 'between1And3',
    get label() {
      return t('1-3 года')
    },
  },
  {
    value: 'between3And6',
    get label() {
      return t('3-6 лет')
    },
  },
  {
    value: 'moreThan6',
    get label() {
      return t('6+ лет')
    },
  },
] as const

export const parseExperienceCsv = (csv: string | null | undefined): string[] => commaItems(csv)

/** What an active filter says, or nothing. */
export function experienceFilterLabel(csv: string | null | undefined): string {
  const labels = parseExperienceCsv(csv).map(
    (value) => EXPERIENCE_OPTIONS.find((option) => option.value === value)?.label ?? value,
  )
  return labels.length > 0 ? t('Опыт: {p0}', { p0: labels.join(', ') }) : ''
}
