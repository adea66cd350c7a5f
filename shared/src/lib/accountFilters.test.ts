/*
 * Checks the round trip between saved filters, the form's values and the request body. Saved data
 * may be untidy, with arrays, nulls, stray spaces or wrong types, and must come out in one form
 * without losing a choice.
 */
import { expect, it } from 'vitest'
import { filtersPayload, freshFilters, readCoverLetter, readFilters } from './accountFilters'

const AI = { mode: 'ai', text: 'Черновик' } as const

it('reads saved filters so that a save sends back what was chosen', () => {
  const saved = {
    salary_min: 200_000,
    area_codes: '1,2',
    work_format: ['REMOTE', 'HYBRID'],
    experience: 'noExperience, moreThan6',
    industries: null,
    search_mode: '',
    // As an older client left it.
    strict_fallback: 'true' as unknown as boolean,
    min_match_score: 0,
    exclude_keywords: ' стажёр, ',
  }
  // `ai_relevance` stands for an unknown key: the form keeps it, but the payload names its keys
  // one by one and drops it. The 21 keys below are 19 filters and two for the letter.
  const filters = readFilters({ ...saved, ai_relevance: true })
  expect(filters).toMatchObject({ search_mode: 'strict', strict_fallback: false, industries: '' })
  const payload = filtersPayload(filters, AI)
  expect(payload).toMatchObject({
    salary_min: 200_000,
    area_codes: '1,2',
    work_format: 'REMOTE,HYBRID',
    experience: 'noExperience,moreThan6',
    exclude_keywords: ' стажёр, ',
    min_match_score: 0,
  })
  expect(payload).not.toHaveProperty('ai_relevance')
  expect(Object.keys(payload)).toHaveLength(21)
})

it('writes nothing chosen as the server expects it', () => {
  // A salary of 0 means no limit and becomes null, while a match score of 0 is a real threshold,
  // so only a missing score becomes -1.
  const cleared = { ...freshFilters(), salary_min: 0, search_mode: '', accept_temporary: undefined }
  expect(filtersPayload(cleared, AI)).toMatchObject({
    salary_min: null,
    search_mode: 'strict',
    accept_temporary: null,
    min_match_score: -1,
  })
  // Serializing drops keys whose value is undefined, as sending does.
  expect(JSON.parse(JSON.stringify(filtersPayload({}, AI)))).not.toHaveProperty('exclude_keywords')
})

// The last column is what comes back when it differs from what was chosen; undefined means the
// same. A fixed letter without text comes back as "ai".
it.each([
  ['off', 'Мой текст', { use_cover_letter: false, fixed_cover_letter: '' }, { mode: 'off', text: '' }],
  ['fixed', 'Мой текст', { use_cover_letter: true, fixed_cover_letter: 'Мой текст' }, undefined],
  ['fixed', '', { use_cover_letter: true, fixed_cover_letter: '' }, { mode: 'ai', text: '' }],
  ['ai', 'Мой текст', { use_cover_letter: true, fixed_cover_letter: '' }, { mode: 'ai', text: '' }],
] as const)('a letter that is "%s" with the text "%s" is saved and read back', (mode, text, sent, read) => {
  expect(filtersPayload(freshFilters(), { mode, text })).toMatchObject(sent)
  expect(readCoverLetter(sent)).toEqual(read ?? { mode, text })
})
