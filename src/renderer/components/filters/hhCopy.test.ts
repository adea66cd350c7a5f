import { beforeAll, describe, expect, it } from 'vitest'
import type { LinkedInFilters } from '@/lib/SidecarClient'
import { DEFAULT_LINKEDIN_FILTERS } from '@/stores/run'
import type { ApplyConfig } from '@shared/api'
import { applyHhCopy, countAdded, readHhCopy } from './hhCopy'

const own = (fields: Partial<LinkedInFilters>): LinkedInFilters => ({
  ...DEFAULT_LINKEDIN_FILTERS,
  ...fields,
})

it('lets lists grow, replaces single values and leaves alone what HH lacks', () => {
  const filters = own({
    exclude_keywords: ' sales ,senior',
    blacklisted_companies: 'Acme, Inc.\nBeta',
    work_format: 'HYBRID,ON_SITE',
    exclude_in_description: true,
    location: 'Serbia',
  })
  const copy = readHhCopy({
    query_default: ' analyst ',
    filters: {
      exclude_keywords: 'Senior, lead',
      min_match_score: 72.5,
      salary_min: 150_000,
      work_format: ['REMOTE'],
      exclude_in_description: false,
    },
    blacklist: ['Acme', 'acme', 'Acme', ' ', 'beta', 5 as unknown as string],
  })
  expect(copy.blacklist).toEqual(['Acme', 'beta'])
  expect(countAdded(copy, filters)).toEqual({ exclude: 1, blacklist: 1, descriptionKeywords: 0 })

  applyHhCopy(copy, filters)
  expect(filters).toEqual(
    own({
      exclude_keywords: 'sales, senior, lead',
      blacklisted_companies: 'Acme, Inc.\nBeta\nAcme',
      work_format: 'REMOTE',
      exclude_in_description: true,
      location: 'Serbia',
      min_match_score: 73,
      salary_min: 1_800_000,
      salary_currency: 'RUB',
    }),
  )
  expect(countAdded(copy, filters)).toEqual({ exclude: 0, blacklist: 0, descriptionKeywords: 0 })
})

describe('an odd answer', () => {
  let untouched: LinkedInFilters
  beforeAll(() => {
    untouched = own({ exclude_keywords: 'sales', min_match_score: 40 })
  })

  it.each<[string, unknown]>([
    ['without filters', { query_default: 'analyst', filters: null, blacklist: 'Acme' }],
    ['with a list for them', { filters: ['REMOTE'], blacklist: null }],
    ['with members of other kinds', { filters: { salary_min: '5', min_match_score: NaN, work_format: 'X' } }],
  ])('%s changes nothing', (_case, config) => {
    const filters = { ...untouched }
    applyHhCopy(readHhCopy(config as ApplyConfig), filters)
    expect(filters).toEqual(untouched)
  })
})
