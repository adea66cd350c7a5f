/*
 * Answers with statistics on the vacancies that fit a query within the last 30, 90 or 180 days.
 * The endpoint runs the shared market search, cuts the result to the period, and hands it to the
 * report, where one counting helper serves months, weekdays, skills and employers alike. Salaries
 * are first brought to roubles, so vacancies in different currencies can be ranked together. The
 * level of competition is added last, from the number found and the user's language.
 */
import { oneOf, optional, text } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import { type Market, type MarketVacancy, RATES } from './Market'
import { searchMarket } from './searchMarket'

const DAY_MS = 24 * 60 * 60 * 1000
const SOURCES = ['hh', 'telegram', 'sberrabota', 'vkteam', 'avito']
const TOP = 5
const WEEKDAYS = ['Вс', 'Пн', 'Вт', 'Ср', 'Чт', 'Пт', 'Сб']
const EXPERIENCE: Record<string, string> = {
  intern: 'Без опыта',
  junior: '1-3 года',
  middle: '1-3 года',
  senior: '3-6 лет',
  lead: '6+ лет',
}
const SCHEDULE: Record<string, string> = { remote: 'Удалённо', hybrid: 'Гибрид', office: 'Офис' }

/** How many vacancies have each value, the most frequent first. */
function count(values: (string | undefined)[]) {
  // Empty and undefined values are skipped, so a level or format without a label in the tables
  // above doesn't show up. Equal counts keep the order in which the values first appeared.
  const counts = new Map<string, number>()
  for (const value of values) if (value) counts.set(value, (counts.get(value) ?? 0) + 1)
  return [...counts].map(([name, count]) => ({ name, count })).sort((one, other) => other.count - one.count)
}

/** What a vacancy pays in roubles; 0 when it doesn't say. */
function payOf({ shown, currencyCode }: MarketVacancy): number {
  // With one end named, that end is the pay; with both, their middle: 200 000 and 260 000 give 230
  // 000. Dividing by at least 1 keeps a vacancy without a salary at 0 instead of NaN.
  const ends = [shown.salary_min, shown.salary_max].filter((amount) => amount !== null)
  const middle = ends.reduce((sum, amount) => sum + amount, 0) / (ends.length || 1)
  // A currency without a rate counts as roubles. Rounding to thousands turns anything below 500
  // into 0, which the report treats as unpaid.
  return Math.round((middle * (RATES[currencyCode] ?? 1)) / 1000) * 1000
}

function byMonth(found: MarketVacancy[], now: number) {
  // The year and month in UTC, as text whose alphabetical order is also the order in time. The
  // running month is marked as partial, and months without vacancies are absent.
  const current = new Date(now).toISOString().slice(0, 7)
  return count(found.map(({ from }) => new Date(from).toISOString().slice(0, 7)))
    .map(({ name: month, count: total }) => ({ month, total, partial: month === current }))
    .sort((one, other) => one.month.localeCompare(other.month))
}

/** The more vacancies there are, the fewer applicants each has. */
function competitionOf(perMonth: number, language: string | null): string {
  const words = language === 'en' ? ['Low', 'Medium', 'High'] : ['Низкая', 'Средняя', 'Высокая']
  // The limits themselves belong to the stiffer level: exactly 150 a month is medium, and exactly
  // 40 is high.
  return words[perMonth > 150 ? 0 : perMonth > 40 ? 1 : 2] ?? ''
}

function report(found: MarketVacancy[], now: number) {
  // Filtering makes a new array, so sorting it leaves the order of the vacancies passed in
  // untouched.
  const paying = found.filter((vacancy) => payOf(vacancy) > 0).sort((one, other) => payOf(other) - payOf(one))
  // Highest first, so the maximum is at the start and the minimum at the end. Of four amounts the
  // median is the one at index 2, the lower of the middle two. Without any, all three are null.
  const pay = paying.map(payOf)
  // getUTCDay counts from Sunday as 0, hence the order of the names. The answer lists Monday first
  // and fills in days without vacancies with 0.
  const days = count(found.map(({ from }) => WEEKDAYS[new Date(from).getUTCDay()]))
  return {
    total_found: found.length,
    with_salary_count: pay.length,
    salary_min: pay.at(-1) ?? null,
    salary_median: pay[Math.floor(pay.length / 2)] ?? null,
    salary_max: pay[0] ?? null,
    by_month: byMonth(found, now),
    best_days: [...WEEKDAYS.slice(1), 'Вс'].map(
      (name) => days.find((day) => day.name === name) ?? { name, count: 0 },
    ),
    source_distribution: count(found.map(({ shown }) => shown.upstream_source)),
    experience: count(found.map(({ shown }) => EXPERIENCE[shown.experience_level])),
    schedule: count(found.map(({ shown }) => SCHEDULE[shown.work_format])),
    top_skills: count(found.flatMap(({ shown }) => shown.tech_stack)).slice(0, TOP),
    top_employers: count(found.map(({ shown }) => shown.company)).slice(0, TOP),
    top_salary_vacancies: paying
      .filter(({ until }) => until > now)
      .slice(0, TOP)
      .map(({ shown, currencyCode }) => ({
        id: shown.id,
        title: shown.title,
        company: shown.company,
        upstream_source: shown.upstream_source,
        salary_min: shown.salary_min,
        salary_max: shown.salary_max,
        currency: currencyCode,
        source_url: shown.source_url,
      })),
  }
}

/** What the vacancies that fit a query have in common. */
export function marketReportEndpoints(market: Market, clock: Clock): Endpoint[] {
  return [
    endpoint('GET /market', {
      query: {
        query: text({ min: 1, max: 1000 }),
        sources: optional(text({ min: 1 })),
        days: optional(oneOf('30', '90', '180')),
      },
      answer: ({ query }, { settings }) => {
        const now = clock.now()
        const days = Number(query.days ?? 90)
        const search = new URLSearchParams({
          q: query.query,
          upstream_source: query.sources ?? SOURCES.join(','),
        })
        const found = searchMarket(market.published(), search).filter(
          ({ from }) => from >= now - days * DAY_MS,
        )
        // Scaled to 30 days so that periods compare: 450 vacancies in 90 days make 150 a month.
        const competition_level = competitionOf((found.length / days) * 30, settings.interface_language)
        return { stats: { ...report(found, now), competition_level } }
      },
    }),
  ]
}
