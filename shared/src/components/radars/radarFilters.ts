/*
 * Brings the filters of a radar, of an account and of the editor into one complete shape, so that
 * they can be edited, sent and compared. `completeFilters` does this for all three, and
 * `buildFilters` then tidies the values for sending. `serializeFilters` writes them in the fixed
 * order of `DIVERGENCE_KEYS`, so a comparison sees only the keys in that list.
 */
import type { Radar, RadarFilters, SavedFilters } from '@shared/api'
import { DEFAULT_SEARCH_MODE } from '@shared/constants/searchModes'
import { DIVERGENCE_KEYS } from '@shared/lib/launchFiltersDivergence'

/** A radar's filters, as the editor edits them and as they are sent. */
export const emptyFilters = (): RadarFilters => ({
  salary_min: null,
  salary_max: null,
  exclude_keywords: '',
  search_mode: DEFAULT_SEARCH_MODE,
  only_with_salary: false,
  ai_relevance: false,
  min_match_score: null,
  area_codes: '',
  work_format: '',
  work_schedule_by_days: '',
  experience: '',
  accept_temporary: null,
  not_from_agency: false,
  exclude_in_description: false,
  industries: '',
})

/**
 * Values of any type, since a source may hold a list where the editor needs a text.
 */
type Loose = { [K in keyof RadarFilters]?: unknown }

/** Fills in what is missing, and turns 0 and 1 into booleans. */
export function completeFilters(from: Loose): RadarFilters {
  const flag = (key: keyof Loose) => Boolean(from[key])
  // A list becomes a text with commas and no spaces, such as "HYBRID,REMOTE". Null and undefined
  // become an empty text.
  const codes = (key: keyof Loose) => {
    const value = from[key]
    return Array.isArray(value) ? value.join() : ((value || '') as string)
  }
  // Only these keys get through, so `remote_only` ends here. With `??`, a 0 among the numbers and
  // a false in `accept_temporary` are kept apart from null.
  return {
    salary_min: (from.salary_min ?? null) as number | null,
    salary_max: (from.salary_max ?? null) as number | null,
    exclude_keywords: codes('exclude_keywords'),
    search_mode: codes('search_mode') || DEFAULT_SEARCH_MODE,
    only_with_salary: flag('only_with_salary'),
    ai_relevance: flag('ai_relevance'),
    min_match_score: (from.min_match_score ?? null) as number | null,
    area_codes: codes('area_codes'),
    work_format: codes('work_format'),
    work_schedule_by_days: codes('work_schedule_by_days'),
    experience: codes('experience'),
    accept_temporary: (from.accept_temporary ?? null) as boolean | null,
    not_from_agency: flag('not_from_agency'),
    exclude_in_description: flag('exclude_in_description'),
    industries: codes('industries'),
  }
}

/**
 * A radar has each filter under its key with the prefix `filter_`. A key that `DIVERGENCE_KEYS`
 * lacks gets its default.
 */
export const radarFiltersModel = (radar: Radar): RadarFilters =>
  completeFilters(Object.fromEntries(DIVERGENCE_KEYS.map((key) => [key, radar[`filter_${key}`]])))

/**
 * A work format that is given wins over `remote_only`.
 */
export const accountFiltersModel = (filters: SavedFilters): RadarFilters =>
  completeFilters({
    ...filters,
    // An older form of the work format.
    work_format: filters.work_format || (filters.remote_only ? 'REMOTE' : ''),
  })

/** What is sent. */
export const buildFilters = (filters: RadarFilters): RadarFilters => ({
  ...completeFilters(filters),
  salary_min: filters.salary_min || null,
  salary_max: filters.salary_max || null,
  exclude_keywords: filters.exclude_keywords.trim(),
  area_codes: filters.area_codes || null,
})

/** Equal for filters with the same values; an empty value equals a missing one. */
export const serializeFilters = (filters: RadarFilters): string =>
  JSON.stringify(DIVERGENCE_KEYS.map((key) => (filters[key] === '' ? null : (filters[key] ?? null))))

/** Whether nothing narrows the search. */
export const isEmptyFilters = (filters: RadarFilters): boolean =>
  serializeFilters(buildFilters(filters)) === serializeFilters(emptyFilters())
