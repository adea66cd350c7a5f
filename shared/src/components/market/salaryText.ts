/*
 * Turns salary figures into text and into a position on a scale. Null and undefined count as not
 * given, while 0 is a real amount.
 */
import type { MarketStats } from '@shared/api'
import { t } from '@shared/i18n'
import { numberText } from '@shared/utils/localeText'

type Amount = number | null | undefined

const CURRENCY_SIGNS: Readonly<Record<string, string>> = { RUB: '₽', RUR: '₽', USD: '$', EUR: '€', KZT: '₸' }

const isGiven = (amount: Amount): amount is number => typeof amount === 'number'

/** An amount in roubles. */
export const formatSalary = (amount: Amount): string => (isGiven(amount) ? `${numberText(amount)} ₽` : '—')

/** What a vacancy pays. An unknown currency keeps its code. */
export function formatSalaryRange(min: Amount, max: Amount, currency: string | null | undefined): string {
  // An empty code means roubles, too, and lower case is accepted: "kzt" finds "₸".
  const code = (currency || 'RUB').toUpperCase()
  const p1 = CURRENCY_SIGNS[code] ?? code
  if (isGiven(min) && isGiven(max))
    return min === max ? `${numberText(min)} ${p1}` : `${numberText(min)}–${numberText(max)} ${p1}`
  if (isGiven(min)) return t('от {p0} {p1}', { p0: min, p1 })
  return isGiven(max) ? t('до {p0} {p1}', { p0: max, p1 }) : '—'
}

/** Where the median lies between the ends of the range, in percent. */
export function salaryDotLeft({
  salary_min: min,
  salary_median: median,
  salary_max: max,
}: Pick<MarketStats, 'salary_min' | 'salary_median' | 'salary_max'>): number {
  // Equal ends would lead to a division by zero, so the answer is the middle, as for a missing
  // figure.
  if (!isGiven(min) || !isGiven(median) || !isGiven(max) || min === max) return 50
  // 100, 125 and 200 give 25. A median of 90 would give -10 and is held at 0.
  return Math.min(100, Math.max(0, Math.round(((median - min) / (max - min)) * 100)))
}
