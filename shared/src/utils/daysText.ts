import { t } from '@shared/i18n'
import { countText } from './countText'

/** "3 дня" */
export const daysText = (n: number): string => countText(n, t('день'), t('дня'), t('дней'))
