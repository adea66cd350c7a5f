import type { ApplicationRecord, HistorySlice } from '@shared/api'
import { t } from '@shared/i18n'
import { humanizeApplyError, retryErrorsLabel } from '@shared/lib/errorMessages'
import { dateText } from '@shared/utils/localeText'
import { type Words, wordsOf } from '@shared/utils/wordsOf'

type Tone = 'neutral' | 'accent' | 'good'

const OUTCOME_RU: Words = {
  viewed: () => t('Просмотрено'),
  invited: () => t('Приглашение'),
  interview: () => t('Интервью'),
  offer: () => t('Оффер'),
  declined: () => t('Отказ'),
}
const OUTCOME_TONES: Readonly<Record<string, Tone>> = {
  invited: 'accent',
  interview: 'accent',
  offer: 'good',
}

/** Returns a badge with the employer's reaction, or undefined if there is none or it is unknown. */
export function reactionBadge(
  outcome: ApplicationRecord['outcome'],
): { label: string; tone: Tone } | undefined {
  const label = outcome && wordsOf(OUTCOME_RU, outcome)
  return label ? { label, tone: OUTCOME_TONES[outcome] ?? 'neutral' } : undefined
}

export function matchClass(score: number): 'high' | 'middle' | 'low' {
  if (score >= 70) return 'high'
  return score >= 50 ? 'middle' : 'low'
}

/** Returns the heading of a record's letter or reason. */
export function expandLabel(status: ApplicationRecord['status']): string {
  if (status === 'error') return t('Причина ошибки')
  return status === 'skipped' || status === 'already_applied'
    ? t('Почему пропущено')
    : t('Сопроводительное письмо')
}

/**
 * Returns the cover letter or, if nothing was sent, the reason, both as the server stores them. Empty if there is
 * neither.
 */
export function applicationDetailText({ status, cover_letter, reason }: ApplicationRecord): string {
  return cover_letter || (status === 'applied' ? '' : reason) || ''
}

export const answersLabel = (count: number) => t('Ответы на анкету работодателя ({p0})', { p0: count })

/** Returns the label of the button that opens a record's details. Empty if the record has no details. */
export function detailsLabel(record: ApplicationRecord): string {
  const answers = record.questionnaire_answers?.length ?? 0
  if (applicationDetailText(record)) return expandLabel(record.status)
  return answers > 0 ? answersLabel(answers) : ''
}

/** Returns an explanation for the user why nothing was sent. */
export function applicationDetailMessage(record: ApplicationRecord): string {
  const text = applicationDetailText(record)
  const explanation = humanizeApplyError(text)
  // Errors on other job boards can't be repeated.
  const isUseful = (record.platform || 'hh') === 'hh' || !explanation.includes(retryErrorsLabel())
  if (isUseful && (record.cover_letter || explanation !== text)) return explanation
  return record.status === 'error'
    ? t('Не удалось подтвердить отправку отклика. Откройте вакансию и проверьте результат.')
    : t('Отклик пропущен. Откройте вакансию, чтобы проверить условия отправки.')
}

/**
 * Returns the technical reason, to be shown below its explanation. Empty if there is no explanation other than the
 * reason itself.
 */
export function rawReason({ status, cover_letter: raw }: ApplicationRecord): string {
  return status === 'error' && raw && humanizeApplyError(raw) !== raw ? raw : ''
}

/** Describes the slice to which the history is limited (see `useHistoryFilters`). */
export function historySliceLabel({ period, as_of, session_id }: HistorySlice, invalid: boolean): string {
  if (invalid) return t('Некорректный срез истории')
  const time = period === '24h' ? t('За 24 часа') : period === '7d' ? t('За 7 дней') : t('За всё время')
  return [
    time,
    as_of && t(' на {p0}', { p0: dateText(as_of, 'dayAndTime') }),
    session_id !== undefined && t(' · аккаунт из выбранного счётчика'),
  ]
    .filter(Boolean)
    .join('')
}
