/*
 * Puts a new attempt at the front of the list it is given, filling in what the caller leaves out.
 */
import type { StoredApplication } from './Application'

type Needed = 'accountId' | 'platform' | 'vacancy_url' | 'vacancy_title' | 'employer' | 'applied_at'

/** Adds a new attempt to the user's applications. */
export function addApplication(
  applications: StoredApplication[],
  application: Pick<StoredApplication, Needed> & Partial<StoredApplication>,
): void {
  // The id is worked out before the insertion, so an empty list gives 1. It stands after the
  // spread and overrides an id from the caller.
  applications.unshift({
    vacancy_id: /\d+(?=\/?$)/.exec(application.vacancy_url)?.[0] ?? '',
    status: 'applied',
    outcome: null,
    outcome_at: null,
    cover_letter: '',
    reason: '',
    match_score: null,
    match_reasoning: '',
    radar_id: null,
    radar_name: '',
    questionnaire_answers: [],
    ...application,
    id: Math.max(0, ...applications.map(({ id }) => id)) + 1,
  })
}
