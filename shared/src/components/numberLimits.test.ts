/*
 * Checks which numbers a field refuses and where its arrows lead, with decimal steps that binary
 * fractions can't hold exactly.
 */
import { expect, it } from 'vitest'
import { nextNumber, numberProblem } from './numberLimits'

// Half a step too much is noticed even near a hundred million.
it.each([
  [2.3, { min: 0, max: 80, step: 0.1 }, ''],
  [2.35, { min: 0, max: 80, step: 0.1 }, 'С шагом 0,1.'],
  [99_999_999.99, { min: 0.01, step: 0.01 }, ''],
  [99_999_999.995, { min: 0.01, step: 0.01 }, 'С шагом 0,01.'],
  [-0.5, { step: 'any' as const }, ''],
  [0, { min: 1, max: 25, step: 1 }, 'Не меньше 1.'],
  [26, { min: 1, max: 25, step: 1 }, 'Не больше 25.'],
])('%s within %o: "%s"', (value, limits, problem) => {
  expect(numberProblem(value, limits)).toBe(problem)
})

// From 155 500, an arrow leads to the next full thousand, not to 156 500.
it.each([
  [155_500, 1, { min: 0, step: 1000 }, 156_000],
  [155_500, -1, { min: 0, step: 1000 }, 155_000],
  [5.01, 1, { min: 0.01, step: 0.01 }, 5.02],
  [0, 1, { min: 1950, max: 2100, step: 1 }, 1950],
  [10, 1, { min: 1, max: 10, step: 1 }, 10],
  [2.5, 1, { step: 'any' as const }, 3.5],
] as const)('an arrow leads from %s (%i) within %o to %s', (value, by, limits, next) => {
  expect(nextNumber(value, by, limits)).toBe(next)
})
