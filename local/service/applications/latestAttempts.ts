import type { Person } from '../people'
import { shownApplications } from './activityOf'
import type { StoredApplication } from './Application'

/** HH's number of the vacancy. Some old records have it only in their address. */
const vacancyOf = ({ vacancy_id: id, vacancy_url: url }: StoredApplication) => id || url.replace(/\D+/g, '')

/** The latest attempt at each vacancy on HH, the newest first. */
export function latestAttempts(person: Person): StoredApplication[] {
  const seen = new Set<string>()
  return shownApplications(person).filter((application) => {
    const vacancy = vacancyOf(application)
    if (application.platform !== 'hh' || seen.has(vacancy)) return false
    seen.add(vacancy)
    return true
  })
}

/** HH's numbers of the vacancies that have an application from the active account. */
export const appliedVacancies = (person: Person): ReadonlySet<string> =>
  new Set(
    shownApplications(person)
      .filter(({ platform, status }) => platform === 'hh' && /applied$/.test(status))
      .map(vacancyOf),
  )
