import type { FunnelOutcome, FunnelStage } from '@shared/api'
import { PLATFORM_LABEL, type PlatformKey } from '@shared/constants/platforms'
import { t } from '@shared/i18n'
import { type Labelled, labelled } from '@shared/utils/labelled'
import type { Words } from '@shared/utils/wordsOf'

/** In the order in which an application passes through them. */
export const STAGES: readonly Labelled<FunnelStage>[] = [
  labelled('sent', () => t('Отправлено')),
  labelled('viewed', () => t('Просмотрено')),
  labelled('invited', () => t('Приглашение')),
  labelled('interview', () => t('Интервью')),
  labelled('offer', () => t('Оффер')),
  labelled('declined', () => t('Отказ')),
]

export const POSITIVE_STAGES: readonly FunnelStage[] = ['invited', 'interview', 'offer']
/** The stages in which a card offers to prepare for the interview. */
export const PREP_STAGES: readonly FunnelStage[] = ['invited', 'interview']

/**
 * The stages to which the user can move an application, with the values that the service stores. It stores null for
 * "sent".
 */
export const MOVE_TARGETS: readonly Labelled<FunnelOutcome | null>[] = STAGES.map(({ value }, index) =>
  labelled(value === 'sent' ? null : value, () => STAGES[index]?.label ?? ''),
)

export const stageLabel = (stage: FunnelStage) => STAGES.find(({ value }) => value === stage)?.label ?? ''

/** The period that the page shows. "m:2026-09" stands for a month. */
export type Period = 'all' | 'today' | '7d' | '30d' | `m:${string}`

export const PERIOD_FILTERS: readonly Labelled<Period>[] = [
  labelled('all', () => t('Всё время')),
  labelled('today', () => t('Сегодня')),
  labelled('7d', () => t('7 дней')),
  labelled('30d', () => t('30 дней')),
]
export const DAY_MS = 86_400_000
export const PERIOD_DAYS: Readonly<Partial<Record<Period, number>>> = { '7d': 7, '30d': 30 }
export const MONTH_RE = /^\d{4}-(0[1-9]|1[0-2])$/
export const FIRST_MONTH = '1970-01'

export const PLATFORM_FILTERS: readonly Labelled<PlatformKey | 'all'>[] = [
  labelled('all', () => t('Все площадки')),
  labelled('hh', () => PLATFORM_LABEL.hh),
  labelled('linkedin', () => PLATFORM_LABEL.linkedin),
  labelled('avito', () => PLATFORM_LABEL.avito),
]
export const PLATFORM_BADGE: Readonly<Record<string, string>> = PLATFORM_LABEL

/** Names of the counters that HH itself keeps for the user's applications. */
export const PLATFORM_STAGE_LABELS: Words = {
  all: () => t('Все'),
  invitation: () => t('Приглашение'),
  interview: () => t('Собеседование'),
  hired: () => t('Выход на работу'),
  awaiting: () => t('Ожидание'),
  discard: () => t('Отказ'),
}

const uncertain = () => t('Отправка не подтверждена — проверь в приложении')

/** States of a recruiter on LinkedIn, from found to answered. */
export const CONTACT_STATUS_RU: Words = {
  pending: () => t('На проверке'),
  confirmed: () => t('Одобрен'),
  skipped: () => t('Пропущен'),
  sent: () => t('Инвайт отправлен'),
  accepted: () => t('Принял инвайт'),
  followup_confirmed: () => t('Записка одобрена'),
  followup_sent: () => t('Ждём ответа'),
  bump_ready: () => t('Bump готов'),
  bump_confirmed: () => t('Bump одобрен'),
  followup_uncertain: uncertain,
  bump_uncertain: uncertain,
  done: () => t('Записка отправлена'),
  failed: () => t('Ошибка'),
  replied: () => t('Ответил'),
  withdrawn: () => t('Инвайт отозван'),
}
