/*
 * Decides whether a vacancy's form can be filled from what is known about the user, and collects
 * the questions that cannot. `fillForm` passes each question to `fillField`, which looks at the
 * question's own answer, the saved answers, the profile and the AI's answer, in this order. What
 * remains open is added to `questions` in the hub, where the user can answer it. `questionKey`
 * links equal questions of different vacancies.
 */
import { createHash } from 'node:crypto'
import type { Vacancy } from '../market/Vacancy'
import { type FormQuestion, questionsOf } from './formQuestions'

export type Answer = string | boolean

export interface ScreeningQuestion {
  id: string
  vacancy_url: string
  title: string
  question: Omit<FormQuestion, 'remember' | 'ai' | 'isKnown'>
  answer: Answer | null
  revision: number
  can_remember: boolean
}

export interface SavedAnswer {
  key: string
  /** "*" for all vacancies, or the URL of one. */
  scope: string
  question: { label: string; options: { value: string; label: string }[] }
  answer: Answer
  source: 'user' | 'ai'
  confidence?: number
  revision: number
}

/** A user's answers for LinkedIn's application forms. */
export interface AnswerHub {
  owner_id: number
  revision: number
  profile: Record<string, unknown>
  questions: ScreeningQuestion[]
  saved_answers: SavedAnswer[]
}

export const emptyHub = (ownerId: number): AnswerHub => ({
  owner_id: ownerId,
  revision: 1,
  profile: {
    city: '',
    country: '',
    location: '',
    salary_amount: null,
    salary_currency: 'EUR',
    salary_period: 'year',
    salary_basis: 'gross',
    notice_value: null,
    notice_unit: 'weeks',
    cet_available: null,
    experience_years: null,
    english_level: '',
    ai_answers_enabled: false,
  },
  questions: [],
  saved_answers: [],
})

/**
 * Covers the label and the values of the options, in order, but not the options' labels. Changing
 * any covered part gives a new key, and answers saved under the old one no longer match.
 */
export const questionKey = ({ label, options }: { label: string; options: { value: string }[] }) =>
  createHash('sha256')
    .update(JSON.stringify([label, options.map(({ value }) => value)]))
    .digest('hex')
    .slice(0, 16)

/** Returns whether all questions of a vacancy have an answer. Those without one are added to the user's list. */
export function fillForm(hub: AnswerHub, vacancy: Vacancy): boolean {
  // `filter`, not `some`: the user should see all open questions at once.
  return questionsOf(vacancy).filter((question) => !fillField(hub, vacancy, question)).length === 0
}

/**
 * `remember`, `ai` and `isKnown` are split off, so that `question` holds only the plain data that
 * is stored in the hub.
 */
function fillField(hub: AnswerHub, vacancy: Vacancy, { remember, ai, isKnown, ...question }: FormQuestion) {
  const key = questionKey(question)
  const id = `${vacancy.vid}-${key}`
  const noted = hub.questions.find((known) => known.id === id)
  // A noted question without an answer goes on, because a saved answer or the profile may cover it
  // by now.
  if (noted && noted.answer !== null) return true
  const fits = ({ scope, key: saved }: SavedAnswer) =>
    saved === key && (scope === '*' || scope === vacancy.url)
  if (hub.saved_answers.some(fits) || isKnown(hub.profile)) return true
  if (hub.profile.ai_answers_enabled === true && ai) {
    const { label, options } = question
    // Saved for all vacancies, so the next form with this question already matches in `fits`.
    hub.saved_answers.push({
      key,
      scope: '*',
      question: { label, options },
      answer: ai,
      source: 'ai',
      confidence: 0.93,
      revision: 1,
    })
    return true
  }
  // The id joins vacancy and key, so filling the same form again adds no duplicate.
  if (!noted) {
    hub.questions.push({
      id,
      vacancy_url: vacancy.url,
      title: vacancy.title,
      question,
      answer: null,
      revision: 1,
      can_remember: remember,
    })
  }
  return false
}

/** Removes the questions of a vacancy after the application is sent. */
export function dropQuestions(hub: AnswerHub, vacancyUrl: string): void {
  hub.questions = hub.questions.filter(({ vacancy_url: url }) => url !== vacancyUrl)
}

/** Whether the form would accept the answer. */
export function isValidAnswer({ question }: ScreeningQuestion, answer: unknown): answer is Answer {
  const { kind, options, required, min, max, step } = question
  if (kind === 'manual') return false
  // A required checkbox accepts only true; an optional one accepts false as well.
  if (kind === 'checkbox') return answer === true || (answer === false && !required)
  if (typeof answer !== 'string' || !answer.trim() || answer.length > 4000) return false
  // The answer must be an option's value, such as "2", not its label.
  if (options.length) return options.some(({ value }) => value === answer)
  if (kind !== 'number') return kind === 'textarea' || !answer.includes('\n')
  const number = Number(answer)
  if (!Number.isFinite(number) || number < (min ?? -Infinity) || number > (max ?? Infinity)) return false
  // With min 0 and step 1, "6" gives 6 steps and passes, while "2.5" is half a step off and fails.
  // The tolerance absorbs rounding, as in 0.3 / 0.1. Without a step the result is not used.
  const steps = (number - (min ?? 0)) / (step ?? number)
  return !step || Math.abs(steps - Math.round(steps)) < 1e-9
}
