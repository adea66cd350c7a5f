import { fetchJson, parserBase, type Vacancy } from '@shared/api'

/** The public index of vacancies. It needs no sign-in, and has an address of its own. */

const TIMEOUT_MS = 20_000

interface FoundVacancies {
  items?: Vacancy[]
  total?: number
}

/** How many vacancies have each value of a filter, the most frequent first. */
export type Facet = readonly { value: string; count: number }[]

/** Any list may be missing. */
type Facets = Partial<
  Record<
    | 'work_format'
    | 'experience_level'
    | 'role_category'
    | 'tech_stack'
    | 'country'
    | 'city'
    | 'employer'
    | 'upstream_source'
    | 'currency',
    Facet
  >
>

export interface IndexFigures {
  total_vacancies: number
  today_vacancies: number
  active_channels: number
  top_tech_stack?: { tech: string; count: number }[]
}

const read = <T>(path: string) => fetchJson<T>(parserBase() + path, { timeoutMs: TIMEOUT_MS })

export const searchIndex = (query: URLSearchParams) => read<FoundVacancies>(`/vacancies?${query.toString()}`)
export const readFacets = () => read<Facets>('/vacancies/facets?top_n=30')
export const readIndexFigures = () => read<IndexFigures>('/stats')
