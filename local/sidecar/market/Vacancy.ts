import type { Board } from '../state/UserState'

/** What an application to the vacancy needs besides a click. */
export type Demand =
  /** A cover letter. */
  | 'letter'
  /** Answers to the employer's questionnaire. */
  | 'questionnaire'
  /** A form on the employer's site. */
  | 'external'
  /** Answers to further questions. */
  | 'question'
  /** A resume file. */
  | 'resume'
  /** A form that can't be recognized. */
  | 'strange_form'
  /** A form that doesn't confirm the first submission. */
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
  /** Place and working format, in one line. */
  terms: string
  verified: boolean
  /** How well it matches the resume, in per cent. */
  match: number
  demand: Demand | null
  /** The system behind the form on the employer's site. */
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
