import { t } from '@shared/i18n'
import { labelled } from '@shared/utils/labelled'

/** What the AI should know before it rewrites a profile. The answers are optional. */
export const QUESTIONS = [
  labelled('experience', () => t('Какой опыт лучше всего доказывает твою экспертизу?')),
  labelled('achievements', () => t('Какие достижения можно подтвердить цифрами или результатом?')),
  labelled('stack', () => t('С каким стеком и инструментами ты работаешь увереннее всего?')),
  labelled('target', () => t('На какую следующую роль и компании ты целишься?')),
  labelled('goals', () => t('Что рекрутёр должен понять о тебе за первые 10 секунд?')),
]

export type Answers = Partial<Record<(typeof QUESTIONS)[number]['value'], string>>

/** The profile with the user's answers: what the AI rewrites it from. */
export function rewriteContext(profileText: string, answers: Answers): string {
  const facts = QUESTIONS.flatMap(({ value, label }) => {
    const answer = answers[value]?.trim()
    return answer ? [`${label}\n${answer}`] : []
  })
  const text = profileText.trim()
  return facts.length ? `${text}\n\n${t('ОТВЕТЫ МАСТЕРА (факты кандидата):')}\n${facts.join('\n\n')}` : text
}
