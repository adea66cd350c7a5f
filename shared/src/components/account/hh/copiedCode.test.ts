import { expect, it } from 'vitest'
import { copiedCode } from './copiedCode'

it.each([
  ['12-34', '1234'],
  [' 123\u202f456\n', '123456'],
  ['Код: 1234. Никому его не говорите', '1234'],
  ['Код: 1234\n\n@hh.ru #1234', '1234'],
  ['hh.ru, [13.05.2025 14:30]\nКод 1234 10 минут', '1234'],
  ['Код для +7 (916) 123-45-67, ivan2024@mail.ru\n1234', '1234'],
  // Either could be the code.
  ['13 мая 2025 г. Код: 1234', ''],
  ['1234\n5678', ''],
  ['8 800 100 64 27', ''],
  ['2025-05-13', ''],
])('finds in "%s" the code "%s"', (text, code) => {
  expect(copiedCode(text)).toBe(code)
})
