/*
 * Searches, sorts, pages and counts the market's vacancies. One table says which values a vacancy
 * has for each list filter, and the facets reuse it, so a filter added there becomes a facet too.
 * A search combines the list filters, salary limits, employer and text, all of which must fit. The
 * functions keep no state and leave the arrays they are given unchanged.
 */
import { type MarketVacancy, RATES } from './Market'
import { readQuery } from './readQuery'

const MAX_PER_PAGE = 100

const normalize = (text: string) => text.trim().toLocaleLowerCase('ru')

/** What the vacancy has for each filter that takes a list of values; it fits when one of them is asked for. */
const LISTS: Record<string, (vacancy: MarketVacancy) => string[]> = {
  work_format: ({ shown }) => [shown.work_format],
  experience_level: ({ shown }) => [shown.experience_level],
  currency: ({ currencyCode }) => [currencyCode],
  upstream_source: ({ shown }) => [shown.upstream_source],
  country: ({ country }) => [country],
  city: ({ city }) => [city],
  role_category: ({ field }) => [field.role],
  stack: ({ shown }) => shown.tech_stack,
}

const FACETS: Record<string, (vacancy: MarketVacancy) => string[]> = {
  ...LISTS,
  tech_stack: ({ shown }) => shown.tech_stack,
  employer: ({ shown }) => [shown.company],
}
// The filter is called "stack" in a request, but its facet is "tech_stack". Without this the same
// counts would appear under both names. The spread made a copy, so the filter itself stays.
delete FACETS.stack

/** The highest amount that the employer names. */
const best = ({ shown }: MarketVacancy) => shown.salary_max ?? shown.salary_min ?? 0
/** For comparing vacancies in several currencies. */
export const inRoubles = (vacancy: MarketVacancy) => best(vacancy) * (RATES[vacancy.currencyCode] ?? 1)

function fitsText(query: string): (vacancy: MarketVacancy) => boolean {
  // A blank query needs its own case, since readQuery finds nothing when there are no words.
  if (!query.trim()) return () => true
  const test = readQuery(query)
  return ({ shown }) => {
    const text = normalize([shown.title, shown.company, ...shown.tech_stack, shown.description].join(' '))
    // A phrase must appear as it stands. Of loose words each must appear, in any order and also
    // inside longer words.
    return test((words, isPhrase) =>
      (isPhrase ? [words] : words.split(' ')).every((part) => text.includes(normalize(part))),
    )
  }
}

/** The vacancies that fit, in the order that was asked for. */
export function searchMarket(vacancies: MarketVacancy[], query: URLSearchParams): MarketVacancy[] {
  const lists = Object.entries(LISTS).flatMap(([key, valuesOf]) => {
    // Splitting an empty text yields one empty item; dropping it makes "city=" the same as no
    // filter.
    const wanted = (query.get(key) ?? '').split(',').map(normalize).filter(Boolean)
    return wanted.length ? [{ wanted, valuesOf }] : []
  })
  // The limits are compared with amounts in the vacancy's own currency; conversion to roubles
  // serves the sorting. A minimum of 0 keeps vacancies without a salary, but naming any maximum
  // drops them. A range of 150 000 – 250 000 fits a maximum of 200 000, as its lower end does.
  const least = Number(query.get('salary_min') ?? 0)
  const most = Number(query.get('salary_max') ?? Infinity)
  // An employer left out becomes an empty text, which every company's name includes.
  const employer = normalize(query.get('employer') ?? '')
  const fits = fitsText(query.get('q') ?? '')
  const found = vacancies.filter(
    (vacancy) =>
      lists.every(({ wanted, valuesOf }) =>
        valuesOf(vacancy).some((value) => wanted.includes(normalize(value))),
      ) &&
      (!least || best(vacancy) >= least) &&
      (most === Infinity || (best(vacancy) > 0 && (vacancy.shown.salary_min ?? 0) <= most)) &&
      normalize(vacancy.shown.company).includes(employer) &&
      fits(vacancy),
  )
  // The filter has made a new array, so sorting in place doesn't reorder the market's own.
  return query.get('sort_by') === 'salary' ? found.sort((a, b) => inRoubles(b) - inRoubles(a)) : found
}

export function pageOf<T>(items: T[], query: URLSearchParams): T[] {
  const size = Math.min(Number(query.get('per_page') ?? 20), MAX_PER_PAGE)
  const page = Number(query.get('page') ?? 1)
  // Pages count from 1: page 2 of 20 takes items 20 to 39. Past the end the page is empty.
  return items.slice((page - 1) * size, page * size)
}

/** How many vacancies have each value, the most frequent first. */
function count(vacancies: MarketVacancy[], valuesOf: (vacancy: MarketVacancy) => string[]) {
  const counts = new Map<string, number>()
  // A vacancy adds to the count of each of its values, so the counts of skills can sum to more
  // than the number of vacancies.
  for (const value of vacancies.flatMap(valuesOf)) if (value) counts.set(value, (counts.get(value) ?? 0) + 1)
  return [...counts].map(([value, count]) => ({ value, count })).sort((a, b) => b.count - a.count)
}

export function facetsOf(vacancies: MarketVacancy[], top: number) {
  return Object.fromEntries(
    Object.entries(FACETS).map(([key, valuesOf]) => [key, count(vacancies, valuesOf).slice(0, top)]),
  )
}

export function figuresOf(vacancies: MarketVacancy[], now: number) {
  // "Today" means the last 24 hours, not the calendar day.
  return {
    total_vacancies: vacancies.length,
    today_vacancies: vacancies.filter(({ from }) => now - from < 24 * 60 * 60 * 1000).length,
    active_channels: new Set(vacancies.map(({ channel }) => channel)).size,
    top_tech_stack: count(vacancies, ({ shown }) => shown.tech_stack)
      .slice(0, 12)
      .map(({ value: tech, count }) => ({ tech, count })),
  }
}
