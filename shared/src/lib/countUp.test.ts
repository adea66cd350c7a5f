/*
 * Checks that a number is read out of a text and others are written in the same format, then
 * drives the animation with a clock moved by hand.
 */
import { expect, it, vi } from 'vitest'
import { setInterfaceLanguage } from '@shared/i18n'
import { animateValue, parseStatValue } from './countUp'

// Here a comma starts the decimals and spaces separate thousands. In "1 2345" the number ends
// after "1 234", and the last 5 is kept as text behind it.
it.each([
  ['1\u00A0234\u00A0567 ₽', 1_234_567, '9\u00A0876 ₽'],
  ['~5 мин', 5, '~9876 мин'],
  ['12,5%', 12.5, '9876,0%'],
  ['3 из 10', 3, '9876 из 10'],
  ['12,345', 12.345, '9876,000'],
  ['-5', 5, '-9876'],
  ['1 2345', 1234, '9 8765'],
  ['$1\u202F000.50', 1000.5, '$9\u202F876.00'],
  [12.6, 12.6, '9876'],
])('reads %j as %s and writes other numbers the same way', (value, num, written) => {
  const read = parseStatValue(value)
  expect(read?.num).toBe(num)
  expect(read?.format(9876)).toBe(written)
})

it('takes the comma of an English number for what it is', () => {
  // With the Russian pattern "1,013" would be read as 1.013.
  setInterfaceLanguage('en')
  const read = parseStatValue('~1,013.5 ₽')
  expect(read?.num).toBe(1013.5)
  expect([195, 12_480].map((n) => read?.format(n))).toEqual(['~195.0 ₽', '~12,480.0 ₽'])
})

it.each(['—', '', null, NaN, Infinity])('finds no number in %s', (value) => {
  expect(parseStatValue(value)).toBeUndefined()
})

it('starts at once, ends exactly at its goal, and is silent once it is stopped', () => {
  let time = 0
  let draw = () => {}
  const clock = { now: () => time, nextFrame: (callback: () => void) => (draw = callback) }
  const onUpdate = vi.fn<(value: number) => void>()
  const onComplete = vi.fn()
  const run = () => animateValue({ from: 10, to: 110, duration: 100, onUpdate, onComplete }, clock)

  run()
  time = 50
  draw()
  time = 130
  draw()
  // Half the time gives 1 - 0.5³ = 0.875 of the way: 10 + 87.5. Past the end, progress stays at 1.
  expect(onUpdate.mock.calls).toEqual([[10], [97.5], [110]])
  expect(onComplete).toHaveBeenCalledOnce()

  run()()
  time = 500
  draw()
  // The fourth call is the immediate one of the second run; its cancelled frame adds none.
  expect(onUpdate).toHaveBeenCalledTimes(4)
  expect(onComplete).toHaveBeenCalledOnce()
})
