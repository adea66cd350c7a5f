/*
 * Compares pairs of radar and account filters, some written differently but equal in meaning, and
 * checks that ignored filters don't count.
 */
import { expect, it } from 'vitest'
import { launchFiltersDiverged } from './launchFiltersDivergence'

// Only a lone 113 equals no area, so "113,40" differs from "40". Lists lose spaces, order and
// duplicates but keep their case. A threshold of 0 equals none, while false differs from a missing
// value.
it.each<[string, object, object, boolean]>([
  ['Russia by default', { area_codes: '' }, { area_codes: ' 113' }, false],
  ['another area', { area_codes: '113' }, { area_codes: '1' }, true],
  ['Russia beside another area', { area_codes: '113,40' }, { area_codes: '40' }, true],
  ['the same codes in another order', { experience: 'b,a' }, { experience: 'a, b,a' }, false],
  ['another case', { exclude_keywords: 'стажёр' }, { exclude_keywords: 'Стажёр' }, true],
  ['no threshold', { min_match_score: 0 }, {}, false],
  ['a threshold', { min_match_score: 70 }, { min_match_score: null }, true],
  ['a refused contract', { accept_temporary: false }, {}, true],
  ['an empty salary', { salary_min: '' }, { salary_min: null }, false],
  ['a filter that radars lack', { description_keywords: 'банк' }, {}, false],
])('compares what filters mean: %s', (_, radar, account, diverged) => {
  expect(launchFiltersDiverged(radar, account)).toBe(diverged)
})

it('leaves out what it is told to', () => {
  expect(launchFiltersDiverged({ min_match_score: 70 }, {}, { ignore: ['min_match_score'] })).toBe(false)
})
