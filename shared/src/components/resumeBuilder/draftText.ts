import type { MonthYear, ResumeBuilderDraft } from '@shared/api'
import { t } from '@shared/i18n'

const monthText = (at: MonthYear | null) => (at ? `${at.month}.${at.year}` : t('сейчас'))

/** Returns the draft as plain text, for the clipboard. */
export function draftText({ title, about, skills, experience }: ResumeBuilderDraft): string {
  const jobs = experience.map(
    ({ company, position, start, end, description }) =>
      `${company} — ${position} (${monthText(start)} — ${monthText(end)})\n${description}`,
  )
  return [title, about, '', `${t('Навыки:')} ${skills.join(', ')}`, '', ...jobs].join('\n')
}

/** Returns the skills in a text in which they are separated by `separator`. */
export const skillsIn = (text: string, separator: string | RegExp = ','): string[] =>
  text
    .split(separator)
    .map((skill) => skill.trim())
    .filter(Boolean)
