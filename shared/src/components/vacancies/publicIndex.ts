import { fetchJson, parserBase, type Vacancy } from '@shared/api'
import { accepted, optionalItemsOf } from '@shared/api/endpoints/call'

/** The public index of vacancies. It needs no sign-in, and has an address of its own. */

const TIMEOUT_MS = 20_000

interface FoundVacancies {
  /** Null or missing when nothing was found. */
  items?: Vacancy[] | null
  total?: number
}

/** How many vacancies have each value of a filter, the most frequent first. */
export type Facet = readonly { value: string; count: number }[]

/** Any list may be missing, or null. */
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
    Facet | null
  >
>

/** Any of them may be missing. */
export interface IndexFigures {
  total_vacancies?: number
  today_vacancies?: number
  active_channels?: number
  top_tech_stack?: { tech: string; count: number }[] | null
}

const read = <T>(path: string) => accepted(fetchJson<T>(parserBase() + path, { timeoutMs: TIMEOUT_MS }))

export async function searchIndex(query: URLSearchParams) {
  const answer = await read<FoundVacancies | null>(`/vacancies?${query.toString()}`)
  return { items: optionalItemsOf(answer), total: answer?.total ?? 0 }
}
export const readFacets = () => read<Facets>('/vacancies/facets?top_n=30')
export const readIndexFigures = () => read<IndexFigures>('/stats')
