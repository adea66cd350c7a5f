import { commaItems } from '@shared/utils/commaList'
import { isRecord } from '@shared/utils/isRecord'

/**
 * The places of an HH search, stored in `area_codes`: the board's area ids, joined by commas. An empty text means
 * Russia. A country of the table below is stored as its own id or as the ids of its chosen cities, never both.
 */

interface CuratedArea {
  readonly code: string
  /** Russian source text: pass it through `t` to show it. */
  readonly name: string
}

interface CuratedCountry extends CuratedArea {
  readonly flag: string
  readonly cities: readonly CuratedArea[]
}

const country = (
  code: string,
  flag: string,
  name: string,
  cities: readonly (readonly [code: string, name: string])[],
): CuratedCountry => ({
  code,
  flag,
  name,
  cities: cities.map(([cityCode, cityName]) => ({ code: cityCode, name: cityName })),
})

/** The countries that are offered without a search, with their cities. Every id occurs only once. */
export const CURATED_COUNTRIES: readonly CuratedCountry[] = [
  country('113', '🇷🇺', 'Россия', [
    ['1', 'Москва'],
    ['2', 'СПб'],
    ['3', 'Екб'],
    ['4', 'Новосиб'],
    ['88', 'Казань'],
    ['66', 'Н.Новгород'],
    ['76', 'Ростов'],
    ['53', 'Краснодар'],
    ['54', 'Красноярск'],
    ['72', 'Пермь'],
    ['95', 'Тюмень'],
    ['104', 'Челябинск'],
    ['92', 'Тула'],
  ]),
  country('40', '🇰🇿', 'Казахстан', [
    ['160', 'Алматы'],
    ['159', 'Астана'],
    ['205', 'Шымкент'],
    ['177', 'Караганда'],
    ['154', 'Актобе'],
    ['153', 'Атырау'],
    ['152', 'Актау'],
  ]),
  country('16', '🇧🇾', 'Беларусь', [
    ['1002', 'Минск'],
    ['1003', 'Гомель'],
    ['1006', 'Гродно'],
    ['1007', 'Брест'],
    ['1005', 'Витебск'],
  ]),
  country('97', '🇺🇿', 'Узбекистан', [
    ['2759', 'Ташкент'],
    ['2778', 'Самарканд'],
    ['2781', 'Бухара'],
    ['2779', 'Наманган'],
    ['2782', 'Фергана'],
  ]),
  country('48', '🇰🇬', 'Кыргызстан', [
    ['2760', 'Бишкек'],
    ['2796', 'Ош'],
  ]),
  country('28', '🇬🇪', 'Грузия', [
    ['2758', 'Тбилиси'],
    ['2814', 'Батуми'],
    ['2813', 'Кутаиси'],
  ]),
  country('9', '🇦🇿', 'Азербайджан', [
    ['2492', 'Баку'],
    ['2494', 'Гянджа'],
  ]),
]

export const COUNTRY_BY_CODE: ReadonlyMap<string, CuratedCountry> = new Map(
  CURATED_COUNTRIES.map((entry) => [entry.code, entry]),
)

/** Storage key of the names of found areas: a JSON object, id → name. */
export const AREA_LABEL_CACHE_KEY = 'yvo:areaLabels'

/** No country is chosen, so the search covers Russia. */
export const DEFAULT_COUNTRY = 'all'
/** No country is chosen, only areas found by name. */
export const SEARCHED_ONLY = ''

export interface AreaSelection {
  /** A curated country's id, `DEFAULT_COUNTRY` or `SEARCHED_ONLY`. */
  country: string
  cities: string[]
  /** Areas found by name. */
  customIds: string[]
}

export function assembleAreaCodes(
  countryCode: string,
  cities: ReadonlySet<string>,
  customIds: readonly string[],
): string {
  const isCurated = countryCode !== DEFAULT_COUNTRY && countryCode !== SEARCHED_ONLY
  const curated = !isCurated ? [] : cities.size > 0 ? [...cities] : [countryCode]
  return [...new Set([...curated, ...customIds])].filter(Boolean).join(',')
}

export function parseAreaCodes(text: string | null | undefined): AreaSelection {
  const ids = commaItems(text)
  if (ids.length === 0) return { country: DEFAULT_COUNTRY, cities: [], customIds: [] }

  const direct = ids.find((id) => COUNTRY_BY_CODE.has(id))
  const selected =
    direct !== undefined
      ? COUNTRY_BY_CODE.get(direct)
      : CURATED_COUNTRIES.find(({ cities }) => cities.some(({ code }) => ids.includes(code)))
  if (!selected) return { country: SEARCHED_ONLY, cities: [], customIds: ids }

  const isCity = (id: string) => selected.cities.some(({ code }) => code === id)
  return {
    country: selected.code,
    cities: direct === undefined ? ids.filter(isCity) : [],
    customIds: ids.filter((id) => id !== selected.code && !isCity(id)),
  }
}

export interface AreaSuggestion {
  id: string
  name: string
  /** The areas that contain it, the nearest first. */
  parentPath: string
}

const member = (value: unknown, key: string): unknown => (isRecord(value) ? value[key] : undefined)

export function buildParentPath(parent: unknown): string {
  const names: string[] = []
  for (let node = parent; ; node = member(node, 'parent')) {
    const name = member(node, 'text')
    if (typeof name !== 'string') return names.join(' · ')
    names.push(name)
  }
}

export function parseSuggestResponse(answer: unknown): AreaSuggestion[] {
  const items = member(answer, 'items')
  if (!Array.isArray(items)) return []
  return items.flatMap((item: unknown) => {
    const id = member(item, 'id')
    const name = member(item, 'text')
    if ((typeof id !== 'string' && typeof id !== 'number') || typeof name !== 'string') return []
    return [{ id: String(id), name, parentPath: buildParentPath(member(item, 'parent')) }]
  })
}
