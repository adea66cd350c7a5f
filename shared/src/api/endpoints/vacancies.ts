import { request } from '@shared/api/request'
import { retainedOperation } from '@shared/api/retainedOperations'
import { timeoutFor } from '@shared/api/timeouts'
import {
  accepted,
  announced,
  type Envelope,
  exchange,
  forActiveAccount,
  get,
  getItems,
  idempotencyKey,
  path,
  query,
  send,
} from './call'

export type VacancyId = string | number

/** A vacancy from the service's own search. */
export interface Vacancy {
  id: VacancyId
  title: string
  company?: string | null
  salary_min?: number | null
  salary_max?: number | null
  currency?: string | null
  /** "remote", "hybrid", "office" or "unknown". */
  work_format?: string | null
  /** "intern", "junior", "middle", "senior" or "lead". */
  experience_level?: string | null
  location?: string | null
  created_at: string
  tech_stack: string[]
  description?: string | null
  contact?: string | null
  telegram_link?: string | null
  source_url?: string | null
  upstream_source?: string | null
}

/** A vacancy with the AI's reasons for recommending it. */
export interface RecommendedVacancy extends Vacancy {
  recommendation_score: number
  recommendation_reasoning?: string | null
  recommendation_matched_skills?: string[] | null
  recommendation_missing_skills?: string[] | null
  recommendation_missing_count?: number | null
}

interface ResumeSource {
  /** "uploaded" for a file. */
  resume_source?: string | null
  resume_filename?: string | null
}

export interface Recommendations extends ResumeSource {
  items?: RecommendedVacancy[]
  /** "degraded", "budget_exhausted" or "ok", which may be missing. */
  status?: string
  resume_required?: boolean
  built_for_session_id?: number | null
  built_for_url?: string | null
}

export interface ResumeContext extends ResumeSource {
  hh_session_id?: number | null
  selected_resume_url?: string | null
}

export interface VacancyMatch {
  score?: number | null
  reasoning?: string | null
  matched_skills?: string[] | null
  missing_skills?: string[] | null
  missing_count?: number | null
}

/** A vacancy to like or skip, found on the job board. */
export interface SwipeVacancy {
  id: VacancyId
  title: string
  url: string
  employer: string
  salary?: string | null
  area?: string | null
  /** HTML: remove the tags before showing it. */
  snippet?: string | null
}

export interface SwipeSearchAnswer {
  /** Null when nothing was found. */
  items?: SwipeVacancy[] | null
  has_more?: boolean
  next_page?: number | null
  error?: string | null
}

/** A liked vacancy that the user hasn't applied to yet. */
export interface SwipeLike {
  id: number
  vacancy_id: VacancyId
  vacancy_title: string
  vacancy_url: string
  employer: string
  salary?: string | null
  added_at: string
  status?: string
}

/** A liked vacancy from the service's own search. */
export interface FeedLike {
  id: number
  parser_vacancy_id: VacancyId
  vacancy_title: string
  employer?: string | null
  salary?: string | null
  source_url?: string | null
  added_at: string
}

export interface FilterSubscription {
  id: number
  label?: string | null
}

/** How many vacancies fit the settings. */
export interface CountPreview extends Envelope {
  count?: number | null
  fresh_count?: number | null
  /** The setting because of which nothing was found. */
  culprit?: { key: string; label: string; detail?: string | null } | null
}

export const vacancyEndpoints = {
  getForMeVacancies: (limit = 20) =>
    get<Recommendations>(`/vacancies/for-me${query({ limit })}`, {
      timeoutMs: timeoutFor('/vacancies/for-me'),
    }),
  getVacancyMatch: (parserVacancyId: VacancyId) =>
    send<{ match?: VacancyMatch | null }>('POST', path`/vacancies/${parserVacancyId}/match`, undefined, {
      timeoutMs: timeoutFor('/vacancies/:id/match'),
    }),
  dismissVacancy: (parser_vacancy_id: VacancyId, reason?: string) =>
    send('POST', '/vacancies/feedback', { parser_vacancy_id, action: 'dismiss', reason }),
  getResumeContext: () => get<ResumeContext>('/my-resume/context'),
  /** Without a selection it loads the active resume from HH again. */
  refreshResumeFromHH: (selection?: {
    resume_url?: string | null
    expected_hh_session_id?: number | null
  }) => {
    const refresh = send('POST', '/my-resume/hh-refresh', selection ?? {}, {
      timeoutMs: timeoutFor('/my-resume/hh-refresh'),
    })
    return selection && 'resume_url' in selection ? announced('settings-mutated', refresh) : refresh
  },
  uploadResumeFile: (file: File) => {
    const body = new FormData()
    body.append('file', file)
    return accepted(
      request('/my-resume/upload', { method: 'POST', body, timeoutMs: timeoutFor('/my-resume/upload') }),
    )
  },

  searchVacancies: (text: string, page = 0) =>
    get<SwipeSearchAnswer>(`/vacancies${query({ query: text, page })}`, {
      timeoutMs: timeoutFor('/vacancies'),
    }),
  likeVacancy: (id: VacancyId, data: Pick<SwipeVacancy, 'title' | 'url' | 'employer' | 'salary'>) =>
    send('POST', path`/vacancies/${id}/like`, data),
  skipVacancy: (id: VacancyId) => send('POST', path`/vacancies/${id}/skip`),
  unlikeVacancy: (id: VacancyId) => send('DELETE', path`/vacancies/${id}/like`),
  getLikedVacancies: () => getItems<SwipeLike>('/vacancies/liked'),
  /** Applies to the liked vacancies in one run on the server. `count` is their number. */
  applyLiked: (operationId?: string | null) =>
    retainedOperation('liked-apply', forActiveAccount({}), operationId, (id) =>
      exchange<Envelope & { count?: number }>('POST', '/vacancies/apply-liked', undefined, {
        headers: idempotencyKey(id),
      }),
    ),

  getFeedLikedVacancies: () => getItems<FeedLike>('/vacancies/feed/liked'),
  likeFeedVacancy: (
    parserVacancyId: VacancyId,
    data: { title: string; employer: string; salary: string; source_url: string },
  ) => send('POST', path`/vacancies/feed/${parserVacancyId}/like`, data),
  unlikeFeedVacancy: (parserVacancyId: VacancyId) =>
    send('DELETE', path`/vacancies/feed/${parserVacancyId}/like`),
  async listSubscriptions() {
    const answer = await get<FilterSubscription[] | null>('/notifications/subscriptions')
    if (answer && !Array.isArray(answer)) throw new TypeError('The answer is no list.')
    return answer ?? []
  },
  createSubscription: (body: { label: string; filters: Record<string, unknown> }) =>
    send('POST', '/notifications/subscriptions', body),
  deleteSubscription: (id: number) => send('DELETE', path`/notifications/subscriptions/${id}`),

  getVacancyCountPreview: (body: { query: string; filters?: Record<string, unknown> }) =>
    exchange<CountPreview>('POST', '/vacancies/count-preview', body),
}
