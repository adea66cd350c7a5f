/*
 * Checks that a schedule survives the way to UTC and back in several time zones.
 */
import { expect, it, vi } from 'vitest'
import { parseWeekdays, toLocal, toUtc, weekdaysLabel } from './radarSchedule'

// The offset counts minutes from local time to UTC, so UTC+3 is -180. There, 1:30 on Monday (0) is
// 22:30 on Sunday (6) in UTC.
it.each([
  ['UTC+3, the same day', -180, '10:00', [0, 1, 2, 3, 4], '7:0', '0,1,2,3,4'],
  ['UTC+3, the day before', -180, '1:30', [0], '22:30', '6'],
  ['UTC-5, the next day', 300, '22:0', [4], '3:0', '5'],
  ['UTC+5:30, two days', -330, '3:0', [6, 0], '21:30', '5,6'],
  ['UTC+3, midnight', -180, '0:0', [], '21:0', null],
])('stores a schedule in UTC and reads it back: %s', (_, offset, time, days, utcTime, utcDays) => {
  vi.spyOn(Date.prototype, 'getTimezoneOffset').mockReturnValue(offset)
  const [hour = 0, minute = 0] = time.split(':').map(Number)
  const [run_hour, run_minute] = utcTime.split(':').map(Number)
  const stored = toUtc({ hour, minute, days })
  expect(stored).toEqual({ run_hour, run_minute, weekdays: utcDays })
  const shown = toLocal(stored)
  expect({ ...shown, days: shown.days.sort() }).toEqual({ hour, minute, days: [...days].sort() })
})

it('reads stored days, and names them', () => {
  // 7 is out of range, and the empty item at the end mustn't be read as 0, which `Number('')`
  // would give.
  expect(parseWeekdays('6, 0,7,x,')).toEqual([6, 0])
  expect([[], [4, 3, 2, 1, 0], [6, 0]].map(weekdaysLabel)).toEqual(['Ежедневно', 'Пн–Пт', 'Пн, Вс'])
})
