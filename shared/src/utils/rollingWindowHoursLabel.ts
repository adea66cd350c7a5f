/*
 * Writes hours with their word: 21 gives "21 час", 24 "24 часа".
 */
import { t } from '@shared/i18n'
import { countText } from './countText'

/** "24 часа" */
export function rollingWindowHoursLabel(hours: number): string {
  return countText(hours, t('час'), t('часа'), t('часов'))
}
