/*
 * Pins the threshold at three words, counted after trimming and splitting at any whitespace; a
 * single comma makes the answer false.
 */
import { expect, it } from 'vitest'
import { looksLikeUnseparatedList } from './excludeKeywords'

it.each([
  [undefined, false],
  ['   ', false],
  ['  стажёр   senior ', false],
  ['стажёр senior 1С', true],
  ['стажёр\tsenior\n1С', true],
  ['стажёр; senior; 1С', true],
  ['стажёр, senior junior lead', false],
])('%j looks like a list without commas: %s', (text, expected) => {
  expect(looksLikeUnseparatedList(text)).toBe(expected)
})
