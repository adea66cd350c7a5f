import type { RadarFilters } from '@shared/api'
import { csvToSet } from '@shared/utils/commaList'

/** The area code of Russia, which is what a search without an area means. */
export const RUSSIA_AREA_CODE = '113'

/** The filters that are compared: those that the radar editor shows. */
export const DIVERGENCE_KEYS = [
  'salary_min',
  'salary_max',
  'exclude_keywords',
  'search_mode',
  'only_with_salary',
  'ai_relevance',
  'min_match_score',
  'area_codes',
  'work_format',
  'work_schedule_by_days',
  'experience',
  'accept_temporary',
  'not_from_agency',
  'exclude_in_description',
  'industries',
] as const satisfies readonly (keyof RadarFilters)[]

type DivergenceKey = (typeof DIVERGENCE_KEYS)[number]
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
