/*
 * Checks what is sent for a radar of either mode, how account filters are read, and how a refusal
 * is explained. One draft serves both modes, so the differences between the payloads come from the
 * mode alone.
 */
import { expect, it } from 'vitest'
import { accountFiltersModel, emptyFilters, isEmptyFilters } from './radarFilters'
import { mapError, type RadarDraft, radarPayload } from './radarRecord'

/**
 * The blank name, the empty days and the salary of 0 all have to go out as null.
 */
const DRAFT: RadarDraft = {
  mode: 'apply',
  name: ' ',
  query: ' бариста ',
  hour: 10,
  minute: 0,
  days: [],
  cap: 15,
  resume: 'https://hh.ru/resume/1',
  scheduled: false,
  filters: { ...emptyFilters(), salary_min: 0, exclude_keywords: ' ночь, стажёр ' },
}

it('sends what a radar that applies needs, and none of it for a selection', () => {
  const filters = { salary_min: null, exclude_keywords: 'ночь, стажёр', area_codes: null }
  const common = { query: 'бариста', name: null, weekdays: null, filters }
  expect(radarPayload(DRAFT)).toMatchObject({
    ...common,
    seed_mode: 'only_new',
    daily_apply_cap: 15,
    selected_resume_url: DRAFT.resume,
    schedule_enabled: false,
  })
  // The draft isn't scheduled, yet a selection is sent with its schedule on.
  const selection = radarPayload({ ...DRAFT, mode: 'notify' })
  expect(selection).toMatchObject({
    ...common,
    seed_mode: 'apply_current',
    selected_resume_url: null,
    schedule_enabled: true,
  })
  // `toMatchObject` ignores extra keys, so the absence of the cap needs its own check.
  expect(selection).not.toHaveProperty('daily_apply_cap')
})

it.each([
  [{ remote_only: true }, 'REMOTE'],
  [{ remote_only: true, work_format: 'HYBRID' }, 'HYBRID'],
  [{ work_format: ['HYBRID', 'REMOTE'] }, 'HYBRID,REMOTE'],
])('reads the work format of %j', (filters, format) => {
  expect(accountFiltersModel(filters).work_format).toBe(format)
})

it('knows filters that narrow nothing', () => {
  // An empty search mode falls back to the default one and so narrows nothing.
  expect(isEmptyFilters(accountFiltersModel({ salary_min: null, search_mode: '' }))).toBe(true)
  expect(isEmptyFilters(accountFiltersModel({ area_codes: '113' }))).toBe(false)
})

// A detail after the colon doesn't hide the code, and an unknown code gets the general text.
it.each([
  ['radar_limit', 'Максимум 10 запусков на аккаунт'],
  ['unsafe_resume_url: http://example.com', /^Не удалось распознать резюме\./],
  ['Internal Error', 'Не удалось сохранить запуск'],
])('explains the refusal "%s"', (code, text) => {
  expect(mapError(code)).toMatch(text)
})
