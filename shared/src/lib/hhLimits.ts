import type { HhApplyBudget, HhApplyLimit } from '@shared/api'
import { t } from '@shared/i18n'
import { dateText, MOSCOW_TIME } from '@shared/utils/localeText'
import { rollingWindowHoursLabel } from '@shared/utils/rollingWindowHoursLabel'

/**
 * The two limits that keep an HH account from a run on the server: the pause after the job board's own limit
 * (`apply_limit`) and the service's budget of applications in a rolling window (`apply_budget`).
 */

type Limit = HhApplyLimit | null | undefined
type Budget = HhApplyBudget | null | undefined

/** With this share of the budget left or less, the user is told. */
const WARN_SHARE = 0.15

/** Little or nothing is left of a limit. */
export const isNearlySpent = (used: number, limit: number): boolean => limit - used <= limit * WARN_SHARE

/** A pause ends at its time, whatever the record still says. Screens pass a clock that they renew. */
export function isHhApplyLimitPaused(limit: Limit, now: Date | number = Date.now()): boolean {
  return limit?.is_paused === true && Date.parse(limit.paused_until ?? '') > Number(now)
}

/** "2 янв., 00:30 МСК": when a pause ends or a budget gives a place back, in the time of the job board. */
export function formatHhApplyPauseUntil(value: string | null | undefined): string {
  const p0 = dateText(value, 'dayAndTime', MOSCOW_TIME)
  return p0 && t('{p0} МСК', { p0 })
}

/** "37 из 200 за 24 часа" */
export function hhBudgetLabel(budget: Budget): string {
  if (!budget) return ''
  const { used, limit, window_hours: hours } = budget
  return t('{p0} из {p1} за {p2}', { p0: used, p1: limit, p2: rollingWindowHoursLabel(hours) })
}

export function hhBudgetExhausted(budget: Budget): boolean {
  return !!budget && budget.remaining <= 0
}

export function hhBudgetTone(budget: Budget): 'ok' | 'warn' | 'spent' {
  if (!budget) return 'ok'
  if (hhBudgetExhausted(budget)) return 'spent'
  return isNearlySpent(budget.limit - budget.remaining, budget.limit) ? 'warn' : 'ok'
}

/** When the account can apply again; empty while it can. */
export function hhBudgetResetLabel(budget: Budget): string {
  return hhBudgetExhausted(budget) ? formatHhApplyPauseUntil(budget?.reset_at) : ''
}
