import { interfaceLanguage } from '@shared/i18n'

/**
 * Returns the form of a word that fits a number. Translate each form: `pluralRu(n, t('час'), t('часа'), t('часов'))`.
 * English uses `one` for 1 and `many` otherwise.
 */
export function pluralRu(n: number, one: string, few: string, many: string): string {
  const count = Math.abs(n)
  if (interfaceLanguage.value === 'en') return count === 1 ? one : many
  const lastTwo = count % 100
  const last = count % 10
  if (lastTwo >= 11 && lastTwo <= 14) return many
  if (last === 1) return one
  return last >= 2 && last <= 4 ? few : many
}
