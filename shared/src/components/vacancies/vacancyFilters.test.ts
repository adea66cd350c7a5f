/*
 * Checks what one set of filters turns into: the query to the index, the salary label, the chips
 * and the subscription with its name. Cases state only what differs from fresh filters, which
 * `set` fills in. The last test covers how a description is split into lines.
 */
import { expect, it } from 'vitest'
import { buildSubLabel, hasSubscribableFilters } from '@shared/lib/subscriptions'
import { vacancyFormats, vacancyLevels } from '@shared/lib/vacancyFormat'
import { descriptionLines } from './descriptionLines'
import {
  filterChips,
  freshFilters,
  moreFiltersCount,
  salaryLabel,
  searchQuery,
  subscriptionOf,
  type VacancyFilters,
} from './vacancyFilters'
import { roleLabels, sourceLabels } from './vacancyLabels'

const set = (changes: Partial<VacancyFilters>) => ({ ...freshFilters(), ...changes })

it.each<[Partial<VacancyFilters>, string]>([
  [{}, ''],
  [{ format: ['remote', 'hybrid'], skill: ['go', 'SQL'] }, '&work_format=remote%2Chybrid&stack=go%2CSQL'],
  [{ salaryMin: 1.005, salaryMax: 150 }, '&salary_min=1005&salary_max=150000'],
  [{ salaryMin: 0, salaryMax: -5, employer: '  ' }, ''],
])('asks for %o', (changes, expected) => {
  // Page, page size and order are sent even without filters. 1.005 × 1000 falls just short of 1005
  // in floating point, so the amount has to be rounded. Zero, negative and blank values are left
  // out.
  expect(searchQuery(set(changes), 2).toString()).toBe(`page=2&per_page=20&sort_by=created${expected}`)
})

// Codes are compared in upper case, so "usd" and "USD" count as one currency. Two different ones,
// or roubles, add no code, and a currency without a bound gives no label.
it.each<[Partial<VacancyFilters>, string]>([
  [{ salaryMin: 100, salaryMax: 200, currency: ['RUB'] }, '100–200к'],
  [{ salaryMin: 3, currency: ['usd', 'USD'] }, 'от 3к USD'],
  [{ salaryMax: 3, currency: ['USD', 'EUR'] }, 'до 3к'],
  [{ currency: ['USD'] }, ''],
])('names the salary of %o', (changes, label) => expect(salaryLabel(set(changes))).toBe(label))

it('has a chip for each value, which removes only that value', () => {
  const filters = set({
    query: 'react',
    format: ['remote', 'other'],
    role: ['qa'],
    city: ['Казань'],
    employer: ' Маяк ',
    sort: 'salary',
  })
  const chips = filterChips(filters)
  const labels = ['«react»', 'Удалённо', 'other', 'QA / тестирование', 'Казань', 'Маяк', 'По зарплате']
  expect(chips.map(({ label }) => label)).toEqual(labels)
  expect(chips[1]?.without).toEqual({ format: ['other'] })
  // Role, city and employer count; the query, the formats and the order don't.
  expect(moreFiltersCount(filters)).toBe(3)
  // Chips are built anew at each step, because `without` holds the list as it was when the chip
  // was made. Applying the first "other" chip after "remote" was removed would bring "remote"
  // back.
  expect(
    chips.reduce((rest, { key }) => {
      const chip = filterChips(rest).find((one) => one.key === key)
      return { ...rest, ...chip?.without }
    }, filters),
  ).toEqual(freshFilters())
})

// A single format or level is stored as a plain string and several as a list, while currencies,
// skills and sources stay lists even with one value. The order of results and a blank employer
// leave no trace.
it.each<[Partial<VacancyFilters>, object, string]>([
  [{ sort: 'salary', employer: ' ' }, {}, ''],
  [
    { query: 'данные', format: ['remote', 'hybrid'], level: ['junior'] },
    { q: 'данные', work_format: ['remote', 'hybrid'], experience_level: 'junior' },
    'данные · Удалённо, Гибрид · Junior',
  ],
  [
    { salaryMin: 150, currency: ['EUR', 'USD'], skill: ['go'], source: ['avito'] },
    { salary_min: 150_000, currency: ['EUR', 'USD'], tech_stack: ['go'], upstream_source: ['avito'] },
    'Авито · от 150к · Валютная · go',
  ],
])('subscribes to %o', (changes, filters, label) => {
  const subscription = subscriptionOf(set(changes))
  expect(subscription).toEqual(filters)
  // An empty expected label marks a subscription that holds no filters; it is then named as all
  // vacancies.
  expect(hasSubscribableFilters(subscription)).toBe(label !== '')
  const labels = { formats: vacancyFormats, levels: vacancyLevels, roles: roleLabels, sources: sourceLabels }
  expect(buildSubLabel(subscription, labels)).toBe(label || 'Все вакансии')
})

it('sets a description for reading without changing its words', () => {
  const text = 'Мы ищем <b>тебя</b>.\r\n\r\nУсловия:\n— офис;\n• чай\n\n- 5 дней'
  // `apart` is true for a line that follows a blank one, which is itself dropped. Tags stay as
  // literal text, and list marks are split off and kept as written.
  expect(descriptionLines(text)).toEqual([
    { kind: 'text', text: 'Мы ищем <b>тебя</b>.', apart: false },
    { kind: 'heading', text: 'Условия:', apart: true },
    { kind: 'item', mark: '—', text: 'офис;', apart: false },
    { kind: 'item', mark: '•', text: 'чай', apart: false },
    { kind: 'item', mark: '-', text: '5 дней', apart: true },
  ])
})
