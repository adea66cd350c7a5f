import type { RequestOptions } from '@shared/api/request'
import { retainedOperation } from '@shared/api/retainedOperations'
import type { PlatformKey } from '@shared/constants/platforms'
import type { FunnelStage, HistorySlice } from './applications'
import {
  type CallContext,
  type Envelope,
  exchange,
  forActiveAccount,
  get,
  idempotencyKey,
  send,
} from './call'
import type { HhApplyBudget, HhApplyLimit } from './hhAccounts'

export interface ApplyStartRequest {
  query: string
  target_vacancies: number
}

export interface ApplyStartAnswer extends Envelope {
  /** Set with the error "hh_limit_paused". */
  paused_until?: string | null
  hh_session_id?: number | null
}

export interface ApplyRunStats {
  applied?: number | null
  error?: number | null
  processed_vacancies?: number | null
  target_vacancies?: number | null
  filtered_ai?: number | null
  /** Applications with a standard letter, because the AI didn't work. */
  fallback_letter_applied?: number | null
  /** Applications without a match score, because the AI didn't work. */
  unscored_applied?: number | null
  resume_title?: string | null
}

/** The user's current or latest run on the server. */
export interface ApplyStatus {
  state?: string
  progress?: number
  message?: string | null
  stats?: ApplyRunStats | null
  captcha_attempt?: number | null
  captcha_rejected?: boolean | null
  queue_position?: number | null
  queue_wait_seconds?: number | null
  run_id?: string | number | null
  hh_session_id?: number | null
}

interface ApplyCaptcha {
  has_captcha?: boolean
  image_base64?: string | null
  /** The picture's id, to be sent with the answer. */
  frame_id?: string | null
}

export interface LastApplyReport {
  hh_session_id?: number | null
  finished_at?: string | null
  state?: string | null
  message?: string | null
  stats?:
    | (ApplyRunStats & {
        skipped?: number
        resume_fallback_note?: string | null
        stop_reason?: string | null
        skip_reasons?: Record<string, number> | null
        error_reasons?: Record<string, number> | null
      })
    | null
}

/** Applications of one UTC day. */
export interface DailyActivityPoint {
  date: string
  count: number
  /** Applications by UTC hour. */
  utc_hours?: Record<string, number> | null
}

export interface NamedCount {
  name: string
  count: number
}

export interface DashboardSession {
  id: number
  email?: string | null
  is_valid: boolean
  apply_limit?: HhApplyLimit | null
  apply_budget?: HhApplyBudget | null
}

export interface DashboardSummary {
  /** The active HH account. */
  hh_session?: DashboardSession | null
  last_apply_report?: LastApplyReport | null
  /** Applications of this day. */
  today?: { total?: number } | null
  /** `conversion`: the share of successful applications, per cent. */
  stats?: { total?: number; applied?: number; skipped?: number; error?: number; conversion?: number } | null
  /** Applications by stage. */
  funnel?: Partial<Record<FunnelStage, number>> | null
  daily?: DailyActivityPoint[] | null
  top_employers?: NamedCount[] | null
  avg_competition?: number | null
  history_context?: HistorySlice | null
  telegram_linked?: boolean
}

export interface PlatformLimit {
  used: number
  /** Null without a limit. */
  limit: number | null
  /** "calendar_day", or a rolling window of `window_hours`. */
  window_kind: string
  window_hours: number
}

export interface LimitsSummary {
  /** Some boards may be missing. */
  platforms?: Partial<Record<PlatformKey, PlatformLimit>> | null
  /** Lower limits for a LinkedIn account in its first weeks. */
  linkedin_governor?: { daily_limit?: number; week: number; weekly_limit: number } | null
}

/** Runs on the server, with their status and numbers. */
export const serverRunEndpoints = {
  startApply: (data: ApplyStartRequest, operationId?: string | null) =>
    retainedOperation('apply', forActiveAccount(data), operationId, (id) =>
      exchange<ApplyStartAnswer>('POST', '/apply', data, { headers: idempotencyKey(id) }),
    ),
  getApplyStatus: (context?: CallContext) => get<ApplyStatus>('/apply/status', context),
  cancelApply: () => send('POST', '/apply/cancel'),
  /** Each request also makes the server wait longer for the answer. */
  getApplyCaptcha: (context?: CallContext) => get<ApplyCaptcha>('/captcha', context),
  answerApplyCaptcha: (answer: string, frame_id?: string | null) =>
    send('POST', '/captcha', { answer, frame_id }),
  getDashboard: (options?: RequestOptions) => get<DashboardSummary>('/dashboard', options),
  getLimits: (options?: RequestOptions) => get<LimitsSummary>('/limits', options),
}
