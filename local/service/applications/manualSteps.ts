import type { Person } from '../people'
import type { StoredApplication } from './Application'
import { latestAttempts } from './latestAttempts'

/** What an engine writes when only the user can finish an application. */
const FOR_THE_USER =
  /needs manual completion|resume-visibility|additional profile data|required questions|form validation|resume could not be selected/i

/** The applications on HH that the user has to finish by hand, the newest first. */
export const manualSteps = (person: Person): StoredApplication[] =>
  latestAttempts(person).filter(
    ({ status, cover_letter: reason }) =>
      (status === 'skipped' || status === 'error') && FOR_THE_USER.test(reason),
  )
