import type { FunnelCard, FunnelSnapshot, FunnelStage } from '@shared/api'
import type { PlatformKey } from '@shared/constants/platforms'
import { t } from '@shared/i18n'
import { numberText } from '@shared/utils/localeText'
import { DAY_MS, type Period, PERIOD_DAYS, POSITIVE_STAGES, STAGES } from './funnelStages'

export interface FunnelFilters {
  platform: PlatformKey | 'all'
  period: Period
}

/** A number of applications. With a filter it may come from only some of their cards; then it is a lower limit. */
export interface Figure {
  count: number
  atLeast: boolean
}

export function figureText({ count, atLeast }: Figure): string {
  if (!atLeast) return numberText(count)
  return count ? `≥${numberText(count)}` : '—'
}

/** The same for screen readers, which don't read a dash aloud. */
export const figureSpoken = (figure: Figure) =>
  figure.atLeast && !figure.count ? t('нет среди загруженных') : figureText(figure)

/** Returns the start and the end of a period, in the time zone of this computer. */
export function periodRange(period: Period, now: number): { since?: Date; until?: Date } {
  const days = PERIOD_DAYS[period]
  if (days) return { since: new Date(now - days * DAY_MS) }
  if (period === 'today') return { since: new Date(new Date(now).setHours(0, 0, 0, 0)) }
  if (!period.startsWith('m:')) return {}
  const [year = 0, month = 1] = period.slice(2).split('-').map(Number)
  return { since: new Date(year, month - 1), until: new Date(year, month) }
}

/** Applications without a job board, or with an unknown one, are from HH. */
const platformOf = ({ platform }: FunnelCard): PlatformKey =>
  platform === 'linkedin' || platform === 'avito' ? platform : 'hh'

function sum(figures: readonly Figure[]): Figure {
  return {
    count: figures.reduce((total, { count }) => total + count, 0),
    atLeast: figures.some(({ atLeast }) => atLeast),
  }
}

/**
 * Returns the cards that pass the filters, and how many applications each stage has. Without a filter the numbers come
 * from the server. With one they are counted from the cards, and because the server sends only some cards of a long
 * stage, they may be lower limits.
 */
export function countFunnel(
  snapshot: FunnelSnapshot | null,
  { platform, period }: FunnelFilters,
  now: number,
) {
  const isFiltered = platform !== 'all' || period !== 'all'
  const { since, until } = periodRange(period, now)
  const isInPeriod = ({ applied_at: at }: FunnelCard) => {
    if (period === 'all') return true
    const time = Date.parse(at ?? '')
    return time >= Number(since) && !(time >= Number(until ?? Infinity))
  }

  const all = {} as Record<FunnelStage, FunnelCard[]>
  const cards = {} as Record<FunnelStage, FunnelCard[]>
  const stages = {} as Record<FunnelStage, Figure>
  let isTruncated = false
  for (const { value: stage } of STAGES) {
    const known = snapshot?.cards[stage] ?? []
    const total = snapshot?.stages[stage] ?? 0
    all[stage] = known.filter(isInPeriod)
    cards[stage] = all[stage].filter((card) => platform === 'all' || platformOf(card) === platform)
    stages[stage] = isFiltered
      ? { count: cards[stage].length, atLeast: known.length < total }
      : { count: total, atLeast: false }
    isTruncated ||= known.length < total
  }

  const inPeriod = Object.values(all).flat()
  const total = STAGES.reduce((count, { value }) => count + (snapshot?.stages[value] ?? 0), 0)
  const onPlatform = (key: PlatformKey | 'all'): Figure => {
    if (key === 'all' && period === 'all') return { count: total, atLeast: false }
    const found = inPeriod.filter((card) => key === 'all' || platformOf(card) === key)
    return { count: found.length, atLeast: isTruncated }
  }

  return {
    isFiltered,
    /** At least one stage has more applications than the cards that the server sent. */
    isTruncated,
    cards,
    stages,
    /** The number of all applications, whatever the filters are. */
    unfiltered: total,
    total: sum(Object.values(stages)),
    positive: sum(POSITIVE_STAGES.map((stage) => stages[stage])),
    onPlatform,
  }
}

/** Returns the month of a date as "2026-09", in the time zone of this computer. */
export const monthOf = (date: Date): string =>
  `${date.getFullYear()}-${String(date.getMonth() + 1).padStart(2, '0')}`

/** Returns the months in which the cards' applications were sent, as "2026-09", the newest first. */
export function monthsOf(snapshot: FunnelSnapshot | null): string[] {
  const months = new Set<string>()
  for (const { applied_at: at } of Object.values(snapshot?.cards ?? {}).flat()) {
    const date = new Date(at ?? NaN)
    if (!Number.isNaN(date.getTime())) months.add(monthOf(date))
  }
  return [...months].sort().reverse()
}
