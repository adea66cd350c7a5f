import type { HhApplyBudget, HhApplyLimit } from '@shared/api'
import { t } from '@shared/i18n'
import { dateText, MOSCOW_TIME } from '@shared/utils/localeText'
import { rollingWindowHoursLabel } from '@shared/utils/rollingWindowHoursLabel'

/**
 * Two limits can keep an HH account from running on the server: the pause after the job board's own limit
 * (`apply_limit`), and the number of applications that the service allows in a rolling window (`apply_budget`).
 */

type Limit = HhApplyLimit | null | undefined
type Budget = HhApplyBudget | null | undefined

/** The user is warned when this share of a limit or less is left. */
const WARN_SHARE = 0.15

/** Whether little or nothing is left of a limit. */
export const isNearlySpent = (used: number, limit: number): boolean => limit - used <= limit * WARN_SHARE

/** A pause ends at `paused_until`, even while `is_paused` is still true. Pass `useMinuteClock` as `now`. */
export function isHhApplyLimitPaused(limit: Limit, now: Date | number = Date.now()): boolean {
  return limit?.is_paused === true && Date.parse(limit.paused_until ?? '') > Number(now)
}

/** "2 янв., 00:30 МСК": the end of a pause, or the time of the next possible application, in Moscow time. */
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

/** When the account can apply again; empty while it still can. */
export function hhBudgetResetLabel(budget: Budget): string {
  return hhBudgetExhausted(budget) ? formatHhApplyPauseUntil(budget?.reset_at) : ''
}
