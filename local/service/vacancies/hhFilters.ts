/*
 * Decides whether a vacancy survives a user's search filters. Each entry of the table pairs a key
 * and a label with a test that gets the vacancy and the whole filter set, so a test can read a
 * second setting beside its own. The search on HH keeps a vacancy when every test passes, so the
 * order of the entries doesn't change what is found. Values arrive untyped: the tests split lists
 * with commaItems and convert numbers themselves, and an empty list restricts nothing.
 */
import { commaItems } from '../../../shared/src/utils/commaList'
import { isWithin } from '../settings/areas'
import type { MarketVacancy } from './Market'
import { inRoubles } from './searchMarket'

/** A user's filters, or those of a radar. A request for a count may send only some. */
export type HhFilters = Record<string, unknown>

export interface HhFilter {
  key: string
  label: string
  /** What the user has chosen, in words. */
  detail?: (filters: HhFilters) => string
  passes: (vacancy: MarketVacancy, filters: HhFilters) => boolean
}

const FORMATS: Record<string, string> = { office: 'ON_SITE', remote: 'REMOTE', hybrid: 'HYBRID' }
/**
 * The ranges overlap on purpose of the lookup: a junior vacancy is found under "noExperience" as
 * well as "between1And3", while an intern one is found under the former alone.
 */
const EXPERIENCE: Record<string, string[]> = {
  intern: ['noExperience'],
  junior: ['noExperience', 'between1And3'],
  middle: ['between1And3', 'between3And6'],
  senior: ['between3And6', 'moreThan6'],
  lead: ['between3And6', 'moreThan6'],
}
/**
 * The vacancy's id picks the schedule by remainder, so the repeated value covers half of all
 * remainders. Id 7 gives 7 % 6 = 1, five days on; id 9 gives 3, flexible. Adding or removing an
 * entry reassigns the schedules of existing vacancies.
 */
const SCHEDULES = [
  'FIVE_ON_TWO_OFF',
  'FIVE_ON_TWO_OFF',
  'FIVE_ON_TWO_OFF',
  'FLEXIBLE',
  'TWO_ON_TWO_OFF',
  'OTHER',
]
/** An industry's code leads to one of so many kinds of employers. */
const INDUSTRIES = 12

export const lower = (text: unknown) => (typeof text === 'string' ? text.toLocaleLowerCase('ru') : '')
const roubles = (value: unknown) => `${Number(value).toLocaleString('ru')} ₽`

/**
 * Nothing chosen lets everything through; otherwise one shared code is enough. An undefined value
 * matches no code.
 */
function isChosen(choice: unknown, values: (string | undefined)[]): boolean {
  const codes = commaItems(choice)
  return codes.length === 0 || codes.some((code) => values.includes(code))
}

/**
 * An empty word list gives false. The exclusion filter relies on that, while the description
 * filter has to check for an empty list first. Words also match inside longer ones.
 */
const hasWord = (text: string, words: unknown) =>
  commaItems(words).some((word) => lower(text).includes(lower(word)))

/** Like HH, they leave out nothing that the employer hasn't stated, except when asked to. */
export const HH_FILTERS: HhFilter[] = [
  {
    key: 'salary_min',
    label: 'Зарплата',
    detail: ({ salary_min: from }) => `от ${roubles(from)}`,
    // An unstated salary comes as 0, and Infinity in its place passes whatever the minimum is.
    passes: (vacancy, { salary_min: from }) => (inRoubles(vacancy) || Infinity) >= Number(from ?? 0),
  },
  {
    key: 'salary_max',
    label: 'Зарплата',
    detail: ({ salary_max: to }) => `до ${roubles(to)}`,
    // The lower end of the range is what counts: 180 000 – 260 000 passes a maximum of 200 000. An
    // empty or zero maximum means no limit.
    passes: ({ shown }, { salary_max: to }) => (shown.salary_min ?? 0) <= Number(to || Infinity),
  },
  {
    key: 'only_with_salary',
    label: 'Только с указанной зарплатой',
    passes: (vacancy, filters) => !filters.only_with_salary || inRoubles(vacancy) > 0,
  },
  {
    key: 'area_codes',
    label: 'Регион',
    passes: ({ city, country }, { area_codes: codes }) =>
      commaItems(codes).length === 0 ||
      commaItems(codes).some((code) => isWithin(city, code) || isWithin(country, code)),
  },
  {
    key: 'experience',
    label: 'Опыт',
    // A level that the table lacks falls back to the chosen codes themselves, so it passes.
    passes: ({ shown }, { experience }) =>
      isChosen(experience, EXPERIENCE[shown.experience_level] ?? commaItems(experience)),
  },
  {
    key: 'work_format',
    label: 'Формат работы',
    // An explicit choice of formats wins; remote_only matters when that choice is blank.
    passes: ({ shown }, { work_format: formats, remote_only: remote }) =>
      isChosen(formats || (remote ? 'REMOTE' : ''), [FORMATS[shown.work_format]]),
  },
  {
    key: 'work_schedule_by_days',
    label: 'График работы',
    passes: ({ shown }, { work_schedule_by_days: schedules }) =>
      isChosen(schedules, [SCHEDULES[shown.id % SCHEDULES.length]]),
  },
  {
    key: 'accept_temporary',
    label: 'Оформление',
    // This has three states: true keeps ids divisible by 11, false drops those divisible by 10,
    // and any other value keeps everything.
    passes: ({ shown }, { accept_temporary: civil }) =>
      civil === true ? shown.id % 11 === 0 : civil !== false || shown.id % 10 > 0,
  },
  {
    key: 'not_from_agency',
    label: 'Без кадровых агентств',
    passes: ({ shown }, filters) => !filters.not_from_agency || shown.id % 7 > 0,
  },
  {
    key: 'industries',
    label: 'Отрасль компании',
    // Codes and ids are compared by their remainder: code "19.5" becomes 19 and then 7, which fits
    // id 31. A code that isn't a number becomes NaN and fits nothing.
    passes: ({ shown }, { industries }) =>
      commaItems(industries).length === 0 ||
      commaItems(industries).some((code) => shown.id % INDUSTRIES === Math.floor(Number(code)) % INDUSTRIES),
  },
  {
    key: 'description_keywords',
    label: 'Слова в описании',
    detail: (filters) => commaItems(filters.description_keywords).join(', '),
    passes: ({ shown }, { description_keywords: words }) =>
      commaItems(words).length === 0 || hasWord(shown.description, words),
  },
  {
    key: 'exclude_keywords',
    label: 'Исключения',
    passes: ({ shown }, { exclude_keywords: words, exclude_in_description: everywhere }) =>
      !hasWord(everywhere ? `${shown.title} ${shown.description}` : shown.title, words),
  },
]
