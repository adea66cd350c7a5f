/*
 * Checks how saved filters turn into chips, a score and a reach. The table lays changes over fresh
 * filters and compares the result with hand-computed sums, so a new weight or threshold shows up
 * here. The other tests cover the chips of a launch and the lookup from a key to its control.
 */
import { expect, it } from 'vitest'
import type { SavedFilters } from '@shared/api'
import { freshFilters } from '@shared/lib/accountFilters'
import {
  buildApplySettingsSummary,
  launchActiveFilterChips,
  resolveApplySettingTarget,
} from './applySettingsSummary'

const PRECISE = 'Режим: Точный, без расширения'

// Columns: changes, score, reach, primary target, labels. The last row is 3 for the strict mode, 1
// for the formats and 3 for the match score, 7 in all; `exclude_in_description` adds nothing
// without keywords.
it.each<[SavedFilters, number, string, string, string[]]>([
  [{}, 3, 'medium', 'search_mode', [PRECISE]],
  [{ strict_fallback: true }, 0, 'wide', 'search_mode', ['Режим: Точный + добор']],
  [{ search_mode: 'normal', strict_fallback: true }, 0, 'wide', 'search_mode', ['Режим: Обычный']],
  [{ search_mode: 'newer' }, 0, 'wide', 'search_mode', ['Режим: newer']],
  [
    { search_mode: 'normal', salary_min: 90, area_codes: '113,40' },
    2,
    'medium',
    'salary',
    ['Режим: Обычный', 'Зарплата от 90 ₽', 'Локация ограничена'],
  ],
  [
    { search_mode: 'wide', description_keywords: 'vue', exclude_keywords: 'php', area_codes: ' 113 ' },
    6,
    'narrow',
    'description',
    ['Режим: Широкий', 'Слова в описании', 'Исключения в названии'],
  ],
  [
    { work_format: ['REMOTE'], industries: [], accept_temporary: false },
    5,
    'narrow',
    'search_mode',
    [PRECISE, 'Только удалённая работа', 'Только трудовой договор'],
  ],
  [
    { min_match_score: 0, work_format: 'REMOTE,HYBRID', exclude_in_description: true },
    7,
    'narrow',
    'search_mode',
    [PRECISE, 'Формат работы', 'Совпадение от 0%'],
  ],
])('%j scores %i', (changes, score, reach, primaryTarget, labels) => {
  const summary = buildApplySettingsSummary({ ...freshFilters(), ...changes })
  expect(summary).toMatchObject({ score, reach, primaryTarget })
  expect(summary.chips.map(({ label }) => label)).toEqual(labels)
})

it('counts what judges vacancies apart, and leaves the ordinary mode out of a launch', () => {
  const filters = freshFilters()
  const summary = buildApplySettingsSummary(filters, 3, true)
  expect(summary.qualityActiveCount).toBe(2)
  expect(launchActiveFilterChips(summary, filters).map(({ key }) => key)).toEqual([
    'ai_relevance',
    'blacklist',
  ])
  // The filters passed here, not those behind the summary, decide whether the mode's chip stays.
  expect(launchActiveFilterChips(summary, { search_mode: 'wide' })).toHaveLength(3)
})

it.each([
  ['work_schedule', 'work_schedule'],
  ['schedule_types', 'work_schedule'],
  ['min_match_score', 'match_score'],
  ['constructor', 'search_mode'],
  ['', 'search_mode'],
])('"%s" leads to %s', (key, target) => {
  // "constructor" is inherited by every plain object, so it must not count as a known key.
  expect(resolveApplySettingTarget(key)).toBe(target)
})
