export type Outcome = 'viewed' | 'invited' | 'interview' | 'offer' | 'declined'

/** An attempt to apply for a vacancy, as the API shows it. */
export interface Application {
  id: number
  /** The job board's number of the vacancy. Some old records have only the address. */
  vacancy_id: string
  vacancy_url: string
  vacancy_title: string
  employer: string
  platform: 'hh' | 'linkedin' | 'avito'
  status: 'applied' | 'skipped' | 'already_applied' | 'error'
  /** What the employer answered; null until then. */
  outcome: Outcome | null
  outcome_at: string | null
  /** The letter of a sent application; otherwise what kept it from being sent, in the engine's words. */
  cover_letter: string
  reason: string
  applied_at: string
  /** Percent. */
  match_score: number | null
  match_reasoning: string
  radar_id: number | null
  radar_name: string
  questionnaire_answers: { question: string; answer: string }[]
}

/** An answer of the employer, as it was found on the job board or entered by the user. */
interface Answer {
  outcome: Outcome | null
  outcome_at: string | null
  movedByUser?: boolean
}

/** With what only the service knows. */
export interface StoredApplication extends Application, Answer {
  /** The HH account; null for the other job boards. */
  accountId: number | null
  /** Its answers before the present one, the oldest first. */
  earlier?: Answer[]
}
