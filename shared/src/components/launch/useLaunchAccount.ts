import { computed, reactive, shallowRef } from 'vue'
import type { DashboardSummary } from '@shared/api'
import { useMinuteClock } from '@shared/composables/useMinuteClock'
import {
  formatHhApplyPauseUntil,
  hhBudgetExhausted,
  hhBudgetResetLabel,
  isHhApplyLimitPaused,
} from '@shared/lib/hhLimits'

/** The figures of the active HH account, and whether a limit keeps it from sending applications. */
export function useLaunchAccount() {
  const now = useMinuteClock()
  const dashboard = shallowRef<DashboardSummary | null>(null)
  const session = computed(() => dashboard.value?.hh_session ?? null)
  const budget = computed(() => session.value?.apply_budget ?? null)

  /**
   * Marks the account as paused. Call it when the server has refused a start because HH accepts no more applications.
   */
  function pause(until: string): void {
    const shown = dashboard.value
    if (!shown?.hh_session) return
    const apply_limit = {
      is_paused: true,
      paused_until: until,
      detected_at: shown.hh_session.apply_limit?.detected_at ?? new Date().toISOString(),
      recovered_at: null,
    }
    dashboard.value = { ...shown, hh_session: { ...shown.hh_session, apply_limit } }
  }

  return reactive({
    /** Null until it has loaded. */
    dashboard,
    /** The active HH account. Null if there is none, or until the dashboard has loaded. */
    session,
    now,
    paused: computed(() => isHhApplyLimitPaused(session.value?.apply_limit, now.value)),
    pausedUntil: computed(() => formatHhApplyPauseUntil(session.value?.apply_limit?.paused_until)),
    budget,
    budgetSpent: computed(() => hhBudgetExhausted(budget.value)),
    budgetReset: computed(() => hhBudgetResetLabel(budget.value)),
    pause,
  })
}

export type LaunchAccount = ReturnType<typeof useLaunchAccount>
