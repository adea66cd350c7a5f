import { retainedOperation } from '@shared/api/retainedOperations'
import { type Envelope, exchange, get, getItems, idempotencyKey, listAnswer, path, send } from './call'
import type { SearchFilters } from './searchFilters'

export type RadarMode = 'notify' | 'apply'

/** A radar's own copy of the filters. Changing the account's filters doesn't change it. */
export interface RadarFilters extends Omit<SearchFilters, 'area_codes'> {
  area_codes: string | null
  ai_relevance: boolean
}

/** The filters in a saved radar: every key has a prefix, and booleans may be 0 or 1. */
type SavedRadarFilters = {
  [K in keyof RadarFilters as `filter_${K}`]?:
    RadarFilters[K] | (RadarFilters[K] extends boolean ? number : never) | null
}

/** When a radar runs by itself, in UTC. */
export interface RadarSchedule {
  schedule_enabled?: boolean | number | null
  run_hour: number
  run_minute: number
  /** Comma-separated days, Monday = 0; empty means every day. */
  weekdays: string | null
}

/** The short form for radars of other HH accounts. */
export interface RadarSummary {
  id: number
  name: string | null
  query: string
  mode: RadarMode
  is_active: boolean | number
  paused_at?: string | null
}

/** A saved search that the server runs on a schedule. */
export interface Radar extends RadarSummary, RadarSchedule, SavedRadarFilters {
  daily_apply_cap?: number | null
  selected_resume_url?: string | null
  hh_session_id?: number | null
  applies_total?: number
  last_run_outcome?: string | null
  pause_reason?: string | null
  account_label?: string | null
  account_login?: string | null
}

export interface OtherAccountRadars {
  hh_session_id: number
  account_label?: string | null
  account_login?: string | null
  is_valid: boolean
  radars_total: number
  radars_paused: number
  radars?: RadarSummary[] | null
}

export interface RadarPayload {
  query: string
  mode: RadarMode
  run_hour: number
  run_minute: number
  weekdays: string | null
  name: string | null
  seed_mode: 'only_new' | 'apply_current'
  daily_apply_cap?: number
  selected_resume_url: string | null
  filters: RadarFilters
  schedule_enabled: boolean
}

export interface RadarList {
  radars?: Radar[]
  other_accounts?: OtherAccountRadars[]
  error?: string | null
}

export interface RadarItem {
  title: string
  employer?: string | null
  salary?: string | null
  vacancy_url: string
}

export interface RadarMoveAnswer extends Envelope {
  schedule_disabled?: boolean
  resume_reset?: boolean
}

/** A saved query for starting a run quickly. It has the id of its radar. */
export interface SavedQuery {
  id: number
  name: string
  search_query: string
  target_vacancies: number
  filter_area_codes?: string | null
}

export const radarEndpoints = {
  async getRadars() {
    const answer = await get<RadarList>('/radars')
    return answer?.radars ? answer : listAnswer(answer)
  },
  addRadar: (data: RadarPayload) => exchange<Envelope & { id?: number }>('POST', '/radars', data),
  updateRadar: (id: number, data: RadarPayload | { is_active: boolean }) =>
    exchange<Envelope>('PUT', path`/radars/${id}`, data),
  /** Starts an extra run now. The scheduled run of the day still takes place. */
  runRadarNow: (id: number, body?: { target_vacancies: number } | null, operationId?: string | null) =>
    retainedOperation('radar-run', { id, body: body ?? null }, operationId, (key) =>
      exchange<Envelope>('POST', path`/radars/${id}/run`, body ?? undefined, {
        headers: idempotencyKey(key),
      }),
    ),
  deleteRadar: (id: number) => send('DELETE', path`/radars/${id}`),
  moveRadarToActive: (id: number) => exchange<RadarMoveAnswer>('POST', path`/radars/${id}/move-to-active`),
  getRadarItems: (id: number) => getItems<RadarItem>(path`/radars/${id}/items`),

  getSavedQueries: () => getItems<SavedQuery>('/saved-queries'),
  createSavedQuery: (data: Pick<SavedQuery, 'name' | 'search_query' | 'target_vacancies'>) =>
    send('POST', '/saved-queries', data),
  deleteSavedQuery: (id: number) => send('DELETE', path`/saved-queries/${id}`),
}
