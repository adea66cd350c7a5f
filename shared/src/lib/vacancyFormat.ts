import type { Vacancy } from '@shared/api'
import type { IconName } from '@shared/constants/icons'
import { t } from '@shared/i18n'
import { daysText } from '@shared/utils/daysText'
import { labelled } from '@shared/utils/labelled'
import { dateText, numberText } from '@shared/utils/localeText'

/** Texts for a vacancy, the same in every list and on every page. */

const workFormat = <const T extends string, const I extends IconName>(
  value: T,
  icon: I,
  label: () => string,
) => Object.assign(labelled(value, label), { icon })

export const vacancyFormats = [
  workFormat('remote', 'home', () => t('Удалённо')),
  workFormat('hybrid', 'layers', () => t('Гибрид')),
  workFormat('office', 'building', () => t('Офис')),
] as const

/** Most labels are English in both interface languages. */
export const vacancyLevels = [
  labelled('intern', () => t('Стажёр')),
  labelled('junior', () => 'Junior'),
  labelled('middle', () => 'Middle'),
  labelled('senior', () => 'Senior'),
  labelled('lead', () => 'Lead'),
] as const

export const formatLevelLabel = (level: string | null | undefined): string =>
  vacancyLevels.find(({ value }) => value === level)?.label ?? ''

export const formatWorkFormatLabel = (format: string | null | undefined): string =>
  vacancyFormats.find(({ value }) => value === format)?.label ?? ''

export const formatWorkFormatIcon = (format: string | null | undefined): IconName =>
  vacancyFormats.find(({ value }) => value === format)?.icon ?? 'layers'

/** "150–200к ₽" or "от 90 500 ₽"; an empty text without a bound. */
export function formatSalary(vacancy: Pick<Vacancy, 'salary_min' | 'salary_max' | 'currency'>): string {
  const { salary_min, salary_max, currency } = vacancy
  return salaryText(salary_min || 0, salary_max || 0, currency ?? '').trim()
}

/** A bound of 0 is none. */
function salaryText(min: number, max: number, currency: string): string {
  if (!min && !max) return ''
  if (min === max) return `${numberText(min)} ${currency}`
  if (min % 1000 === 0 && max % 1000 === 0) {
    const [from, to] = [min / 1000, max / 1000]
    if (from && to) return t('{p0}–{p1}к {p2}', { p0: from, p1: to, p2: currency })
    return from
      ? t('от {p0}к {p1}', { p0: from, p1: currency })
      : t('до {p0}к {p1}', { p0: to, p1: currency })
  }
  const [from, to] = [numberText(min), numberText(max)]
  if (min && max) return `${from}–${to} ${currency}`
  return min ? t('от {p0} {p1}', { p0: from, p1: currency }) : t('до {p0} {p1}', { p0: to, p1: currency })
}

/** "14 окт., 09:05" */
export function formatDate(iso: string): string {
  return dateText(iso, 'dayAndTime')
}

/** "5 мин назад", or the date after a week. Returns an empty text for a future or unreadable date. */
export function timeAgo(iso: string, now: number | Date = Date.now()): string {
  const minutes = Math.floor((Number(now) - Date.parse(iso)) / 60_000)
  if (!(minutes >= 0)) return ''
  if (minutes < 60) return t('{p0} мин назад', { p0: Math.max(1, minutes) })
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return t('{p0} ч назад', { p0: hours })
  const days = Math.floor(hours / 24)
  if (days === 1) return t('вчера')
  if (days < 7) return t('{p0} назад', { p0: daysText(days) })
  return dateText(iso, 'longDay')
}

type ScoreClass = 'score-strong' | 'score-good' | 'score-ok' | 'score-low'

/** CSS class for the colour of a match score: green, accent, amber or grey. */
export function scoreClass(score: number): ScoreClass {
  if (score >= 90) return 'score-strong'
  if (score >= 70) return 'score-good'
  return score >= 50 ? 'score-ok' : 'score-low'
}
