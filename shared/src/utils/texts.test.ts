/*
 * Checks the helpers that turn values into short interface texts, together with the masking of
 * account names and the limiting of typed numbers. Each test expects to begin in Russian, and some
 * switch to English halfway. Language and clock are shared by the whole file, so both are put back
 * after each test, even a failed one.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { maskIdentifier } from '@shared/components/account/hh/maskIdentifier'
import { setInterfaceLanguage } from '@shared/i18n'
import { clampInt } from './clampInt'
import { formatMonthLabel, formatMonthLabelLong } from './formatMonthLabel'
import { formatSavedTime } from './formatSavedTime'
import { dateText, MOSCOW_TIME } from './localeText'
import { pluralRu } from './pluralRu'

afterEach(() => {
  setInterfaceLanguage('ru')
  vi.useRealTimers()
})

it('picks the form after a count', () => {
  const forms = (numbers: number[]) => numbers.map((n) => pluralRu(n, 'one', 'few', 'many'))
  // 111 ends in 1, but its last two digits are 11, so it takes `many`. 2.5 lies between 2 and 4
  // and takes `few`; 1.5 and NaN fit no range and take `many`.
  const oneFewMany = [
    [1, 21, 101, 1001, -1],
    [2, 3, 4, 22, 122, -3, 2.5],
    [0, 5, 11, 14, 20, 25, 111, 112, -11, 1.5, NaN],
  ]
  // The set reduces a row to its different forms, so a single wrong number adds a second entry.
  expect(oneFewMany.map((numbers) => [...new Set(forms(numbers))])).toEqual([['one'], ['few'], ['many']])
  setInterfaceLanguage('en')
  expect(forms([1, -1, 0, 2, 11, 21, 1.5])).toEqual(['one', 'one', 'many', 'many', 'many', 'many', 'many'])
})

it('names months in the interface language and leaves other texts alone', () => {
  // Months 13 and 00 pass the pattern but lead to indexes 12 and -1, where the table has no name.
  expect(['2026-05', '2026-13', '2026-00', '2026-05-01'].map(formatMonthLabel)).toEqual([
    'май',
    '2026-13',
    '2026-00',
    '2026-05-01',
  ])
  expect(formatMonthLabelLong('2026-12')).toBe('Декабрь 2026')
  setInterfaceLanguage('en')
  expect(formatMonthLabelLong('2026-12')).toBe('December 2026')
})

it.each([
  [undefined, ''],
  [' a@mail.ru ', 'a***@mail.ru'],
  ['ab@mail.ru', 'a***@mail.ru'],
  ['ivanov@mail.ru', 'iv***@mail.ru'],
  ['@mail.ru', '***@mail.ru'],
  ['+7 (912) 345-67-89', '+7 *** *** 67-89'],
  ['89123456789', '+7 *** *** 67-89'],
  ['+375 29 123-45-67', '+375 *** 45-67'],
  ['ivanov', '***ov'],
])('masks %j as %j', (raw, masked) => expect(maskIdentifier(raw)).toBe(masked))

// The fallback, 200, lies above the maximum, 100, so a fallback can't be mistaken for a limited
// value.
it.each([
  ['', 200],
  [null, 200],
  ['abc', 200],
  [Infinity, 200],
  ['  ', 1],
  [-0.5, 1],
  [7.9, 7],
  ['15', 15],
  [250, 100],
])('takes %j as %j', (typed, number) => expect(clampInt(typed, 1, 100, 200)).toBe(number))

// Moscow is three hours ahead of UTC: 21:30 on 5 March is already 6 March there, and 21:00 on 31
// December begins 2026, which needs no year. A minute earlier it is still 2025.
it.each([
  ['2026-03-05T06:30:00Z', 'dayAndTime', '5 мар., 09:30', 'Mar 5, 09:30'],
  ['2026-03-05T21:30:00Z', 'longDate', '6 марта 2026', 'March 6, 2026'],
  ['2026-03-05', 'longDay', '5 марта', 'March 5'],
  ['2026-03-45', 'date', '', ''],
  [null, 'date', '', ''],
  ['2025-12-31T20:59:00Z', 'dayAndTime', '31 дек. 2025, 23:59', 'Dec 31, 2025, 23:59'],
  ['2025-12-31T21:00:00Z', 'longDay', '1 января', 'January 1'],
  ['2027-01-01', 'digitsAndTime', '01.01.2027, 00:00', '01/01/2027, 00:00'],
] as const)('writes %j as %s in the interface language', (value, form, russian, english) => {
  // The short forms leave out the year only if it is the present one, so the clock must stand in
  // 2026.
  vi.setSystemTime('2026-06-01')
  expect(dateText(value, form, MOSCOW_TIME)).toBe(russian)
  setInterfaceLanguage('en')
  expect(dateText(value, form, MOSCOW_TIME)).toBe(english)
})

it('keeps the day of a date without a time in every time zone', () => {
  vi.setSystemTime('2026-06-01')
  // The date is read as midnight UTC, when it is still 4 March in New York.
  expect(dateText('2026-03-05', 'day', { timeZone: 'America/New_York' })).toBe('5 мар.')
})

it('tells the time that applications saved', () => {
  // At 3 minutes each, 19 make 57 minutes, 20 a full hour, and 30 make 1.5 hours, rounded up to 2.
  expect([undefined, -1, 0, 19, 20, 30].map(formatSavedTime)).toEqual([
    '0 мин',
    '0 мин',
    '0 мин',
    '~57 мин',
    '~1 ч',
    '~2 ч',
  ])
})
