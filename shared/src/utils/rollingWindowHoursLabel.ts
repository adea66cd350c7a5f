import { t } from '@shared/i18n'
import { pluralRu } from './pluralRu'

/** "24 часа" */
export function rollingWindowHoursLabel(hours: number): string {
  return `${hours} ${pluralRu(hours, t('час'), t('часа'), t('часов'))}`
}
