/*
 * Words an entry of the resume's edit history: the time relative to `now`, and the sections that
 * were touched.
 */
import type { ResumeHistorySnapshot } from '@shared/api'
import { t } from '@shared/i18n'
import { dateText } from '@shared/utils/localeText'

/** "сегодня 09:05", "вчера 23:59", "28.12, 21:30" */
export function fmtTime(iso: string, now: Date = new Date()): string {
  const date = new Date(iso)
  const [p0, p1] = [date.getHours(), date.getMinutes()].map((part) => String(part).padStart(2, '0'))
  // Day 0 rolls back to the last day of the month before, so on 1 January this is 31 December.
  const dayBefore = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1)
  if (date.toDateString() === now.toDateString()) return t('сегодня {p0}:{p1}', { p0, p1 })
  if (date.toDateString() === dayBefore.toDateString()) return t('вчера {p0}:{p1}', { p0, p1 })
  return dateText(iso, 'digitsAndTime')
}

/** Which sections of the resume an edit has changed. */
export function summaryText(summary: ResumeHistorySnapshot['sections_summary']): string {
  const { title, skills, about, experience } = summary ?? {}
  const parts = [
    title && t('заголовок'),
    skills && t('навыки'),
    about && t('О себе'),
    typeof experience === 'number' && t('опыт ({p0})', { p0: experience }),
  ]
  // Untouched sections leave falsy values in the list. If nothing else is left, as with a null
  // summary, the dash replaces the empty text.
  return parts.filter(Boolean).join(', ') || '—'
}
