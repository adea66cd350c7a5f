/*
 * Pins down which model is shown as chosen and which one stands in for it while it doesn't work.
 * Both tables are plain input and output: `resolveModelSelection` runs over small catalogues made
 * of the sample models below, and `substituteModel` gets an answer about the model in use together
 * with the id on screen.
 */
import { expect, it } from 'vitest'
import { resolveModelSelection, substituteModel } from './modelPicker'

const a = { value: 'a', free: true }
const plain = { value: 'plain' }
const top = { value: 'top', maxTier: true, temporarilyUnavailable: true }
const top2 = { value: 'top2', maxTier: true }

it.each([
  ['a failing model stays chosen', 'top', [a, top], null, 'top'],
  ['a retired model gives way to the top-tier default', 'x', [a, top, top2], 'top2', 'top2'],
  ['or to another top-tier model', 'x', [a, top, top2], 'q', 'top'],
  ['or to a base model', 'x', [plain, a], null, 'a'],
  ['or to whatever there is', 'x', [plain], null, 'plain'],
  ['no choice means the default', null, [a, plain], 'plain', 'plain'],
  ['and never a top-tier model in its place', '', [top, plain, a], 'q', 'a'],
  ['an empty catalogue offers nothing', 'x', [], 'x', null],
])('%s', (_, stored, models, byDefault, expected) => {
  // One value serves as both defaults, and the stored id decides which is read: `maxDefault` for
  // an id that is gone, `implicitDefault` for none. With '' and 'q', 'q' isn't in the catalogue,
  // so the first free model 'a' wins although `top` comes first.
  expect(resolveModelSelection(stored, models, { maxDefault: byDefault, implicitDefault: byDefault })).toBe(
    expected,
  )
})

// The substitute counts only for the model on screen. With `selected` null the default 'a' is
// meant, so showing 'c' gives null.
it.each([
  [{ reason: 'unavailable', selected: null, default: 'a', effective: 'b' }, 'a', 'b'],
  [{ reason: 'unavailable', selected: null, default: 'a', effective: 'b' }, 'c', null],
  [{ reason: 'unavailable', selected: 'c', default: 'a', effective: 'b' }, 'c', 'b'],
  [{ reason: 'unavailable', selected: 'a', effective: '' }, 'a', null],
  [{ reason: 'retired', selected: 'a', effective: 'b' }, 'a', null],
  [{ reason: 'unavailable', effective: 'b' }, null, null],
])('%j shown as %s is written by %s', (effective, shown, expected) => {
  expect(substituteModel(effective, shown)).toBe(expected)
})
