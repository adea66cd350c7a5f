import { applicationUrl } from '@/lib/linkedinAnswers'
import type { LinkedInAnswer, LinkedInScreeningQuestion, SavedLinkedInAnswer } from '@/lib/SidecarClient'
import { t } from '@shared/i18n'

/** The questions on which one application stopped. */
export interface VacancyGroup {
  url: string
  title: string
  questions: LinkedInScreeningQuestion[]
}

/** In the order in which the vacancies first appear; without those whose address can't be trusted. */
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

/** Forms often repeat a label for screen readers, or spread it over several lines. */
export function questionLabel(label: string): string {
  const lines = label.split('\n').map((line) => line.trim())
  return [...new Set(lines.filter(Boolean))].join(' ')
}

/** An answer in words. */
export function answerLabel({ question, answer }: SavedLinkedInAnswer): string {
  if (typeof answer === 'boolean') return answer ? t('Подтверждено') : t('Нет')
  return question.options.find(({ value }) => value === answer)?.label ?? answer ?? ''
}

/** What can be chosen; null for a question that is answered in words or numbers. */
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

/** Only the user can answer it, on LinkedIn itself. */
export const isManual = ({ question }: LinkedInScreeningQuestion) => question.kind === 'manual'
