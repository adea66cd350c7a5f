import type { HhAccount } from '../accounts/HhAccounts'
import type { Person } from '../people'
import type { ServerRun } from '../runs/ServerRun'
import { type Filters, FRESH_FILTERS } from '../settings/userSettings'

/** How many radars one HH account may have. */
export const MAX_RADARS = 10

/** A radar's own search filters. */
export interface RadarFilters extends Pick<
  Filters,
  | 'salary_min'
  | 'salary_max'
  | 'exclude_keywords'
  | 'search_mode'
  | 'only_with_salary'
  | 'min_match_score'
  | 'work_format'
  | 'work_schedule_by_days'
  | 'experience'
  | 'accept_temporary'
  | 'not_from_agency'
  | 'exclude_in_description'
  | 'industries'
> {
  area_codes: string | null
  ai_relevance: boolean
}

export interface RadarItem {
  title: string
  employer: string
  salary: string
  vacancy_url: string
}

/** A saved search that runs every day. The keys that the API has are named as there. */
export interface Radar {
  id: number
  /** Its HH account, which may have been removed since: see `accountOf`. */
  hh_session_id: number | null
  name: string | null
  query: string
  /** "notify" collects vacancies, "apply" sends applications. */
  mode: 'notify' | 'apply'
  /** "only_new" leaves out the vacancies that were there before the radar. */
  seed_mode: 'only_new' | 'apply_current'
  is_active: boolean
  schedule_enabled: boolean
  /** UTC. */
  run_hour: number
  run_minute: number
  /** UTC days, joined by commas; Monday is 0, null means every day. */
  weekdays: string | null
  daily_apply_cap: number
  selected_resume_url: string | null
  applies_total: number
  last_run_outcome: string | null
  paused_at: string | null
  filters: RadarFilters
  /** What a "notify" radar has found, the newest first. */
  items: RadarItem[]
  /** Scheduled runs until this time have taken place or no longer matter. */
  seenUntil: number
  /** Its latest run, until that has ended and is counted. */
  run: ServerRun | null
}

export type RadarSeed = Partial<Omit<Radar, 'id' | 'hh_session_id' | 'filters' | 'run'>> & {
  query: string
  filters?: Partial<RadarFilters>
  /** The place of its HH account in the user's list; the first by default. */
  account?: number
}

/** Copies the filters of an account. */
export function radarFilters(from: Filters): RadarFilters {
  return {
    salary_min: from.salary_min,
    salary_max: from.salary_max,
    exclude_keywords: from.exclude_keywords,
    search_mode: from.search_mode,
    only_with_salary: from.only_with_salary,
    ai_relevance: false,
    min_match_score: from.min_match_score,
    area_codes: from.area_codes,
    work_format: from.work_format,
    work_schedule_by_days: from.work_schedule_by_days,
    experience: from.experience,
    accept_temporary: from.accept_temporary,
    not_from_agency: from.not_from_agency,
    exclude_in_description: from.exclude_in_description,
    industries: from.industries,
  }
}

export function newRadar(
  id: number,
  account: HhAccount | null,
  now: number,
  { filters, ...known }: Partial<Radar> & { query: string },
): Radar {
  return {
    name: null,
    mode: 'apply',
    seed_mode: 'only_new',
    is_active: true,
    schedule_enabled: true,
    run_hour: 7,
    run_minute: 0,
    weekdays: null,
    daily_apply_cap: 20,
    selected_resume_url: null,
    applies_total: 0,
    last_run_outcome: null,
    paused_at: null,
    items: [],
    seenUntil: now,
    run: null,
    ...known,
    id,
    hh_session_id: account?.id ?? null,
    filters: filters ?? { ...radarFilters(FRESH_FILTERS), area_codes: null },
  }
}

/**
 * No radar of a scenario runs this soon. Tests move the clock on by up to an hour, and at some times of day they would
 * find a run under way that they haven't started.
 */
const QUIET_MS = 2 * 60 * 60_000

export function seededRadars(seeds: RadarSeed[], accounts: readonly HhAccount[], now: number): Radar[] {
  return seeds.map(({ account = 0, filters, ...seed }, index) => {
    const radar = newRadar(index + 1, accounts[account] ?? null, now + QUIET_MS, structuredClone(seed))
    Object.assign(radar.filters, filters)
    return radar
  })
}

export const nextRadarId = ({ radars }: Person) => Math.max(0, ...radars.map(({ id }) => id)) + 1

/** The HH account that a radar works with. The active one takes over the radars of an account that was removed. */
export const accountOf = ({ hhAccounts }: Person, radar: Radar) =>
  hhAccounts.byId(radar.hh_session_id ?? 0) ?? hhAccounts.active

export const radarsOf = (person: Person, account: HhAccount | null) =>
  person.radars.filter((radar) => accountOf(person, radar) === account)
