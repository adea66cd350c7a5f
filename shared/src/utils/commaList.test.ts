/*
 * Pins down how stored code lists are read and toggled, whether they arrive as text, as an array
 * or not at all.
 */
import { expect, it } from 'vitest'
import { csvToSet, toggleCsvValue } from './commaList'

it.each([
  [' B, A,,B ', ['B', 'A']],
  [
    ['B', ' A', 'B', ''],
    ['B', 'A'],
  ],
  [
    [5, 7],
    ['5', '7'],
  ],
  ['', []],
  [null, []],
  [undefined, []],
  [{}, []],
])('reads the codes of %j once each, in their order', (stored, codes) => {
  expect([...csvToSet(stored)]).toEqual(codes)
})

// Removal keeps the order of the rest, a new code goes last, and removing the only code leaves
// empty text.
it.each([
  ['HYBRID', 'REMOTE', 'HYBRID,REMOTE'],
  ['HYBRID, REMOTE', 'HYBRID', 'REMOTE'],
  ['REMOTE', 'REMOTE', ''],
  [['REMOTE', 'HYBRID'], 'ON_SITE', 'REMOTE,HYBRID,ON_SITE'],
  [null, 'REMOTE', 'REMOTE'],
])('toggles in %j the code %s', (stored, code, text) => {
  expect(toggleCsvValue(stored, code)).toBe(text)
})
