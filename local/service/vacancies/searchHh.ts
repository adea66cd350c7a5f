/*
 * Imitates a search on HH over the market's vacancies. The query is parsed once into a test, and a
 * vacancy stays when it fits both that test and every filter. What remains keeps its order and is
 * turned into texts for display: salary, address, and a snippet with the found word marked.
 */
import { HH_FILTERS, type HhFilters, lower } from './hhFilters'
import { type MarketVacancy, numberOnSite } from './Market'
import { readQuery } from './readQuery'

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

/** Without their endings, so that "аналитика" finds "аналитик". */
const stemsOf = (query: string) =>
  (lower(query).match(/[\p{L}\d]+/gu) ?? []).map((word) => word.slice(0, Math.max(3, word.length - 2)))

/** How many vacancies a query finds depends on the search mode: "strict", "normal", or "wide". */
export function fitsQuery(query: string, mode: unknown): (vacancy: MarketVacancy) => boolean {
  const test = readQuery(query)
  return ({ shown }) => {
    const title = lower(shown.title)
    const all = lower([shown.title, ...shown.tech_stack, shown.description].join(' '))
    return test((words, isPhrase) => {
      if (isPhrase) return (mode === 'wide' ? all : title).includes(lower(words))
      // "Аналитик данных" gives the stems "аналит" and "данн". The title "Аналитик 1С" has one of
      // them, so it fits in normal mode but not in strict.
      const stems = stemsOf(words)
      if (mode === 'wide') return stems.some((stem) => all.includes(stem))
      // Any mode other than "wide" and "normal" is strict. The check for length is needed because
      // every() is true for an empty list, as when the words hold no letter or digit.
      return mode === 'normal'
        ? stems.some((stem) => title.includes(stem))
        : stems.length > 0 && stems.every((stem) => title.includes(stem))
    })
  }
}

const amount = (value: number) => value.toLocaleString('ru')

function salaryOf({ shown: { salary_min: from, salary_max: to, currency } }: MarketVacancy): string {
  // Null and 0 both count as an end that isn't named.
  if (from && to)
    return from === to ? `${amount(from)} ${currency}` : `${amount(from)} – ${amount(to)} ${currency}`
  if (from) return `от ${amount(from)} ${currency}`
  return to ? `до ${amount(to)} ${currency}` : ''
}

/** HH marks the words that were found. */
function snippetOf({ shown, field }: MarketVacancy, query: string): string {
  const [stem] = stemsOf(query)
  // The text is cut before the marking, so a tag can't be cut in half.
  const text = (shown.description || field.about[0] || '').replace(/\s+/g, ' ').slice(0, 420)
  // Stems consist of letters and digits and need no escaping. The pattern runs on to the end of
  // the word, so "аналит" marks the whole of "аналитика".
  return stem
    ? text.replace(new RegExp(`${stem}[\\p{L}]*`, 'giu'), (word) => `<highlighttext>${word}</highlighttext>`)
    : text
}

const hhId = ({ shown }: MarketVacancy) => String(numberOnSite(shown.id))

/** Everything that HH finds, in its order. */
export function searchHh(vacancies: MarketVacancy[], query: string, filters: HhFilters): HhVacancy[] {
  const fits = fitsQuery(query, filters.search_mode)
  return vacancies
    .filter((vacancy) => fits(vacancy) && HH_FILTERS.every(({ passes }) => passes(vacancy, filters)))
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
