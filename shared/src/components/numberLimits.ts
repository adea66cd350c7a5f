import { t } from '@shared/i18n'

export interface NumberLimits {
  min?: number
  max?: number
  /** Counted from `min`. */
  step: number | 'any'
}

/** How many steps lead from `start` to a number. */
function stepsTo(value: number, start: number, step: number): number {
  const steps = (value - start) / step
  const whole = Math.round(steps)
  // 0.3 isn't exactly three times 0.1.
  return Math.abs(steps - whole) < 1e-4 ? whole : steps
}

/** Says why a number field doesn't accept a number. Returns an empty text if it does, or if there is no number. */
export function numberProblem(value: number | null, limits: NumberLimits): string {
  if (value === null) return ''
  if (Number.isNaN(value)) return t('Здесь нужно число.')
  const { min = -Infinity, max = Infinity, step } = limits
  if (value < min) return t('Не меньше {p0}.', { p0: min })
  if (value > max) return t('Не больше {p0}.', { p0: max })
  const start = limits.min ?? 0
  if (step === 'any' || Number.isInteger(stepsTo(value, start, step))) return ''
  return step === 1 && Number.isInteger(start)
    ? t('Здесь нужно целое число.')
    : t('С шагом {p0}.', { p0: step })
}

/** The number that an arrow leads to: up (1) or down (-1) to the next full step, within the limits. */
export function nextNumber(value: number, by: 1 | -1, limits: NumberLimits): number {
  const { min = -Infinity, max = Infinity, step } = limits
  let next = value + by
  if (step !== 'any') {
    const start = limits.min ?? 0
    const steps = stepsTo(value, start, step)
    next = start + step * (by > 0 ? Math.floor(steps) + 1 : Math.ceil(steps) - 1)
  }
  // 0.1 + 0.2 isn't exactly 0.3.
  return Math.min(max, Math.max(min, Number(next.toPrecision(15))))
}
