import { commaItems } from '../../../shared/src/utils/commaList'
import type { Filters } from '../settings/userSettings'
import type { MarketVacancy } from './Market'

/** A vacancy as HH's search shows it. */
export interface HhVacancy {
  id: string
  title: string
  url: string
  employer: string
  salary: string
  area: string
  snippet: string
}

const FORMATS: Record<string, string> = { office: 'ON_SITE', remote: 'REMOTE', hybrid: 'HYBRID' }
const EXPERIENCE: Record<string, string[]> = {
  intern: ['noExperience'],
  junior: ['noExperience', 'between1And3'],
  middle: ['between1And3', 'between3And6'],
  senior: ['between3And6', 'moreThan6'],
  lead: ['between3And6', 'moreThan6'],
}
const PLACES: Record<string, string> = {
  113: 'Россия',
  40: 'Казахстан',
  16: 'Беларусь',
  13: 'Армения',
  94: 'Сербия',
  1: 'Москва',
  2: 'Санкт-Петербург',
  3: 'Екатеринбург',
  4: 'Новосибирск',
  53: 'Краснодар',
  66: 'Нижний Новгород',
  78: 'Самара',
  88: 'Казань',
  160: 'Алматы',
  1002: 'Минск',
}

const lower = (text: string) => text.toLocaleLowerCase('ru')
/** Without their endings, so that "аналитика" finds "аналитик". */
const stemsOf = (query: string) =>
  (lower(query).match(/[\p{L}\d]+/gu) ?? []).map((word) => word.slice(0, Math.max(3, word.length - 2)))

function matchesQuery({ shown }: MarketVacancy, query: string, mode: string): boolean {
  const title = lower(shown.title)
  const all = lower([shown.title, ...shown.tech_stack, shown.description].join(' '))
  return query.split(/\sOR\s|,/).some((role) => {
    const stems = stemsOf(role)
    if (stems.length === 0) return false
    if (mode === 'wide') return stems.some((stem) => all.includes(stem))
    return mode === 'normal'
      ? stems.some((stem) => title.includes(stem))
      : stems.every((stem) => title.includes(stem))
  })
}

const isChosen = (choice: string, values: string[]) => {
  const codes = commaItems(choice)
  return codes.length === 0 || codes.some((code) => values.includes(code))
}

/** Like HH, it leaves out nothing that the employer hasn't stated, except when asked to. */
function passes(vacancy: MarketVacancy, filters: Filters): boolean {
  const { shown, country, city } = vacancy
  const salary = shown.salary_max ?? shown.salary_min
  const areas = commaItems(filters.area_codes).map((code) => PLACES[code])
  return (
    (salary === null
      ? !filters.only_with_salary
      : salary >= (filters.salary_min ?? 0) && (shown.salary_min ?? 0) <= (filters.salary_max ?? Infinity)) &&
    (areas.length === 0 || areas.includes(country) || areas.includes(city)) &&
    isChosen(filters.work_format, [FORMATS[shown.work_format] ?? '']) &&
    isChosen(filters.experience, EXPERIENCE[shown.experience_level] ?? commaItems(filters.experience)) &&
    !commaItems(filters.exclude_keywords).some((word) => lower(shown.title).includes(lower(word)))
  )
}

const amount = (value: number) => value.toLocaleString('ru')

function salaryOf({ shown: { salary_min: from, salary_max: to, currency } }: MarketVacancy): string {
  if (from && to)
    return from === to ? `${amount(from)} ${currency}` : `${amount(from)} – ${amount(to)} ${currency}`
  if (from) return `от ${amount(from)} ${currency}`
  return to ? `до ${amount(to)} ${currency}` : ''
}

/** HH marks the words that were found. */
function snippetOf({ shown, field }: MarketVacancy, query: string): string {
  const [stem] = stemsOf(query)
  const text = (shown.description || field.about[0] || '').replace(/\s+/g, ' ').slice(0, 420)
  return stem
    ? text.replace(new RegExp(`${stem}[\\p{L}]*`, 'giu'), (word) => `<highlighttext>${word}</highlighttext>`)
    : text
}

const hhId = ({ shown }: MarketVacancy) => String(100_000_000 + shown.id * 37)

/** Everything that HH finds, in its order. */
export function searchHh(vacancies: MarketVacancy[], query: string, filters: Filters): HhVacancy[] {
  return vacancies
    .filter((vacancy) => matchesQuery(vacancy, query, filters.search_mode) && passes(vacancy, filters))
    .map((vacancy) => ({
      id: hhId(vacancy),
      title: vacancy.shown.title,
      url: `https://hh.ru/vacancy/${hhId(vacancy)}`,
      employer: vacancy.shown.company || 'Компания не указана',
      salary: salaryOf(vacancy),
      area: vacancy.city,
      snippet: snippetOf(vacancy, query),
    }))
}
