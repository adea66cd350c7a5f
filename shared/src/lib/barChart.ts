import type { DailyActivityPoint, MonthTotal, NamedCount } from '@shared/api'
import { formatMonthLabel } from '@shared/utils/formatMonthLabel'

/**
 * Turns counts of the service into what the charts draw. Coordinates of a trend go from 0 to 100, with the origin at the
 * top left; the chart stretches them to its own size.
 */

const TOP_Y = 10
const BASELINE_Y = 90
const DAY_MS = 86_400_000

export interface TrendPoint {
  /** "2026-05" */
  month: string
  /** Its short name. */
  label: string
  total: number
  /** The month has not ended yet. */
  partial: boolean
  isPeak: boolean
  x: number
  y: number
  /** How to align the texts to the point, so that the outer ones stay inside the chart. */
  align: 'start' | 'center' | 'end'
}

export interface TrendChart {
  points: TrendPoint[]
  areaPath: string
  /** The line over the completed months; empty for less than two. */
  solidLinePath: string
  /** The rest of the line; empty when all months are completed. */
  dashedLinePath: string
  gridLines: { value: number; y: number }[]
  max: number
  topY: number
  baselineY: number
  hasPartial: boolean
}

export interface BarEntry extends NamedCount {
  /** Its height relative to the highest bar, from 0 to 1. */
  frac: number
  isPeak: boolean
}

export interface BarChartData {
  bars: BarEntry[]
  max: number
}

const cleaned = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : 0
const rounded = (value: number) => Math.round(value * 100) / 100
/** Index of the first highest count, or -1 when all are 0. */
const peakOf = (counts: readonly number[], max: number) => (max > 0 ? counts.indexOf(max) : -1)

const lineThrough = (points: readonly TrendPoint[]) =>
  `M ${points.map(({ x, y }) => `${x},${y}`).join(' L ')}`

/** Returns null for less than two months. */
export function buildTrendChart(months: readonly MonthTotal[] | null | undefined): TrendChart | null {
  if (!months || months.length < 2) return null
  const totals = months.map(({ total }) => cleaned(total))
  const max = Math.max(...totals)
  const peak = peakOf(totals, max)
  const last = months.length - 1
  const yOf = (share: number) => BASELINE_Y - share * (BASELINE_Y - TOP_Y)

  const points = months.map(({ month, partial }, index): TrendPoint => {
    const total = totals[index] ?? 0
    return {
      month,
      label: formatMonthLabel(month),
      total,
      partial: Boolean(partial),
      isPeak: index === peak,
      x: rounded((index / last) * 100),
      y: rounded(yOf(total / (max || 1))),
      align: index === 0 ? 'start' : index === last ? 'end' : 'center',
    }
  })
  const firstPartial = points.findIndex(({ partial }) => partial)
  const hasPartial = firstPartial >= 0
  const solid = hasPartial ? points.slice(0, firstPartial) : points
  // Starts at the end of the solid line, so that the two meet.
  const dashed = hasPartial ? points.slice(Math.max(0, firstPartial - 1)) : []

  return {
    points,
    areaPath: `${lineThrough(points)} L 100,${BASELINE_Y} L 0,${BASELINE_Y} Z`,
    solidLinePath: solid.length > 1 ? lineThrough(solid) : '',
    dashedLinePath: dashed.length > 1 ? lineThrough(dashed) : '',
    gridLines: [0, 0.5, 1].map((share) => ({ value: Math.round(max * share), y: yOf(share) })),
    max,
    topY: TOP_Y,
    baselineY: BASELINE_Y,
    hasPartial,
  }
}

export function buildBarChart(items: readonly NamedCount[] | null | undefined): BarChartData | null {
  if (!items?.length) return null
  const counts = items.map(({ count }) => cleaned(count))
  const max = Math.max(...counts)
  const peak = peakOf(counts, max)
  const bars = items.map(({ name }, index): BarEntry => {
    const count = counts[index] ?? 0
    return { name, count, frac: rounded(count / (max || 1)), isPeak: index === peak }
  })
  return { bars, max }
}

/** The date in the user's time zone, as "2026-05-31". */
function localDay(moment: Date): string {
  const local = new Date(moment.getTime() - moment.getTimezoneOffset() * 60_000)
  return local.toISOString().slice(0, 10)
}

/**
 * Counts for the last seven days, including today, in the user's time zone. The service counts by UTC day, with the
 * hours where it knows them; a count without an hour stays on its UTC day.
 */
export function lastSevenDays(
  points: readonly DailyActivityPoint[],
  now = new Date(),
): { date: string; count: number }[] {
  const counts = new Map<string, number>()
  const add = (day: string, count: number) => counts.set(day, (counts.get(day) ?? 0) + count)

  for (const { date, count, utc_hours } of points) {
    let rest = count
    for (const [hour, ofHour] of Object.entries(utc_hours ?? {})) {
      const moment = new Date(`${date}T${hour.padStart(2, '0')}:00:00Z`)
      if (Number.isNaN(moment.getTime()) || !(ofHour > 0)) continue
      add(localDay(moment), ofHour)
      rest -= ofHour
    }
    if (rest > 0) add(date, rest)
  }

  const today = Date.parse(localDay(now))
  return [6, 5, 4, 3, 2, 1, 0].map((daysAgo) => {
    const date = new Date(today - daysAgo * DAY_MS).toISOString().slice(0, 10)
    return { date, count: counts.get(date) ?? 0 }
  })
}
