import { t } from '@shared/i18n'
import type { SubscriptionFilters } from '@shared/lib/subscriptions'
import { vacancyFormats, vacancyLevels } from '@shared/lib/vacancyFormat'
import { labelOf, roleLabels, sourceLabels } from './vacancyLabels'

export const PER_PAGE = 20

/** What the user looks for in the public index. */
export interface VacancyFilters {
  /** The search in force, not the text that is being typed. */
  query: string
  format: string[]
  level: string[]
  /** In thousands, as typed. */
  salaryMin: number | null
  salaryMax: number | null
  role: string[]
  source: string[]
  country: string[]
  city: string[]
  currency: string[]
  skill: string[]
  employer: string
  sort: 'created' | 'salary'
}

/** The filters that hold several values. */
export type ListFilter = {
  [K in keyof VacancyFilters]: VacancyFilters[K] extends string[] ? K : never
}[keyof VacancyFilters]

export const freshFilters = (): VacancyFilters => ({
  query: '',
  format: [],
  level: [],
  salaryMin: null,
  salaryMax: null,
  role: [],
  source: [],
  country: [],
  city: [],
  currency: [],
  skill: [],
  employer: '',
  sort: 'created',
})

/** The amount that a bound in thousands stands for; undefined when it is no bound. */
export function salaryAmount(thousands: number | null): number | undefined {
  const amount = Math.round((thousands ?? 0) * 1000)
  return Number.isFinite(amount) && amount > 0 ? amount : undefined
}

/** The bounds in thousands, the lower one first: the user may still be typing them the wrong way round. */
export function salaryBounds({ salaryMin: min, salaryMax: max }: VacancyFilters) {
  return min !== null && max !== null && min > max ? { min: max, max: min } : { min, max }
}

/** The query of a page of the index. */
export function searchQuery(filters: VacancyFilters, page: number): URLSearchParams {
  const { min, max } = salaryBounds(filters)
  const values: Record<string, string | number | undefined> = {
    page,
    per_page: PER_PAGE,
    sort_by: filters.sort,
    q: filters.query,
    work_format: filters.format.join(','),
    experience_level: filters.level.join(','),
    salary_min: salaryAmount(min),
    salary_max: salaryAmount(max),
    currency: filters.currency.join(','),
    upstream_source: filters.source.join(','),
    country: filters.country.join(','),
    city: filters.city.join(','),
    role_category: filters.role.join(','),
    employer: filters.employer.trim(),
    stack: filters.skill.join(','),
  }
  const query = new URLSearchParams()
  for (const [key, value] of Object.entries(values)) if (value) query.set(key, String(value))
  return query
}

const oneOrList = ([first, ...others]: string[]) => (first && others.length > 0 ? [first, ...others] : first)

/** What a subscription to these filters holds. The order of the list is no filter. */
export function subscriptionOf(filters: VacancyFilters): SubscriptionFilters {
  const { min, max } = salaryBounds(filters)
  const list = (values: string[]) => (values.length > 0 ? [...values] : undefined)
  const all: { [K in keyof SubscriptionFilters]: SubscriptionFilters[K] | undefined } = {
    q: filters.query || undefined,
    work_format: oneOrList(filters.format),
    experience_level: oneOrList(filters.level),
    salary_min: salaryAmount(min),
    salary_max: salaryAmount(max),
    currency: list(filters.currency),
    upstream_source: list(filters.source),
    country: list(filters.country),
    city: list(filters.city),
    role_category: list(filters.role),
    employer: filters.employer.trim() || undefined,
    tech_stack: list(filters.skill),
  }
  return Object.fromEntries(Object.entries(all).filter(([, value]) => value !== undefined))
}

/** The code of the salary's currency when it isn't roubles. */
export function salaryCurrency({ currency }: VacancyFilters): string {
  const [only = '', ...others] = new Set(currency.map((code) => code.toUpperCase()))
  return others.length > 0 || ['RUB', 'RUR'].includes(only) ? '' : only
}

/** "100–200к", "от 3к USD"; an empty text without a bound. */
export function salaryLabel(filters: VacancyFilters): string {
  const { min: p0, max: p1 } = salaryBounds(filters)
  const range =
    p0 !== null && p1 !== null
      ? t('{p0}–{p1}к', { p0, p1 })
      : p0 !== null
        ? t('от {p0}к', { p0 })
        : p1 !== null && t('до {p0}к', { p0: p1 })
  return range ? `${range} ${salaryCurrency(filters)}`.trim() : ''
}

export const sortLabel = ({ sort }: VacancyFilters): string =>
  sort === 'salary' ? t('По зарплате') : t('Новые')

/** How many filters are set that have no button of their own above the list. */
export const moreFiltersCount = (filters: VacancyFilters): number =>
  [filters.source, filters.role, filters.country, filters.city, filters.currency, filters.skill].flat()
    .length + (filters.employer.trim() ? 1 : 0)

interface FilterChip {
  key: string
  label: string
  /** The filters without this one. */
  without: Partial<VacancyFilters>
}

/** One chip for each value in force. */
export function filterChips(filters: VacancyFilters): FilterChip[] {
  const chips = (
    key: ListFilter,
    prefix: string,
    label: (value: string) => string = (value) => value,
  ): FilterChip[] =>
    filters[key].map((value) => ({
      key: `${prefix}:${value}`,
      label: label(value),
      without: { [key]: filters[key].filter((other) => other !== value) },
    }))
  const chip = (key: string, label: string, without: Partial<VacancyFilters>): FilterChip[] =>
    label ? [{ key, label, without }] : []
  return [
    ...chip('q', filters.query && `«${filters.query}»`, { query: '' }),
    ...chips('format', 'fmt', (value) => labelOf(vacancyFormats, value)),
    ...chips('level', 'lvl', (value) => labelOf(vacancyLevels, value)),
    ...chip('salary', salaryLabel(filters), { salaryMin: null, salaryMax: null }),
    ...chips('role', 'role', (value) => labelOf(roleLabels, value)),
    ...chips('source', 'src', (value) => labelOf(sourceLabels, value)),
    ...chips('country', 'c'),
    ...chips('city', 'ci'),
    ...chips('currency', 'cur'),
    ...chips('skill', 'st'),
    ...chip('emp', filters.employer.trim(), { employer: '' }),
    ...chip('sort', filters.sort === 'salary' ? sortLabel(filters) : '', { sort: 'created' }),
  ]
}
