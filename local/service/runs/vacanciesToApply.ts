/*
 * Builds the list of vacancies for a run: it searches the open market, adds a looser search if the
 * filters ask for it, and then drops what must not get an application. The order of the search
 * results is kept.
 */
import type { HhAccount } from '../accounts/HhAccounts'
import type { Person } from '../people'
import { isExcluded } from '../settings/blacklistEndpoints'
import type { HhFilters } from '../vacancies/hhFilters'
import type { Market } from '../vacancies/Market'
import { searchHh } from '../vacancies/searchHh'
import type { RunVacancy } from './runStats'

/** What a search on HH finds, without what the user has applied to and the companies that they have excluded. */
export function vacanciesToApply(
  { applications }: Person,
  account: HhAccount | null,
  market: Market,
  query: string,
  filters: HhFilters,
): RunVacancy[] {
  const search = (mode: unknown) => searchHh(market.open(), query, { ...filters, search_mode: mode })
  const found = search(filters.search_mode)
  // Normal matches go after the strict ones. Vacancies that both searches find are dropped as
  // duplicates below.
  if (filters.search_mode === 'strict' && filters.strict_fallback) found.push(...search('normal'))

  const known = new Set(applications.map(({ vacancy_url: url }) => url))
  const employers = new Set<string>()
  // The callback also records what it keeps, so the first vacancy of an address or employer wins.
  return found.filter(({ url, employer }) => {
    if (known.has(url) || isExcluded(account, employer)) return false
    if (filters.no_repeat_employer && employers.has(employer)) return false
    known.add(url)
    employers.add(employer)
    return true
  })
}
