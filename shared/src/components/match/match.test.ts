/*
 * Checks how a match score and its skills are shown, and how the flat fields of a recommendation
 * become a match. The components are mounted with plain props, without a page around them.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { type MatchInfo, normalizeForMe, normalizeMatch } from '@shared/lib/matchInfo'
import MatchGaps from './MatchGaps.vue'
import MatchScore from './MatchScore.vue'

// 89.6 is shown as 90 and has the tone of a strong score. A negative score, a missing one and NaN
// are all shown as 0.
it.each([
  [87.5, '88', 'score-good'],
  [89.6, '90', 'score-strong'],
  [100.4, '100', 'score-strong'],
  [-3, '0', 'score-low'],
  [normalizeMatch({ score: null }).score, '0', 'score-low'],
  [NaN, '0', 'score-low'],
])('shows a score of %s as %s', (score, shown, tone) => {
  const tile = mount(MatchScore, { props: { score, size: 'sm' } })
  expect(tile.text()).toBe(`${shown}%`)
  expect(tile.classes()).toContain(tone)
  expect(tile.attributes('aria-label')).toContain(`— ${shown}%`)
})

const FITS = 'Уже подходит'
const LACKS = 'Что подтянуть'
const ALL = 'Ты подходишь под все ключевые требования'

// When `matched` is null, even a known gap stays hidden, whereas an empty list is an answer. A
// count without names mustn't be taken for a full fit.
it.each<[string, Partial<MatchInfo>, string[]]>([
  ['nothing when it isn’t known what fits', { matched: null, missing: ['dbt'] }, []],
  [
    'both lists',
    { matched: ['SQL'], missing: ['dbt', 'Go'], missingCount: 2 },
    [FITS, 'SQL', LACKS, 'dbt', 'Go'],
  ],
  ['that nothing is missing', { matched: [], missing: [] }, [ALL]],
  ['only what fits when the missing are just counted', { matched: ['SQL'], missingCount: 2 }, [FITS, 'SQL']],
])('tells %s', (_, info, shown) => {
  const match = { score: 50, reasoning: '', matched: null, missing: null, missingCount: 0, ...info }
  // One selector for headings, items and paragraphs gives them in document order, so the order is
  // checked as well.
  const texts = mount(MatchGaps, { props: { match } }).findAll('h4, li, p')
  expect(texts.map((element) => element.text())).toEqual(shown)
})

it('reads the match that a recommendation brings along', () => {
  const item = {
    ...{ id: 1, title: 'Аналитик', created_at: '', tech_stack: [] },
    recommendation_score: 81,
    recommendation_matched_skills: ['SQL'],
    recommendation_missing_count: 3,
  }
  // The item only counts the missing skills, so `missing` stays null and doesn't become an empty
  // list.
  expect(normalizeForMe(item)).toEqual({
    score: 81,
    reasoning: '',
    matched: ['SQL'],
    missing: null,
    missingCount: 3,
  })
})
