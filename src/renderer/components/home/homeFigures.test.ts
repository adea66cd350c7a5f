import { expect, it } from 'vitest'
import type { DashboardSummary, LimitsSummary } from '@shared/api'
import { funnelLine, limitLine, statsLine } from './homeFigures'

const spaces = (text: string) => text.replace(/\s/g, ' ')

it.each<[DashboardSummary | null, string]>([
  [
    { today: { total: 187 }, stats: { total: 1306, conversion: 6 } },
    'Сегодня: 187 · Всего: 1 306 · Успешных: 6%',
  ],
  [{ today: { total: 0 }, stats: { total: 0, conversion: 0 } }, 'Сегодня: 0 · Всего: 0'],
  [{ today: {}, stats: null }, 'Сегодня: 0 · Всего: 0'],
  [{ stats: { total: 5 } }, ''],
  [null, ''],
])('tells %j as "%s"', (dashboard, line) => {
  const figures = statsLine(dashboard).map(({ name, value }) => `${name}: ${spaces(value)}`)
  expect(figures.join(' · ')).toBe(line)
})

it('counts an invitation as viewed, and shows no funnel without applications', () => {
  const funnel = { sent: 10, viewed: 5, invited: 2, interview: 1, offer: 0, declined: 2 }
  expect(funnelLine({ funnel })).toEqual({
    text: 'Из 20: 8 просмотрели · 3 пригласили',
    viewed: 40,
    invited: 15,
  })
  for (const none of [null, {}, { funnel: null }, { funnel: { sent: 0 } }])
    expect(funnelLine(none)).toBeNull()
})

const day = { window_kind: 'calendar_day', window_hours: 24 }
it.each<[LimitsSummary | null, string | null, number | null | undefined]>([
  [
    {
      platforms: { linkedin: { ...day, used: 3, limit: 20 } },
      linkedin_governor: { daily_limit: 10, week: 1, weekly_limit: 50 },
    },
    '3 из 20 за сегодня прогрев: до 10 в день',
    15,
  ],
  [{ platforms: { linkedin: { ...day, used: 7, limit: null } } }, '7 за сегодня', null],
  [
    { platforms: { linkedin: { used: 2, limit: 200, window_kind: 'rolling', window_hours: 24 } } },
    '2 из 200 за 24 часа',
    1,
  ],
  // Another version of the service may send this.
  [{ platforms: { linkedin: {} as never } }, '0', null],
  [{ platforms: { hh: { ...day, used: 1, limit: 2 } } }, null, undefined],
  [{ platforms: null }, null, undefined],
  [null, null, undefined],
])('says of the limit %j: %s', (limits, text, percent) => {
  const line = limitLine(limits, 'linkedin')
  expect(line && [line.numbers, line.window, line.warmUp].filter(Boolean).join(' ')).toBe(text)
  expect(line?.percent).toBe(percent)
})
