import type { Board } from '../state/UserState'

/** What makes an application to a vacancy more than one click. */
export type Demand =
  /** Only with a cover letter. */
  | 'letter'
  /** The employer's questionnaire. */
  | 'questionnaire'
  /** A form on the employer's own site. */
  | 'external'
  /** A question of the form that the user has to answer once. */
  | 'question'
  /** A resume file to upload. */
  | 'resume'
  /** A form that can't be read. */
  | 'strange_form'
  /** A form whose first submission is never confirmed. */
  | 'no_confirmation'

/** Per year on LinkedIn, per month elsewhere. */
export interface Salary {
  from: number
  to: number
  currency: 'RUB' | 'USD' | 'EUR'
}

export interface Vacancy {
  vid: string
  board: Board
  title: string
  employer: string
  url: string
  salary: Salary | null
  description: string
  /** Working format and place, as one line. */
  terms: string
  verified: boolean
  /** How well it fits the resume, per cent. */
  match: number
  demand: Demand | null
  /** The employer's application system behind an external form. */
  ats?: 'workday' | 'greenhouse' | 'lever'
}

export type SkipReason =
  | 'blacklisted_company'
  | 'excluded_words'
  | 'description_mismatch'
  | 'low_salary'
  | 'no_salary'
  | 'low_match'
  | 'random_skip'
  | 'letter_required'
  | 'questionnaire'
