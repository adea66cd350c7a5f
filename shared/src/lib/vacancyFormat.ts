import type { Vacancy } from '@shared/api'
import type { IconName } from '@shared/constants/icons'
import { interfaceLocale, t } from '@shared/i18n'
import { labelled } from '@shared/utils/labelled'

/** How every list and page words a vacancy. */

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

/** The grades are English words in both languages. */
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

/** "150–200к ₽", "от 90 500 ₽"; empty without a bound. The currency stands as the service writes it. */
export function formatSalary({
  salary_min,
  salary_max,
  currency,
}: Pick<Vacancy, 'salary_min' | 'salary_max' | 'currency'>): string {
  const min = salary_min || 0
  const max = salary_max || 0
  const sign = currency ?? ''
  const full = (amount: number) => amount.toLocaleString(interfaceLocale.value)
  const inThousands = min % 1000 === 0 && max % 1000 === 0

  if (!min && !max) return ''
  if (min === max) return `${full(min)} ${sign}`.trim()
  if (min && max)
    return (
      inThousands
        ? t('{p0}–{p1}к {p2}', { p0: min / 1000, p1: max / 1000, p2: sign })
        : `${full(min)}–${full(max)} ${sign}`
    ).trim()
  if (inThousands)
    return (
      min
        ? t('от {p0}к {p1}', { p0: min / 1000, p1: sign })
        : t('до {p0}к {p1}', { p0: max / 1000, p1: sign })
    ).trim()
  return (
    min ? t('от {p0} {p1}', { p0: full(min), p1: sign }) : t('до {p0} {p1}', { p0: full(max), p1: sign })
  ).trim()
}

/** "14 окт., 09:05" */
export function formatDate(iso: string): string {
  return new Date(iso).toLocaleString(interfaceLocale.value, {
    day: 'numeric',
    month: 'short',
    hour: '2-digit',
    minute: '2-digit',
  })
}

/** "5 мин назад", after a week the date; empty for a moment that is still to come, or none. */
export function timeAgo(iso: string, now: number | Date = Date.now()): string {
  const date = new Date(iso)
  const minutes = Math.floor((Number(now) - date.getTime()) / 60_000)
  if (!(minutes >= 0)) return ''
  if (minutes < 60) return t('{p0} мин назад', { p0: Math.max(1, minutes) })
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return t('{p0} ч назад', { p0: hours })
  const days = Math.floor(hours / 24)
  if (days === 1) return t('вчера')
  if (days < 7) return t('{p0} дн назад', { p0: days })
  return date.toLocaleDateString(interfaceLocale.value, { day: 'numeric', month: 'long' })
}

export type ScoreClass = 'score-strong' | 'score-good' | 'score-ok' | 'score-low'

/** Green, accent, amber or grey: how well a resume fits. */
export function scoreClass(score: number): ScoreClass {
  if (score >= 90) return 'score-strong'
  if (score >= 70) return 'score-good'
  return score >= 50 ? 'score-ok' : 'score-low'
}
