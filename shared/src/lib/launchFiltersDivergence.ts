import type { RadarFilters } from '@shared/api'
import { csvToSet } from '@shared/utils/commaList'

/** The area code of Russia, which is what a search without an area means. */
export const RUSSIA_AREA_CODE = '113'

/** The filters that are compared: all that the radar editor shows. A record, so that the compiler notices a missing one. */
const COMPARED: Record<keyof RadarFilters, true> = {
  salary_min: true,
  salary_max: true,
  exclude_keywords: true,
  search_mode: true,
  only_with_salary: true,
  ai_relevance: true,
  min_match_score: true,
  area_codes: true,
  work_format: true,
  work_schedule_by_days: true,
  experience: true,
  accept_temporary: true,
  not_from_agency: true,
  exclude_in_description: true,
  industries: true,
}
type DivergenceKey = keyof RadarFilters
export const DIVERGENCE_KEYS = Object.keys(COMPARED) as DivergenceKey[]
type FilterRecord = Partial<Record<DivergenceKey, unknown>>

/** The same text for the same values in any order. */
export const normalizeCsv = (value: unknown): string => [...csvToSet(value)].sort().join()

/** The same value for everything that means the same. */
export function normalize(key: DivergenceKey, value: unknown): unknown {
  switch (key) {
    case 'area_codes': {
      const areas = normalizeCsv(value)
      return areas === RUSSIA_AREA_CODE ? '' : areas
    }
    case 'exclude_keywords':
    case 'work_format':
    case 'work_schedule_by_days':
    case 'experience':
    case 'industries':
      return normalizeCsv(value)
    case 'min_match_score':
      return value === 0 ? null : (value ?? null)
    default:
      return value === '' ? null : (value ?? null)
  }
}

export const divergenceKey = (filters: FilterRecord, ignore: readonly DivergenceKey[] = []): string =>
  JSON.stringify(
    DIVERGENCE_KEYS.filter((key) => !ignore.includes(key)).map((key) => normalize(key, filters[key])),
  )

/** Whether a radar's filters select other vacancies than the account's. */
export const launchFiltersDiverged = (
  run: FilterRecord,
  account: FilterRecord,
  { ignore }: { ignore?: readonly DivergenceKey[] } = {},
): boolean => divergenceKey(run, ignore) !== divergenceKey(account, ignore)
