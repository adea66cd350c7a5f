import { HH_FILTERS, type HhFilter, type HhFilters } from '../vacancies/hhFilters'
import type { MarketVacancy } from '../vacancies/Market'
import { fitsQuery, searchHh } from '../vacancies/searchHh'

interface VacancyCount {
  count: number
  /** Vacancies without an application. */
  fresh_count: number
  /** When `count` is 0: the filter that excludes the most. */
  culprit: { key: string; label: string; detail?: string } | null
}

/** Counts what a search on HH finds. `applied` are the addresses of vacancies with an application. */
export function countVacancies(
  vacancies: MarketVacancy[],
  query: string,
  filters: HhFilters,
  applied: ReadonlySet<string>,
): VacancyCount {
  const found = searchHh(vacancies, query, filters)
  const fresh = found.filter(({ url }) => !applied.has(url))
  return {
    count: found.length,
    fresh_count: fresh.length,
    culprit: found.length ? null : findCulprit(vacancies, query, filters),
  }
}

function findCulprit(vacancies: MarketVacancy[], query: string, filters: HhFilters): VacancyCount['culprit'] {
  const all = vacancies.filter(fitsQuery(query, 'wide'))
  if (all.length === 0) return null
  const mode: HhFilter = {
    key: 'search_mode',
    label: 'Режим поиска',
    passes: fitsQuery(query, filters.search_mode),
  }
  const left = ({ passes }: HhFilter) => all.filter((vacancy) => passes(vacancy, filters)).length
  const { key, label, detail } = HH_FILTERS.reduce(
    (worst, filter) => (left(filter) < left(worst) ? filter : worst),
    mode,
  )
  return { key, label, ...(detail && { detail: detail(filters) }) }
}
