import { AI_FAILURE_IS_FINAL, retainedOperation } from '@shared/api/retainedOperations'
import { timeoutFor } from '@shared/api/timeouts'
import { type Envelope, exchange, get, idempotencyKey, path, query, send } from './call'

export type FunnelOutcome = 'viewed' | 'invited' | 'interview' | 'offer' | 'declined'
/** "sent" means an application without an outcome. */
export type FunnelStage = 'sent' | FunnelOutcome

/** Limits the history to the applications that a counter on another page has counted. */
export interface HistorySlice {
  period?: '24h' | '7d'
  as_of?: string
  session_id?: number
  owner_id?: number
}

/** An attempt to apply. */
export interface ApplicationRecord {
  id: number
  vacancy_id?: string | number | null
  vacancy_url?: string | null
  vacancy_title?: string | null
  employer?: string | null
  /** "applied", "skipped", "already_applied", "error", or a later value. */
  status?: string
  platform?: string | null
  outcome?: FunnelOutcome | null
  /** The letter that was sent. If nothing was sent, the worker's reason, which `humanizeApplyError` explains. */
  cover_letter?: string | null
  reason?: string | null
  applied_at?: string
  match_score?: number | null
  match_reasoning?: string | null
  radar_id?: number | null
  radar_name?: string | null
  questionnaire_answers?: { question: string; answer: string }[] | null
}

/** An application as the funnel shows it. */
export interface FunnelCard {
  id: number
  vacancy_title: string
  vacancy_url?: string | null
  employer?: string | null
  applied_at?: string | null
  outcome: FunnelOutcome | null
  outcome_at?: string | null
  platform?: string | null
  match_score?: number | null
}

/** The server's copy of a contact of the LinkedIn networking queue. */
export interface CrmContact {
  id: number
  name?: string | null
  headline?: string | null
  company?: string | null
  profile_url?: string | null
  vacancy_title?: string | null
  status: string
  status_changed_at?: string | null
  updated_at?: string | null
  created_at?: string | null
  note?: string | null
}

/** The server checks the statuses of applications by itself; this is how that went. */
export interface FunnelSyncState {
  /** Null when no job board is connected. */
  session_valid: boolean | null
  last_attempt_at?: string | null
  last_success_at?: string | null
}

export type QueryFilters = Record<string, string | number | boolean>

export interface FunnelSnapshot {
  stages: Record<FunnelStage, number>
  /** A stage may have more applications than cards here. */
  cards: Record<FunnelStage, FunnelCard[]>
  contacts?: CrmContact[]
  sync?: FunnelSyncState | null
  /** Numbers that the job board shows. */
  platform_counters?: { stages?: Record<string, number> } | null
  /** Pass it on when requesting a stage, so that both cover the same applications. */
  context?: QueryFilters | null
}

export interface FunnelStagePage {
  items?: FunnelCard[]
  total?: number
  has_more?: boolean
  as_of?: string
  session_id?: number
  owner_id?: number
}

export interface InterviewQuestion {
  category: string
  question: string
  hint?: string | null
}

export interface InterviewFeedback {
  verdict: string
  strengths?: string[] | null
  improvements?: string[] | null
  better_answer?: string | null
}

export const applicationEndpoints = {
  getApplications: (
    status?: string | null,
    limit = 50,
    offset = 0,
    platform?: string | null,
    search = '',
    context: HistorySlice = {},
  ) => {
    const filters = {
      status: status || undefined,
      platform: platform || undefined,
      query: search.trim() || undefined,
    }
    return get<{ items?: ApplicationRecord[]; history_context?: HistorySlice | null }>(
      `/applications${query({ ...filters, ...context, limit, offset })}`,
    )
  },
  getPendingManualApplications: (limit = 50) =>
    get<{ items?: ApplicationRecord[] }>(`/applications/manual-actions${query({ limit })}`),
  retryErrors: () => exchange<Envelope & { count?: number }>('POST', '/applications/retry-errors'),

  getFunnel: (signal?: AbortSignal) => get<FunnelSnapshot>('/funnel', { signal }),
  getFunnelStage: (stage: FunnelStage, filters: QueryFilters = {}) =>
    get<FunnelStagePage>(`/funnel/stage${query({ stage, ...filters })}`),
  /** Null moves the application back to "sent". */
  patchApplicationOutcome: (id: number, outcome: FunnelOutcome | null) =>
    send<Envelope>('PATCH', path`/applications/${id}/outcome`, { outcome }),
  patchCrmContact: (id: number, patch: Partial<Omit<CrmContact, 'id'>>) =>
    send<Envelope>('PATCH', path`/crm/contacts/${id}`, patch),

  interviewPrep: (payload: { application_id: number }, operationId?: string | null) => {
    const call = (id: string) =>
      exchange<Envelope & { questions?: InterviewQuestion[]; vacancy_title?: string | null }>(
        'POST',
        '/interview/prep',
        payload,
        { headers: idempotencyKey(id), timeoutMs: timeoutFor('/interview/prep') },
      )
    return retainedOperation('interview-prep', payload, operationId, call, AI_FAILURE_IS_FINAL)
  },
  interviewFeedback: (
    payload: { question: string; answer: string; vacancy_title: string },
    operationId?: string | null,
  ) => {
    const call = (id: string) =>
      exchange<Envelope & { feedback?: InterviewFeedback | null }>('POST', '/interview/feedback', payload, {
        headers: idempotencyKey(id),
        timeoutMs: timeoutFor('/interview/feedback'),
      })
    return retainedOperation('interview-feedback', payload, operationId, call, AI_FAILURE_IS_FINAL)
  },
}
