import { csvItems } from '@/components/run/filterSummaries'
import type { LinkedInFilters } from '@/lib/SidecarClient'
import type { ApplyConfig } from '@shared/api'
import { companyKey } from '@shared/components/filters/useCompanyBlacklist'

/** HH settings that a LinkedIn search can use too. A null or empty value leaves the LinkedIn one unchanged. */
interface HhCopy {
  query: string
  exclude: string[]
  blacklist: string[]
  score: number | null
  remote: boolean
  /** In roubles, per year. */
  salaryMin: number | null
  descriptionKeywords: string[]
  excludeInDescription: boolean
}

const isNumber = (value: unknown): value is number => Number.isFinite(value)

export function readHhCopy(config: ApplyConfig): HhCopy {
  const filters = config.filters ?? {}
  const { min_match_score: score, salary_min: monthly, work_format: formats } = filters
  const companies: unknown[] = Array.isArray(config.blacklist) ? config.blacklist : []
  const names = companies.flatMap((name) => (typeof name === 'string' ? name.trim() || [] : []))
  return {
    query: typeof config.query_default === 'string' ? config.query_default.trim() : '',
    exclude: csvItems(filters.exclude_keywords),
    blacklist: merge([], names),
    score: isNumber(score) ? Math.min(100, Math.max(0, Math.round(score))) : null,
    remote: Boolean(filters.remote_only) || (Array.isArray(formats) && formats.includes('REMOTE')),
    salaryMin: isNumber(monthly) && monthly > 0 ? Math.round(monthly * 12) : null,
    descriptionKeywords: csvItems(filters.description_keywords),
    excludeInDescription: filters.exclude_in_description === true,
  }
}

/** Adds the names that are missing. Letter case and extra blanks are ignored; the first spelling stays. */
function merge(current: readonly string[], incoming: readonly string[]): string[] {
  const kept = new Map<string, string>()
  for (const entry of [...current, ...incoming].map((text) => text.trim())) {
    const key = companyKey(entry)
    if (entry && !kept.has(key)) kept.set(key, entry)
  }
  return [...kept.values()]
}

const withWords = (current: unknown, incoming: readonly string[]) =>
  merge(csvItems(current), incoming).join(', ')

/** One company per line, because a name can contain a comma. */
const withCompanies = (current: unknown, incoming: readonly string[]) =>
  merge(typeof current === 'string' ? current.split(/\r?\n/) : [], incoming).join('\n')

/** Returns how many entries each list would gain. */
export function countAdded(copy: HhCopy, filters: LinkedInFilters) {
  const added = (join: typeof withWords, current: unknown, incoming: readonly string[]) =>
    csvItems(join(current, incoming)).length - csvItems(join(current, [])).length
  return {
    exclude: added(withWords, filters.exclude_keywords, copy.exclude),
    blacklist: added(withCompanies, filters.blacklisted_companies, copy.blacklist),
    descriptionKeywords: added(withWords, filters.description_keywords, copy.descriptionKeywords),
  }
}

/** Adds to the lists, replaces single values, and can switch the flag on but not off. */
export function applyHhCopy(copy: HhCopy, filters: LinkedInFilters): void {
  if (copy.exclude.length > 0) filters.exclude_keywords = withWords(filters.exclude_keywords, copy.exclude)
  if (copy.blacklist.length > 0)
    filters.blacklisted_companies = withCompanies(filters.blacklisted_companies, copy.blacklist)
  if (copy.score !== null) filters.min_match_score = copy.score
  if (copy.remote) filters.work_format = 'REMOTE'
  if (copy.salaryMin !== null) {
    filters.salary_min = copy.salaryMin
    filters.salary_currency = 'RUB'
  }
  if (copy.descriptionKeywords.length > 0)
    filters.description_keywords = withWords(filters.description_keywords, copy.descriptionKeywords)
  if (copy.excludeInDescription) filters.exclude_in_description = true
}
