import { retainedOperation } from '@shared/api/retainedOperations'
import type { PlatformKey } from '@shared/constants/platforms'
import type { FunnelStage, HistorySlice } from './applications'
import { type CallContext, type Envelope, get, idempotencyKey, send } from './call'
import type { HhApplyBudget, HhApplyLimit } from './hhAccounts'

export interface ApplyStartRequest {
  query: string
  target_vacancies: number
}

export interface ApplyStartAnswer extends Envelope {
  /** With the error "hh_limit_paused": until when, and which account. */
  paused_until?: string | null
  hh_session_id?: number | null
}

export interface ApplyRunStats {
  applied?: number
  error?: number
  processed_vacancies?: number
  target_vacancies?: number
  filtered_ai?: number
  /** Sent with the fallback letter, because the AI was unavailable. */
  fallback_letter_applied?: number
  /** Sent without a match score, because the AI was unavailable. */
  unscored_applied?: number
  resume_title?: string | null
}

/** The server's run for the user, or the last one when none is going. */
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

export interface ApplyCaptcha {
  has_captcha?: boolean
  image_base64?: string | null
  /** Names the picture that an answer belongs to. */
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
  /** By hour of the day, the hours as text. */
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
  /** The active HH account, if there is one. */
  hh_session?: DashboardSession | null
  last_apply_report?: LastApplyReport | null
  /** Applications of this day. */
  today?: { total?: number } | null
  /** `conversion`: the share of successful applications, per cent. */
  stats?: { total?: number; applied?: number; skipped?: number; error?: number; conversion?: number } | null
  /** Applications by what came of them. */
  funnel?: Partial<Record<FunnelStage, number>> | null
  daily?: DailyActivityPoint[] | null
  top_employers?: NamedCount[] | null
  avg_competition?: number | null
  history_context?: HistorySlice | null
  telegram_linked?: boolean
}

export interface PlatformLimit {
  used: number
  /** Null: no limit. */
  limit: number | null
  /** "calendar_day", or a rolling window of `window_hours`. */
  window_kind: string
  window_hours: number
}

export interface LimitsSummary {
  /** A board may be missing. */
  platforms?: Partial<Record<PlatformKey, PlatformLimit>> | null
  /** The warm-up ceiling of the user's LinkedIn account. */
  linkedin_governor?: { daily_limit?: number; week: number; weekly_limit: number } | null
}

/** The application runs that the server performs, and what it tells about them. */
export const serverRunEndpoints = {
  startApply: (data: ApplyStartRequest, operationId?: string | null) =>
    retainedOperation('apply', data, operationId, (id) =>
      send<ApplyStartAnswer>('POST', '/apply', data, { headers: idempotencyKey(id) }),
    ),
  getApplyStatus: (context?: CallContext) => get<ApplyStatus>('/apply/status', context),
  cancelApply: () => send<Envelope>('POST', '/apply/cancel'),
  /** Every call also tells the server that somebody is looking at the picture, which keeps it waiting. */
  getApplyCaptcha: (context?: CallContext) => get<ApplyCaptcha>('/captcha', context),
  answerApplyCaptcha: (answer: string, frame_id?: string | null) =>
    send<Envelope>('POST', '/captcha', { answer, frame_id }),
  getDashboard: () => get<DashboardSummary>('/dashboard'),
  getLimits: () => get<LimitsSummary>('/limits'),
}
