import type { PlatformKey } from '@/lib/SidecarClient'
import type { DashboardSummary, LimitsSummary, PlatformLimit } from '@shared/api'
import { PLATFORM_LABEL } from '@shared/constants/platforms'
import { t } from '@shared/i18n'
import { numberText } from '@shared/utils/localeText'
import { rollingWindowHoursLabel } from '@shared/utils/rollingWindowHoursLabel'

/** The numbers of the home page, from answers of the service in which any field may be missing. */

const numberOf = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0)
const shown = (value: unknown) => numberText(numberOf(value))

/** Returns the applications of today and of all time, and how many got a positive reply. */
export function statsLine(dashboard: DashboardSummary | null): { name: string; value: string }[] {
  if (!dashboard?.today) return []
  const { today, stats } = dashboard
  const figures = [
    { name: t('Сегодня'), value: shown(today.total) },
    { name: t('Всего'), value: shown(stats?.total) },
  ]
  if (numberOf(stats?.total) > 0) figures.push({ name: t('Успешных'), value: `${shown(stats?.conversion)}%` })
  return figures
}

export interface FunnelLine {
  text: string
  /** Percentages of all applications. */
  viewed: number
  invited: number
}

/**
 * Returns how many applications were viewed and how many led to an invitation. An invitation counts as viewed too.
 */
export function funnelLine(dashboard: DashboardSummary | null): FunnelLine | null {
  const stages = dashboard?.funnel
  const invited = numberOf(stages?.invited) + numberOf(stages?.interview) + numberOf(stages?.offer)
  const viewed = numberOf(stages?.viewed) + invited
  const total = numberOf(stages?.sent) + viewed + numberOf(stages?.declined)
  if (total === 0) return null
  return {
    text: t('Из {p0}: {p1} просмотрели · {p2} пригласили', {
      p0: shown(total),
      p1: shown(viewed),
      p2: shown(invited),
    }),
    viewed: (viewed / total) * 100,
    invited: (invited / total) * 100,
  }
}

export interface LimitLine {
  label: string
  /** "3 из 20" */
  numbers: string
  /** "за сегодня" */
  window: string
  /** The text about the lower limit that LinkedIn accounts have in their first weeks. */
  warmUp: string
  /** Percentage of the limit that is spent; null without a limit. */
  percent: number | null
}

/** Returns how much of its limit a board has spent. */
export function limitLine(limits: LimitsSummary | null, platform: PlatformKey): LimitLine | null {
  const entry = limits?.platforms?.[platform]
  if (!entry) return null
  const { used, limit } = entry
  const warmUp = platform === 'linkedin' && limits.linkedin_governor?.daily_limit
  return {
    label: PLATFORM_LABEL[platform],
    numbers:
      typeof limit === 'number' ? t('{p0} из {p1}', { p0: shown(used), p1: shown(limit) }) : shown(used),
    window: limitWindowLabel(entry),
    warmUp: warmUp ? t('прогрев: до {p0} в день', { p0: warmUp }) : '',
    percent: typeof limit === 'number' ? (numberOf(used) / Math.max(limit, 1)) * 100 : null,
  }
}

function limitWindowLabel({ window_kind: kind, window_hours: hours }: PlatformLimit): string {
  if (kind === 'calendar_day') return t('за сегодня')
  return hours ? t('за {p0}', { p0: rollingWindowHoursLabel(hours) }) : ''
}
