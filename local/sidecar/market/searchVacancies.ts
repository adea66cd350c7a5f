/*
 * Makes up a board's vacancies from a hash of the board, the query and an index, so a repeated
 * search gives the same list without storing anything. searchVacancies generates the full number
 * and then drops those that don't fit the filters. vacancyAt takes each property from its own
 * bytes of the digest: 0 to 3 for the id, 4 to 9 for single choices, and 10 to 12 for the salary.
 * Only the demand depends on the index alone.
 */
import { createHash } from 'node:crypto'
import type { Board } from '../state/UserState'
import { FOREIGN_EMPLOYERS, RUSSIAN_EMPLOYERS } from './employers'
import type { Demand, Salary, Vacancy } from './Vacancy'

/** How many vacancies every query finds, before filters. */
const FOUND = 260

const ADDRESS: Record<Board, (id: number) => string> = {
  hh: (id) => `https://hh.ru/vacancy/${id}`,
  linkedin: (id) => `https://www.linkedin.com/jobs/view/${id}/`,
  avito: (id) => `https://www.avito.ru/vakansii/${id}`,
}

const ENDINGS: Record<Board, string[]> = {
  hh: [
    '',
    ', удалённо',
    ' в команду развития',
    '',
    ' (полный день)',
    ' в новый проект',
    ', проектная работа',
  ],
  linkedin: ['', ' (Remote, EMEA)', '', ' — Growth Team', ' (Hybrid)', ', Platform', ''],
  avito: ['', ', график 2/2', ', подработка', '', ' (вахта)', ' рядом с домом', ''],
}

/** Place and working format. Remote work has no `area`. */
interface Terms {
  text: string
  format: string
  area?: string
}

/**
 * The format codes are matched exactly and differ by board: work on site is ON_SITE on hh and
 * LinkedIn, but OFFICE on Avito.
 */
const TERMS: Record<Board, Terms[]> = {
  hh: [
    { text: 'Удалённо · полный день', format: 'REMOTE' },
    { text: 'Москва · гибрид', format: 'HYBRID', area: '1' },
    { text: 'Санкт-Петербург · офис · 5/2', format: 'ON_SITE', area: '2' },
    { text: 'Казань · 1–3 года опыта', format: 'ON_SITE', area: '88' },
  ],
  linkedin: [
    { text: 'Remote · Full-time', format: 'REMOTE' },
    { text: 'Berlin, Germany · Hybrid', format: 'HYBRID' },
    { text: 'Lisbon, Portugal · On-site', format: 'ON_SITE' },
    { text: 'Remote · Contract', format: 'REMOTE' },
  ],
  avito: [
    { text: 'Москва · сменный график', format: 'OFFICE' },
    { text: 'Екатеринбург · полный день', format: 'OFFICE' },
    { text: 'Удалённо · гибкий график', format: 'REMOTE' },
  ],
}

const RUSSIA = '113'

/** Which vacancies have a demand: those whose index divided by `every` leaves `at`. The first match counts. */
const DEMANDS: Record<Board, [every: number, at: number, demand: Demand][]> = {
  hh: [
    [9, 4, 'letter'],
    [8, 6, 'questionnaire'],
  ],
  linkedin: [
    [6, 2, 'question'],
    [7, 4, 'external'],
    [11, 6, 'resume'],
    [13, 8, 'strange_form'],
    [41, 33, 'no_confirmation'],
  ],
  avito: [],
}

const ATS = ['workday', 'greenhouse', 'lever'] as const

/**
 * Splits a filter such as 1,2 into its codes without trimming them. Anything but a filled string
 * gives an empty list, which means no filter.
 */
const codes = (text: unknown) => (typeof text === 'string' && text ? text.split(',') : [])

/** Returns a board's vacancies for a query, always the same ones. Only filters for place and format apply here. */
export function searchVacancies(
  board: Board,
  query: string,
  filters: Record<string, unknown> = {},
): Vacancy[] {
  const formats = codes(filters.work_format)
  const areas = codes(filters.area_codes)
  // Terms without an area pass any area filter, which covers remote work on hh and everything on
  // LinkedIn and Avito. The code for the whole country lets every area pass.
  const fits = ({ format, area }: Terms) =>
    (formats.length === 0 || formats.includes(format)) &&
    (areas.length === 0 || !area || areas.includes(area) || areas.includes(RUSSIA))
  // Filtering comes last, so a filter shortens the list but never changes a vacancy or its id. The
  // terms are reduced to their text on the way out.
  return Array.from({ length: FOUND }, (_, index) => vacancyAt(board, query, index)).flatMap(
    ({ terms, ...vacancy }) => (fits(terms) ? [{ ...vacancy, terms: terms.text }] : []),
  )
}

function vacancyAt(board: Board, query: string, index: number): Omit<Vacancy, 'terms'> & { terms: Terms } {
  // The query is hashed in lower case, so SQL and sql find the same ids, though the titles keep
  // the query's own spelling.
  const hash = createHash('sha256').update(`${board}\n${query.toLowerCase()}\n${index}`).digest()
  // The byte modulo the list's length picks the entry, so adding or removing an entry changes what
  // existing queries return.
  const pick = <T>(list: readonly T[], byte: number): T => list[(hash[byte] ?? 0) % list.length] as T
  const id = 4_000_000_000 + (hash.readUInt32BE(0) % 99_999_999)
  const employers = board === 'linkedin' ? FOREIGN_EMPLOYERS : RUSSIAN_EMPLOYERS
  const terms = pick(TERMS[board], 6)
  const title = query.charAt(0).toUpperCase() + query.slice(1) + pick(ENDINGS[board], 4)
  // On hh, index 22 matches both rules, as 22 % 9 is 4 and 22 % 8 is 6. The letter comes first in
  // the list and wins.
  const demand = DEMANDS[board].find(([every, at]) => index % every === at)?.[2] ?? null
  return {
    vid: String(id),
    board,
    title,
    employer: pick(employers, 5),
    url: ADDRESS[board](id),
    salary: salaryOf(board, hash),
    description: `${title}. ${terms.text}. Ищем человека в сильную команду: аналитика, договор, отпуск.`,
    terms,
    verified: (hash[7] ?? 0) % 3 > 0,
    match: 48 + ((hash[8] ?? 0) % 50),
    demand,
    ...(demand === 'external' ? { ats: pick(ATS, 9) } : {}),
  }
}

function salaryOf(board: Board, hash: Buffer): Salary | null {
  // A first byte divisible by 4 hides the salary, which is a quarter of the values. On LinkedIn
  // the odd ones give dollars and the remaining even ones euros.
  const [shown = 0, height = 0, width = 0] = hash.subarray(10, 13)
  if (shown % 4 === 0) return null
  if (board === 'linkedin') {
    // With a height of 14 and a width of 5 this gives 60,000 + 2 * 5000 = 70,000, up to 70,000 +
    // 15,000 + 5000 = 90,000.
    const from = 60_000 + (height % 12) * 5000
    return { from, to: from + 15_000 + (width % 4) * 5000, currency: shown % 2 ? 'USD' : 'EUR' }
  }
  // On hh, a height of 16 and a width of 9 give 130,000 to 160,000. The fixed part added to the
  // lower bound keeps the upper one above it.
  const from = (board === 'avito' ? 55_000 : 120_000) + (height % 15) * 10_000
  return { from, to: from + 20_000 + (width % 8) * 10_000, currency: 'RUB' }
}

const SIGNS = { RUB: '₽', USD: '$', EUR: '€' }

/**
 * Gives an empty text when no salary is shown. The Russian locale groups digits with no-break
 * spaces, so a comparison with ordinary spaces fails.
 */
export function salaryText({ salary }: Vacancy): string {
  if (!salary) return ''
  const number = (value: number) => value.toLocaleString('ru-RU')
  return `${number(salary.from)} – ${number(salary.to)} ${SIGNS[salary.currency]}`
}
