/*
 * Runs one snapshot through the filters at a fixed time and compares the figures as the user reads
 * them. Its sent stage holds fewer cards than the server counts, so filtered figures become lower
 * limits, while invited ones stay exact.
 */
import { expect, it } from 'vitest'
import type { FunnelCard, FunnelSnapshot, FunnelStage } from '@shared/api'
import { countFunnel, figureText, type FunnelFilters, monthsOf } from './countFunnel'

const NOW = new Date(2026, 8, 10, 14).getTime()
/**
 * Takes months from 1 and local hours, so that day and month limits hold in whatever time zone the
 * tests run.
 */
const at = (month: number, day: number, hour = 12) => new Date(2026, month - 1, day, hour).toISOString()

let id = 0
const card = (applied_at: string, platform?: string): FunnelCard => ({
  id: ++id,
  vacancy_title: 'Аналитик',
  outcome: null,
  applied_at,
  platform,
})
const none = { sent: [], viewed: [], invited: [], interview: [], offer: [], declined: [] }
const cards: Record<FunnelStage, FunnelCard[]> = {
  ...none,
  sent: [card(at(9, 10, 1), ''), card(at(9, 9), 'linkedin'), card(at(9, 3, 15), 'hh'), card('')],
  invited: [card(at(8, 31, 23)), card(at(8, 1, 0), 'avito')],
}
/** The server counts twenty sent applications, but its answer contains only four of their cards. */
const snapshot: FunnelSnapshot = {
  cards,
  stages: { sent: 20, viewed: 0, invited: 2, interview: 0, offer: 0, declined: 0 },
}

// With "7d" the period begins on 3 September at 14:00: the card from 15:00 still counts, the
// undated one doesn't, which gives "≥3".
it.each<[Partial<FunnelFilters>, sent: string, invited: string, total: string, hh: string]>([
  [{}, '20', '2', '22', '≥4'],
  [{ period: 'today' }, '≥1', '0', '≥1', '≥1'],
  [{ period: '7d' }, '≥3', '0', '≥3', '≥2'],
  [{ period: 'm:2026-08' }, '—', '2', '≥2', '≥1'],
  [{ platform: 'hh' }, '≥3', '1', '≥4', '≥4'],
  [{ platform: 'avito', period: '30d' }, '—', '0', '—', '≥3'],
])('counts with %o', (filters, sent, invited, total, hh) => {
  const count = countFunnel(snapshot, { platform: 'all', period: 'all', ...filters }, NOW)
  const figures = [count.stages.sent, count.stages.invited, count.total, count.onPlatform('hh')]
  expect(figures.map(figureText)).toEqual([sent, invited, total, hh])
})

// The undated card adds no month, and August appears once despite its two cards.
it('offers the months of all cards, the newest first', () => {
  expect(monthsOf(snapshot)).toEqual(['2026-09', '2026-08'])
})
