import type { Vacancy } from '../market/Vacancy'

export interface FormQuestion {
  label: string
  kind: 'manual' | 'select' | 'radio' | 'checkbox' | 'textarea' | 'number' | 'text'
  options: { value: string; label: string }[]
  required: boolean
  min: number | null
  max: number | null
  step: number | null
  /** Whether an answer may serve other vacancies too. */
  remember: boolean
  /** The answer that the AI finds in the resume; null where only the user may answer. */
  ai: string | null
}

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
  }),
  // Form labels are often read twice: once as shown, once for screen readers.
  field('What is your notice period?\nWhat is your notice period?', 'select', {
    options: choice('Available immediately', 'Up to 2 weeks', '1 month', '3 months or more'),
  }),
  field('What interests you about this position? Tell us in a few sentences.', 'textarea', {
    remember: false,
  }),
  field('I agree that my data is kept for future openings.', 'checkbox', { remember: false }),
  field('Link to your portfolio or repository', 'text', { ai: 'https://example.com/portfolio' }),
  field('Draw your signature in the box below', 'manual', { remember: false }),
]

/** The one question that a vacancy's form asks beyond the usual. */
export function questionOf({ vid }: Vacancy): FormQuestion {
  return QUESTIONS[Number(vid) % QUESTIONS.length] as FormQuestion
}
