import { MOSCOW_TIME } from '@shared/utils/localeText'

/** The earliest day that a report can be asked for. */
export const FIRST_DAY = '1970-01-01'

/** The date in Moscow at a moment, by default now, as "2026-05-31". */
export function moscowDay(moment: Date = new Date()): string {
  // Sweden writes dates this way.
  return moment.toLocaleDateString('sv-SE', { timeZone: MOSCOW_TIME.timeZone })
}

export function shiftDay(day: string, days: number): string {
  const noon = new Date(`${day}T12:00:00Z`)
  noon.setUTCDate(noon.getUTCDate() + days)
  return noon.toISOString().slice(0, 10)
}
