/*
 * Checks how a user's edits are merged into values that may have changed elsewhere meanwhile. Each
 * case gives the edits, the changes from elsewhere and the outcome, all as differences from one
 * common starting form.
 */
import { expect, it } from 'vitest'
import { withEdits } from './userEdits'

const BEFORE = {
  exclude_keywords: 'стажёр,junior',
  salary_min: 100 as number | null,
  filters: { work_format: 'REMOTE', area_codes: '1' },
  days: [0, 1],
  use_cover_letter: true,
  fixed_cover_letter: '',
}
type Values = typeof BEFORE

// In the word case "стажёр" goes because the user removed it, "курьер" stays because it was added
// elsewhere, and "продажи" is appended as the user's own addition. The two letter fields travel
// together: editing one also carries over the other as the user saw it.
it.each<[string, Partial<Values>, Partial<Values>, Partial<Values>]>([
  ['what was left alone is as it is now', {}, { salary_min: 300, days: [5] }, { salary_min: 300, days: [5] }],
  ['an edit wins', { salary_min: 200 }, { salary_min: 300 }, { salary_min: 200 }],
  ['an emptied value stays empty', { salary_min: null }, { salary_min: 300 }, { salary_min: null }],
  ['a typed text stays as typed', { exclude_keywords: 'стажёр, ' }, {}, { exclude_keywords: 'стажёр, ' }],
  [
    'words are added and removed one by one',
    { exclude_keywords: 'junior, продажи' },
    { exclude_keywords: 'стажёр,junior,курьер' },
    { exclude_keywords: 'junior,курьер,продажи' },
  ],
  [
    'the same goes for a record within the form',
    { filters: { work_format: 'REMOTE,HYBRID', area_codes: '1' } },
    { filters: { work_format: '', area_codes: '2' } },
    { filters: { work_format: 'HYBRID', area_codes: '2' } },
  ],
  [
    'a letter belongs to the choice of who writes it',
    { fixed_cover_letter: 'Здравствуйте' },
    { use_cover_letter: false },
    { fixed_cover_letter: 'Здравствуйте', use_cover_letter: true },
  ],
  [
    'and the choice to the letter',
    { use_cover_letter: false },
    { fixed_cover_letter: 'Здравствуйте' },
    { use_cover_letter: false, fixed_cover_letter: '' },
  ],
])('%s', (_, edits, changedElsewhere, expected) => {
  const present = { ...BEFORE, ...changedElsewhere }
  // The expected values are laid over the present ones, so a case names only what differs from
  // those. The spread is shallow, which is why `filters` is written out whole.
  expect(withEdits(present, BEFORE, { ...BEFORE, ...edits })).toEqual({ ...present, ...expected })
})
