import { commaItems } from '../../../shared/src/utils/commaList'

interface VacancyCount {
  count: number
  /** Vacancies without an application. */
  fresh_count: number
  /** When `count` is 0: the filter that excludes the most. */
  culprit: { key: string; label: string; detail?: string } | null
}

type Filters = Record<string, unknown>

interface Narrowing {
  key: string
  label: string
  detail?: (filters: Filters) => string
  /** The share of vacancies that pass the filter, 0 to 1. */
  share: (filters: Filters) => number
}

const SHARES = {
  work_format: { ON_SITE: 0.6, REMOTE: 0.22, HYBRID: 0.14, FIELD_WORK: 0.04 },
  work_schedule_by_days: {
    FIVE_ON_TWO_OFF: 0.62,
    TWO_ON_TWO_OFF: 0.14,
    SIX_ON_ONE_OFF: 0.05,
    THREE_ON_THREE_OFF: 0.03,
    FLEXIBLE: 0.1,
    OTHER: 0.06,
  },
  experience: { noExperience: 0.12, between1And3: 0.42, between3And6: 0.34, moreThan6: 0.12 },
  area_codes: { 113: 1, 1: 0.42, 2: 0.14 },
  industries: {},
} satisfies Record<string, Record<string, number>>

const RARE_CHOICE = 0.03
/** The highest salary of all vacancies. */
const TOP_SALARY = 700_000

/** The share of vacancies that match any of the chosen codes. Without a choice all match. */
function chosenShare(filters: Filters, key: keyof typeof SHARES): number {
  const shares: Record<string, number> = SHARES[key]
  const codes = commaItems(filters[key])
  const sum = codes.reduce((total, code) => total + (shares[code] ?? RARE_CHOICE), 0)
  return codes.length ? Math.min(1, sum) : 1
}

const roubles = (value: unknown) => `${Number(value).toLocaleString('ru')} ₽`

const NARROWINGS: Narrowing[] = [
  {
    key: 'search_mode',
    label: 'Режим поиска',
    share: (filters) => ({ wide: 1, normal: 0.6 })[String(filters.search_mode)] ?? 0.3,
  },
  {
    key: 'salary_min',
    label: 'Зарплата',
    detail: ({ salary_min: from }) => `от ${roubles(from)}`,
    share: ({ salary_min: from }) => Math.max(0, 1 - Number(from ?? 0) / TOP_SALARY),
  },
  {
    key: 'salary_max',
    label: 'Зарплата',
    detail: ({ salary_max: to }) => `до ${roubles(to)}`,
    share: ({ salary_max: to }) => (to ? Math.min(1, Number(to) / TOP_SALARY) : 1),
  },
  {
    key: 'only_with_salary',
    label: 'Только с указанной зарплатой',
    share: (filters) => (filters.only_with_salary ? 0.5 : 1),
  },
  { key: 'area_codes', label: 'Регион', share: (filters) => chosenShare(filters, 'area_codes') },
  { key: 'experience', label: 'Опыт', share: (filters) => chosenShare(filters, 'experience') },
  {
    key: 'work_format',
    label: 'Формат работы',
    share: (filters) =>
      filters.remote_only && !filters.work_format
        ? SHARES.work_format.REMOTE
        : chosenShare(filters, 'work_format'),
  },
  {
    key: 'work_schedule_by_days',
    label: 'График работы',
    share: (filters) => chosenShare(filters, 'work_schedule_by_days'),
  },
  {
    key: 'accept_temporary',
    label: 'Оформление',
    share: ({ accept_temporary: civil }) => (civil === true ? 0.08 : civil === false ? 0.9 : 1),
  },
  {
    key: 'not_from_agency',
    label: 'Без кадровых агентств',
    share: (filters) => (filters.not_from_agency ? 0.85 : 1),
  },
  { key: 'industries', label: 'Отрасль компании', share: (filters) => chosenShare(filters, 'industries') },
  {
    key: 'description_keywords',
    label: 'Слова в описании',
    detail: (filters) => commaItems(filters.description_keywords).join(', '),
    // Long words are rarer than short ones.
    share: (filters) => {
      const words = commaItems(filters.description_keywords)
      return words.length
        ? Math.min(
            1,
            words.reduce((sum, word) => sum + 0.5 / word.length ** 1.5, 0),
          )
        : 1
    },
  },
  {
    key: 'exclude_keywords',
    label: 'Исключения',
    share: (filters) =>
      (filters.exclude_in_description ? 0.8 : 0.95) ** commaItems(filters.exclude_keywords).length,
  },
]

/** Returns the number of vacancies for a job title. Random letters find none. */
function roleVacancies(role: string): number {
  const words = role.toLowerCase().match(/[\p{L}\d]+/gu) ?? []
  if (!words.length || words.some((word) => /[^аеёиоуыэюяaeiouy\d]{6}/.test(word))) return 0
  const sum = [...words.join('')].reduce((total, letter) => (total * 31 + letter.charCodeAt(0)) % 9973, 7)
  return 900 + (sum % 5200)
}

/** Simulates a vacancy count: always the same for the same query and filters, and smaller with every filter. */
export function countVacancies(query: string, filters: Filters): VacancyCount {
  const found = query.split(/,|\sOR\s/).reduce((sum, role) => sum + roleVacancies(role), 0)
  const shares = NARROWINGS.map((narrowing) => ({ narrowing, share: narrowing.share(filters) }))
  const count = Math.floor(shares.reduce((left, { share }) => left * share, found))
  const [strongest] = shares.sort((a, b) => a.share - b.share)
  if (count || !found || !strongest) return { count, fresh_count: Math.round(count * 0.83), culprit: null }
  const { key, label, detail } = strongest.narrowing
  return { count, fresh_count: 0, culprit: { key, label, ...(detail && { detail: detail(filters) }) } }
}
