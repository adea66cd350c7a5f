/*
 * Checks the wording of salary ranges with ends missing, and the place of the median, also when it
 * lies outside the range.
 */
import { expect, it } from 'vitest'
import { formatSalaryRange, salaryDotLeft } from './salaryText'

it.each([
  [100_000, 100_000, 'USD', '100 000 $'],
  [0, 90_000, null, '0–90 000 ₽'],
  [null, 50_000, 'kzt', 'до 50 000 ₸'],
  [80_000, undefined, 'GBP', 'от 80 000 GBP'],
  [null, null, 'RUR', '—'],
])('writes the range from %o to %o in %o as “%s”', (min, max, currency, text) => {
  // Digits may be grouped with a no-break space, so any white space becomes a plain one first.
  expect(formatSalaryRange(min, max, currency).replaceAll(/\s/g, ' ')).toBe(text)
})

it.each([
  [100, 125, 200, 25],
  [100, 90, 200, 0],
  [100, 100, 100, 50],
  [100, null, 200, 50],
])('puts the median of %o, %o and %o at %i percent', (salary_min, salary_median, salary_max, left) => {
  expect(salaryDotLeft({ salary_min, salary_median, salary_max })).toBe(left)
})
