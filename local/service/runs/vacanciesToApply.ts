import type { Person } from '../people'
import type { HhFilters } from '../vacancies/hhFilters'
import type { Market } from '../vacancies/Market'
import { searchHh } from '../vacancies/searchHh'
import type { RunVacancy } from './runStats'

/** What a search on HH finds, without what the user has applied to. */
export function vacanciesToApply(
  { applications }: Person,
  market: Market,
  query: string,
  filters: HhFilters,
): RunVacancy[] {
  const known = new Set(applications.map(({ vacancy_url: url }) => url))
  return searchHh(market.open(), query, filters).filter(({ url }) => !known.has(url))
}
