import { t } from '@shared/i18n'
import { commaItems } from '@shared/utils/commaList'
import { labelled } from '@shared/utils/labelled'

/** The HH board's ranges of experience, in the order in which they are offered. */
export const EXPERIENCE_OPTIONS = [
  labelled('noExperience', () => t('Без опыта')),
  labelled('between1And3', () => t('1-3 года')),
  labelled('between3And6', () => t('3-6 лет')),
  labelled('moreThan6', () => t('6+ лет')),
]

export const parseExperienceCsv = (csv: string | null | undefined): string[] => commaItems(csv)

/** Describes the chosen ranges; empty when none is chosen. */
export function experienceFilterLabel(csv: string | null | undefined): string {
  const labels = parseExperienceCsv(csv).map(
    (value) => EXPERIENCE_OPTIONS.find((option) => option.value === value)?.label ?? value,
  )
  return labels.length > 0 ? t('Опыт: {p0}', { p0: labels.join(', ') }) : ''
}
