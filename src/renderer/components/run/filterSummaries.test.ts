/*
 * Checks the summary lines of the three boards and the count of excluded companies. Each table row
 * changes a few fields of a board's default filters, and its first row shows the text for defaults
 * alone.
 */
import { expect, it } from 'vitest'
import { DEFAULT_AVITO_FILTERS, DEFAULT_FILTERS, DEFAULT_LINKEDIN_FILTERS } from '@/stores/run'
import {
  avitoFiltersSummary,
  countCompanies,
  hhFiltersSummary,
  linkedinFiltersSummary,
} from './filterSummaries'

// A count of 0 leaves the companies out, while null says that the list didn't load. The blank item
// between two commas is dropped, and NEW, which has no label, appears as it is.
it.each([
  [{}, 0, 'Зарплата, опыт, формат, гео, слова'],
  [{ remote_only: true }, null, 'Удалённо · ЧС кабинета не загружен'],
  [
    { remote_only: true, work_format: ' HYBRID,,NEW', salary_min: 150_000 },
    2,
    'Гибрид/NEW · от 150 000 ₽ · исключено компаний: 2',
  ],
  [{ exclude_keywords: 'a, ,b', description_keywords: 'c\nd' }, 0, 'слова: 3'],
])('sums up the HH filters %j', (filters, companies, summary) => {
  const said = hhFiltersSummary({ ...DEFAULT_FILTERS, ...filters }, companies)
  // Number formatting may group digits with no-break spaces. Every whitespace character becomes a
  // plain space, so the expected texts can be typed normally.
  expect(said.replace(/\s/g, ' ')).toBe(summary)
})

it.each([
  [{}, 'Город, зарплата, формат, график, минус-слова'],
  [
    { city: 'Казань', schedule: 'a,b', employment: 'c', exclude_keywords: 'x' },
    'Казань · фильтры: 3 · минус-слова: 1',
  ],
])('sums up the Avito filters %j', (filters, summary) => {
  expect(avitoFiltersSummary({ ...DEFAULT_AVITO_FILTERS, ...filters })).toBe(summary)
})

// A minimum score of 0 still counts as a set filter, and an empty currency falls back to USD.
it.each([
  [{}, 'Фильтры не заданы'],
  [{ min_match_score: 0 }, 'соответствие от 0%'],
  [{ exclude_keywords: 'a\nb', exclude_in_description: true }, 'минус-слова: 2 (и в описании)'],
  [
    {
      location: ' Berlin ',
      work_format: 'REMOTE,HYBRID',
      date_posted: 'week',
      experience: '4,9',
      job_type: 'F',
    },
    'Berlin · Удалённо/Гибрид · за неделю · уровень: Senior/9 · занятость: Полная',
  ],
  [
    { salary_min: 900, salary_currency: '', only_with_salary: true, description_keywords: 'a,b' },
    'от 900 USD · только с зарплатой · описание: a, b',
  ],
])('sums up the LinkedIn filters %j', (filters, summary) => {
  expect(linkedinFiltersSummary({ ...DEFAULT_LINKEDIN_FILTERS, ...filters })).toBe(summary)
})

it('counts a company once, however its name is written', () => {
  // Both spellings of the first name give one key and the blank name gives none, so two companies
  // remain.
  expect(countCompanies(['Синий  Кит', ' '], ['синий кит ', 'Маяк'])).toBe(2)
})
