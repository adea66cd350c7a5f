import { numberText } from './localeText'
import { pluralRu } from './pluralRu'

/** A number with the form of a word that fits it, "21 отклик". The forms are those of `pluralRu`. */
export const countText = (n: number, one: string, few: string, many: string): string =>
  `${numberText(n)} ${pluralRu(n, one, few, many)}`
