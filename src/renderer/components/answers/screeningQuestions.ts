import { applicationUrl } from '@/lib/linkedinAnswers'
import type { LinkedInAnswer, LinkedInScreeningQuestion, SavedLinkedInAnswer } from '@/lib/SidecarClient'
import { t } from '@shared/i18n'

/** The questions at which one application stopped. */
export interface VacancyGroup {
  url: string
  title: string
  questions: LinkedInScreeningQuestion[]
}

/** Groups the questions by vacancy, in order of appearance. Leaves out those without a valid LinkedIn address. */
export function groupByVacancy(questions: readonly LinkedInScreeningQuestion[]): VacancyGroup[] {
  const groups = new Map<string, VacancyGroup>()
  for (const question of questions) {
    const url = applicationUrl(question.vacancy_url)
    if (!url) continue
    const group = groups.get(url) ?? { url, title: question.title, questions: [] }
    group.questions.push(question)
    groups.set(url, group)
  }
  return [...groups.values()]
}

/** Removes repeated text and line breaks: many forms repeat a label for screen readers. */
export function questionLabel(label: string): string {
  const lines = label.split('\n').map((line) => line.trim())
  return [...new Set(lines.filter(Boolean))].join(' ')
}

/** Returns an answer as the user reads it. */
export function answerLabel({ question, answer }: SavedLinkedInAnswer): string {
  if (typeof answer === 'boolean') return answer ? t('Подтверждено') : t('Нет')
  return question.options.find(({ value }) => value === answer)?.label ?? answer ?? ''
}

/** Returns the options of a question, or null when it is answered with text or a number. */
export function answerChoices({
  question: { kind, options, required },
}: LinkedInScreeningQuestion): { value: LinkedInAnswer; label: string }[] | null {
  if (kind === 'checkbox') {
    const refusal = required ? [] : [{ value: false, label: t('Не подтверждаю') }]
    return [{ value: true, label: t('Подтверждаю') }, ...refusal]
  }
  const chosen = kind === 'select' || kind === 'radio' || (kind === 'combobox' && options.length > 0)
  return chosen ? options : null
}

/** True for a question that only the user can answer, on LinkedIn itself. */
export const isManual = ({ question }: LinkedInScreeningQuestion) => question.kind === 'manual'
