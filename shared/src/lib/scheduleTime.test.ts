/*
 * Replaces the time zone offset of `Date` and checks the conversions between local time and UTC in
 * both directions, for the time as well as for the weekdays.
 */
import { expect, it, vi } from 'vitest'
import {
  dayShiftToUtc,
  localToUtcHM,
  localToUtcHourRounded,
  localToUtcWeekdays,
  utcToLocalHM,
  utcToLocalStr,
  utcToLocalWeekdays,
} from './scheduleTime'

/**
 * `getTimezoneOffset` has the opposite sign: UTC+3 gives -180. `|| 0` turns the -0 of zone 0 into
 * 0.
 */
const inZone = (hoursFromUtc: number) =>
  vi.spyOn(Date.prototype, 'getTimezoneOffset').mockReturnValue(-hoursFromUtc * 60 || 0)

// In UTC+3, 01:30 is 90 - 180 = -90 minutes, so 22:30 of the day before, and Monday (0) wraps to
// Sunday (6). Exactly 0 minutes, as at 03:00, stays on the same day.
it.each([
  // zone, local time and days, the same in UTC
  [0, '00:00', [2, 5], '00:00', [2, 5]],
  [3, '01:30', [0, 4], '22:30', [6, 3]],
  [3, '00:00', [0], '21:00', [6]],
  [3, '03:00', [0, 0], '00:00', [0, 0]],
  [-5, '21:00', [4, 6], '02:00', [5, 0]],
  [-5, '19:00', [6], '00:00', [0]],
  [-5, '18:59', [6], '23:59', [6]],
  [14, '09:05', [], '19:05', []],
])('UTC%d: %s on %j is %s on %j in UTC, and back', (zone, local, days, utc, utcDays) => {
  inZone(zone)
  const [hour = 0, minute] = local.split(':').map(Number)
  const [utcHour = 0, utcMinute] = utc.split(':').map(Number)
  expect(localToUtcHM(hour, minute)).toEqual({ hour: utcHour, minute: utcMinute })
  expect(localToUtcWeekdays(days, hour, minute)).toEqual(utcDays)
  expect(utcToLocalHM(utcHour, utcMinute)).toEqual({ hour, minute })
  expect(utcToLocalStr(utcHour, utcMinute)).toBe(local)
  expect(utcToLocalWeekdays(utcDays, utcHour, utcMinute)).toEqual(days)
})

// In UTC+5:30, 9 - 5.5 = 3.5 rounds to 4, while 2 - 5.5 = -3.5 rounds up to -3 and wraps to 21.
it.each([
  [3, 1, 22],
  [5.5, 9, 4],
  [5.5, 2, 21],
  [5.75, 9, 3],
  [-3.5, 20, 0],
  [-5, 23, 4],
])('UTC%d: the whole hour nearest to %d:00 is %d:00 in UTC', (zone, local, utc) => {
  inZone(zone)
  expect(localToUtcHourRounded(local)).toBe(utc)
})

it('hands out a list of its own, also when nothing moves', () => {
  inZone(0)
  const days = [1, 2]
  expect(localToUtcWeekdays(days, 12)).not.toBe(days)
  expect(dayShiftToUtc(23, 59)).toBe(0)
})
