import type { Clock } from '../clock'
import { createDice, type Dice } from '../dice'
import { EMPLOYERS, type Field, FIELDS, LEVEL_TITLES, OFFERS, PEOPLE, PLACES, STORY } from './marketWords'

/** A vacancy as the public index answers it. Empty texts and null stand for what the employer left out. */
export interface IndexedVacancy {
  id: number
  title: string
  company: string
  salary_min: number | null
  salary_max: number | null
  currency: string
  work_format: 'remote' | 'hybrid' | 'office' | 'unknown'
  experience_level: 'intern' | 'junior' | 'middle' | 'senior' | 'lead' | ''
  location: string
  created_at: string
  tech_stack: string[]
  description: string
  contact: string
  telegram_link: string
  source_url: string
  upstream_source: string
}

/** A vacancy with what only the service knows of it. */
export interface MarketVacancy {
  shown: IndexedVacancy
  field: Field
  country: string
  city: string
  /** "RUB", "USD" or "EUR"; the vacancy itself shows the sign. */
  currencyCode: string
  /** A site, or a channel in Telegram. */
  channel: string
  from: number
  until: number
}

const COUNT = 1500
const CLOSED = 4500
const MINUTE_MS = 60_000
const DAY_MS = 24 * 60 * MINUTE_MS
/** So many of the vacancies appear one after the other while the service runs. */
const YET_TO_COME = 200
const APPEARS_EVERY_MS = 40_000
const LEAVES_EVERY_MS = 55_000

const SIGNS: Record<string, string> = { RUB: '₽', USD: '$', EUR: '€' }
/** What one unit costs in roubles, roughly. */
export const RATES: Record<string, number> = { RUB: 1, USD: 90, EUR: 100 }

const LEVELS = [
  'middle',
  'middle',
  'middle',
  'senior',
  'senior',
  'junior',
  'junior',
  'lead',
  'intern',
  '',
] as const
const PAY_OF_LEVEL: Record<string, number> = { intern: 0.35, junior: 0.6, middle: 1, senior: 1.45, lead: 1.8 }
const FORMATS = ['remote', 'remote', 'remote', 'office', 'office', 'hybrid', 'hybrid', 'unknown'] as const

function titleOf(field: Field, level: string, dice: Dice): string {
  const title = dice.early(field.titles)
  const pattern = LEVEL_TITLES[level]
  if (!pattern || /^(Руковод|Главн|Scrum)/.test(title) || dice.chance(0.4)) return title
  // "BI-аналитик" and "Go" keep their capitals.
  return pattern.replace(
    '{}',
    /^[А-ЯЁ][а-яё]/.test(title) ? title.charAt(0).toLowerCase() + title.slice(1) : title,
  )
}

function salaryOf(pay: number, abroad: boolean, dice: Dice) {
  const currencyCode = dice.chance(abroad ? 0.7 : 0.04) ? dice.pick(['USD', 'EUR']) : 'RUB'
  const step = currencyCode === 'RUB' ? 5000 : 100
  const round = (amount: number) => Math.round(amount / (RATES[currencyCode] ?? 1) / step) * step
  const least = round(pay * 1000 * (0.8 + dice.below(5) / 10))
  const kind = dice.below(10)
  const shown = { currencyCode, currency: SIGNS[currencyCode] ?? '' }
  if (kind < 3) return { ...shown, currencyCode: '', currency: '', salary_min: null, salary_max: null }
  if (kind < 5) return { ...shown, salary_min: least, salary_max: null }
  if (kind === 5) return { ...shown, salary_min: null, salary_max: least }
  if (kind === 6) return { ...shown, salary_min: least + step / 10, salary_max: least + step / 10 }
  return { ...shown, salary_min: least, salary_max: round(pay * 1000 * (1.3 + dice.below(4) / 10)) }
}

const list = (lines: string[]) => lines.map((line) => `— ${line}`).join(';\n') + '.'

function describe(field: Field, skills: string[], dice: Dice): string {
  const about = dice.pick(field.about)
  if (dice.chance(0.12)) return about
  const parts = [
    about,
    `Чем предстоит заниматься:\n${list(dice.some(field.tasks, 3 + dice.below(3)))}`,
    `Что для нас важно:\n${list([...dice.some(field.wishes, 3), `рабочий опыт: ${skills.slice(0, 3).join(', ')}`])}`,
    `Условия:\n${list(dice.some(OFFERS, 3 + dice.below(3)))}`,
  ]
  if (dice.chance(0.4))
    parts.splice(
      3,
      0,
      `Будет плюсом ${skills.at(-1)}: у нас на нём держится многое, но мы поможем освоиться за пару недель.`,
    )
  if (dice.chance(0.05)) parts.splice(1, 0, ...STORY)
  return parts.join('\n\n')
}

/** The number that a vacancy of the index has on its own site. */
export const numberOnSite = (id: number) => 100_000_000 + id * 37

const SITES: Record<string, (id: number) => string> = {
  hh: (id) => `https://hh.ru/vacancy/${id}`,
  avito: (id) => `https://www.avito.ru/vakansii/${id}`,
  trudvsem: (id) => `https://trudvsem.example/vacancy/${id}`,
  sberrabota: (id) => `https://sberrabota.example/jobs/${id}`,
  vkteam: (id) => `https://vkteam.example/vacancies/${id}`,
}
const SOURCES = [
  'hh',
  'hh',
  'hh',
  'hh',
  'hh',
  'hh',
  'hh',
  'hh',
  'telegram',
  'telegram',
  'avito',
  'trudvsem',
  'sberrabota',
  'vkteam',
]
const CHANNELS = 46

function sourceOf(id: number, dice: Dice) {
  const upstream_source = dice.pick(SOURCES)
  const address = SITES[upstream_source]?.(numberOnSite(id))
  if (address) return { upstream_source, source_url: address, telegram_link: '', channel: upstream_source }
  const channel = `rabota_example_${1 + dice.below(CHANNELS)}`
  return {
    upstream_source,
    // The feed has no page of its own for it.
    source_url: dice.chance(0.5) ? `https://feed.zelvora.example/v/${id}` : '',
    telegram_link: `https://t.me/${channel}/${id}`,
    channel,
  }
}

function createVacancy(index: number, start: number, dice: Dice): MarketVacancy {
  const id = 700_000 + index
  const field = dice.early(FIELDS)
  const level = dice.pick(LEVELS)
  const work_format = dice.pick(FORMATS)
  const place = dice.early(PLACES)
  const skills = dice.chance(0.04) ? [] : dice.some(field.skills, 3 + dice.below(4))
  const { currencyCode, ...salary } = salaryOf(
    field.pay * (PAY_OF_LEVEL[level] ?? 1),
    place.country !== 'Россия',
    dice,
  )
  const { channel, ...source } = sourceOf(id, dice)
  const comes = index - (COUNT - YET_TO_COME)
  // Most vacancies are of the last days, a few are months old.
  const from =
    comes >= 0
      ? start + (comes + 1) * APPEARS_EVERY_MS
      : start - Math.round((dice.below(10_000) / 10_000) ** 2 * 70 * DAY_MS) - MINUTE_MS
  return {
    shown: {
      id,
      title: titleOf(field, level, dice),
      company: dice.chance(0.06) ? '' : dice.early(EMPLOYERS),
      ...salary,
      work_format,
      experience_level: level,
      location: work_format === 'remote' && dice.chance(0.5) ? '' : place.city,
      created_at: new Date(from).toISOString(),
      tech_stack: skills,
      description: dice.chance(0.03) ? '' : describe(field, skills.length ? skills : field.skills, dice),
      contact: dice.chance(0.3) ? `${dice.pick(PEOPLE)}, hr@example.com` : '',
      ...source,
    },
    field,
    ...place,
    currencyCode,
    channel,
    from,
    until: index % 9 === 0 ? start + (index / 9 + 1) * LEAVES_EVERY_MS : Infinity,
  }
}

/** The vacancies of the past half year that are no longer open. With the others, each month has about as many. */
function createClosed(start: number): MarketVacancy[] {
  const dice = createDice(20_261)
  return Array.from({ length: CLOSED }, (_, index) => {
    const { shown, ...vacancy } = createVacancy(index - CLOSED, start, dice)
    const days = 20 + (dice.below(10_000) / 10_000) ** 0.8 * 170
    // Employers hire in waves, and seldom write on weekends.
    const wave = start - Math.round(days + Math.sin(days / 24) * 12) * DAY_MS
    const from = new Date(wave).getUTCDay() % 6 || dice.chance(0.3) ? wave : wave - 2 * DAY_MS
    return { ...vacancy, shown: { ...shown, created_at: new Date(from).toISOString() }, from, until: start }
  })
}

/** The vacancies of the public index. Every minute one or two appear, and one is closed. */
export class Market {
  readonly #all: MarketVacancy[]
  readonly #start: number
  #closed: MarketVacancy[] | undefined

  constructor(private readonly clock: Clock) {
    const dice = createDice(20_260)
    this.#start = clock.now()
    this.#all = Array.from({ length: COUNT }, (_, index) => createVacancy(index, this.#start, dice))
  }

  /** Those that are open now, the newest first. */
  open(): MarketVacancy[] {
    const now = this.clock.now()
    return this.#all
      .filter(({ from, until }) => from <= now && now < until)
      .sort((a, b) => b.from - a.from || b.shown.id - a.shown.id)
  }

  /** All that have appeared in the past half year. */
  published(): MarketVacancy[] {
    this.#closed ??= createClosed(this.#start)
    const now = this.clock.now()
    return [...this.#all.filter(({ from }) => from <= now), ...this.#closed]
  }

  /** Also a closed one: whoever has it on screen may still ask about it. */
  byId(id: number): MarketVacancy | null {
    return this.#all.find(({ shown }) => shown.id === id) ?? null
  }
}
