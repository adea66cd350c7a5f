import { t } from '@shared/i18n'
import { countText } from './countText'

/** "1 061 символ" */
export const charactersText = (n: number): string => countText(n, t('символ'), t('символа'), t('символов'))
