import type { StoredApplication } from './Application'

/** What an engine writes when only the user can finish an application. */
const FOR_THE_USER =
  /needs manual completion|resume-visibility|additional profile data|required questions|form validation|resume could not be selected/i

const vacancyOf = ({ vacancy_id: id, vacancy_url: url }: StoredApplication) => id || url.replace(/\D+/g, '')

/** The applications on HH that the user has to finish by hand: the latest attempts at their vacancies, newest first. */
export function manualSteps(newestFirst: StoredApplication[]): StoredApplication[] {
  const seen = new Set<string>()
  return newestFirst.filter((application) => {
    const { platform, status, cover_letter: reason } = application
    const vacancy = vacancyOf(application)
    if (platform !== 'hh' || seen.has(vacancy)) return false
    seen.add(vacancy)
    return (status === 'skipped' || status === 'error') && FOR_THE_USER.test(reason)
  })
}
