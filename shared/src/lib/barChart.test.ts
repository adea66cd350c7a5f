/*
 * Checks the numbers behind the charts: the positions and paths of a trend line, the relative
 * heights of columns, and the daily counts of the last week in the user's time zone. Input that
 * can't be counted or drawn is covered as well.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { buildBarChart, buildTrendChart, lastSevenDays } from './barChart'

/**
 * Months from index `firstPartial` on have not ended; by default there are none. The cast lets
 * tests pass totals that are no numbers.
 */
const trend = (totals: unknown[], firstPartial = totals.length) =>
  buildTrendChart(
    totals.map((total, index) => ({
      month: `2026-0${index + 1}`,
      total: total as number,
      partial: index >= firstPartial,
    })),
  )

it('places months between the chart’s edges and marks the first of the highest', () => {
  const chart = trend([0, 7, 3.5, 7])
  expect(chart?.points.map(({ x, y, align, isPeak, label }) => [x, y, align, isPeak, label])).toEqual([
    [0, 90, 'start', false, 'янв'],
    [33.33, 10, 'center', true, 'фев'],
    [66.67, 50, 'center', false, 'мар'],
    [100, 10, 'end', false, 'апр'],
  ])
  // Zero lies at y 90 and the highest total at y 10, so 3.5 of 7 lies at 50. The middle grid line
  // is there too, but its value is shown as the whole number 4.
  expect(chart).toMatchObject({
    areaPath: 'M 0,90 L 33.33,10 L 66.67,50 L 100,10 L 100,90 L 0,90 Z',
    solidLinePath: 'M 0,90 L 33.33,10 L 66.67,50 L 100,10',
    dashedLinePath: '',
    gridLines: [
      { value: 0, y: 90 },
      { value: 4, y: 50 },
      { value: 7, y: 10 },
    ],
    hasPartial: false,
  })
})

// The dashed part starts at the last finished month, so both paths share the point `50,10`. With
// one finished month there is nothing solid to draw.
it.each([
  ['the last month', 2, 'M 0,50 L 50,10', 'M 50,10 L 100,90'],
  ['all but the first', 1, '', 'M 0,50 L 50,10 L 100,90'],
  ['all months', 0, '', 'M 0,50 L 50,10 L 100,90'],
])('dashes the line where %s has not ended', (_, firstPartial, solidLinePath, dashedLinePath) => {
  expect(trend([5, 10, 0], firstPartial)).toMatchObject({ solidLinePath, dashedLinePath, hasPartial: true })
})

it('draws what is no count as nothing, and no line through less than two months', () => {
  const empty = trend([-5, NaN, '12', null])
  expect(empty?.points.every(({ y, isPeak }) => y === 90 && !isPeak)).toBe(true)
  expect(empty?.gridLines.map(({ value }) => value)).toEqual([0, 0, 0])
  expect([trend([5]), trend([]), buildTrendChart(null), buildBarChart([]), buildBarChart(null)]).toEqual(
    Array(5).fill(null),
  )
})

it('measures columns by the highest', () => {
  const chart = buildBarChart([3, 9, -1, 9].map((count, index) => ({ name: `${index}`, count })))
  expect(chart?.bars.map(({ count, frac, isPeak }) => [count, frac, isPeak])).toEqual([
    [3, 0.33, false],
    [9, 1, true],
    [0, 0, false],
    [9, 1, false],
  ])
})

// Otherwise the time zone set below would leak into later tests.
afterEach(() => vi.unstubAllEnvs())

it('puts applications on the days of the user’s own clock', () => {
  vi.stubEnv('TZ', 'Europe/Moscow')
  // Already 00:30 on the 15th in Moscow, so the week runs from the 9th to the 15th and the 50 of
  // the 8th fall out.
  const now = new Date('2026-10-14T21:30:00Z')
  const counted = lastSevenDays(
    [
      { date: '2026-10-08', count: 50 },
      { date: '2026-10-12', count: 10, utc_hours: { 21: 4, '03': 2, 5: 0, noon: 9 } },
      { date: '2026-10-14', count: 1, utc_hours: { 21: 3 } },
    ],
    now,
  )
  expect(counted.map(({ date, count }) => [date, count])).toEqual([
    ['2026-10-09', 0],
    ['2026-10-10', 0],
    ['2026-10-11', 0],
    ['2026-10-12', 6],
    ['2026-10-13', 4],
    ['2026-10-14', 0],
    ['2026-10-15', 3],
  ])
})
