/*
 * Supplies the additional questions of application forms from a fixed list. `questionsOf` derives
 * the selection from the vacancy's number alone, so the same vacancy has the same questions each
 * time its form is filled. `field` and `choice` only shorten the list's entries.
 */
import type { Vacancy } from '../market/Vacancy'

type Facts = Record<string, unknown>

export interface FormQuestion {
  label: string
  kind: 'manual' | 'select' | 'radio' | 'combobox' | 'checkbox' | 'textarea' | 'number' | 'text'
  options: { value: string; label: string }[]
  required: boolean
  min: number | null
  max: number | null
  step: number | null
  /** Whether the answer can be reused for other vacancies. */
  remember: boolean
  /** The AI's answer, or null when only the user may answer. */
  ai: string | null
  /** Whether the user's LinkedIn profile answers it. */
  isKnown: (facts: Facts) => boolean
}

/**
 * Values are positions counted from 1: for "Yes" and "No" they are "1" and "2". Reordering the
 * labels therefore changes what an already saved answer means.
 */
const choice = (...labels: string[]) => labels.map((label, index) => ({ value: String(index + 1), label }))

const field = (
  label: string,
  kind: FormQuestion['kind'],
  more: Partial<FormQuestion> = {},
): FormQuestion => ({
  label,
  kind,
  options: [],
  required: true,
  min: null,
  max: null,
  step: null,
  remember: true,
  ai: null,
  // By default a question is required, can be remembered and is left to the user; `more` comes
  // last, so that an entry can override this.
  isKnown: () => false,
  ...more,
})

const QUESTIONS = [
  field('Are you legally authorized to work in the European Union?', 'radio', {
    options: choice('Yes', 'No'),
  }),
  field('How many years of work experience do you have in this role?', 'number', {
    min: 0,
    max: 60,
    step: 1,
    ai: '6',
    // Checks the type, not the truth, so that 0 years also counts as an answer.
    isKnown: ({ experience_years: years }) => typeof years === 'number',
  }),
  // LinkedIn's labels often come twice: the second one is for screen readers.
  field('What is your notice period?\nWhat is your notice period?', 'select', {
    options: choice('Available immediately', 'Up to 2 weeks', '1 month', '3 months or more'),
    isKnown: ({ notice_value: value }) => typeof value === 'number',
  }),
  field('What interests you about this position? Tell us in a few sentences.', 'textarea', {
    remember: false,
  }),
  field('I agree that my data is kept for future openings.', 'checkbox', {
    required: false,
    remember: false,
  }),
  field('Link to your portfolio or repository', 'text', { ai: 'https://example.com/portfolio' }),
  field('City you are applying from', 'combobox', {
    // The location starts as an empty text, which must not count as known.
    isKnown: ({ location }) => typeof location === 'string' && location !== '',
  }),
  field(
    'This role is part of a distributed team that meets in person four times a year, usually in Lisbon or Tallinn, for a week each time. Travel and accommodation are paid by the company. Are you able and willing to travel under these conditions, and do you hold the documents that this requires?',
    'select',
    { options: choice('Yes, without limits', 'Yes, up to twice a year', 'No') },
  ),
  field('Draw your signature in the box below', 'manual', { remember: false }),
]

/** The one to three additional questions in a vacancy's form. */
export function questionsOf({ vid }: Vacancy): FormQuestion[] {
  const id = Number(vid)
  // For 10, `first` is 1 and 10 % 3 is 1, which gives the two entries at 1 and 2. At the last
  // entry, as for 17, `slice` stops at the end of the list and returns one question.
  const first = id % QUESTIONS.length
  return QUESTIONS.slice(first, first + 1 + (id % 3))
}
