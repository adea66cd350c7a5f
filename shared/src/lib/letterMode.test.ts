/*
 * An own letter is refused only when letters are on and it is blank; null means there is none.
 */
import { expect, it } from 'vitest'
import { fixedLetterEmptyError } from './letterMode'

it.each([
  [false, '', false],
  [true, null, false],
  [true, '   ', true],
  [true, ' а ', false],
])('letters on: %s, own letter "%s", refused: %s', (use_cover_letter, fixed_cover_letter, refused) => {
  expect(Boolean(fixedLetterEmptyError({ use_cover_letter, fixed_cover_letter }))).toBe(refused)
})
