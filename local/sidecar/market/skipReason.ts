/*
 * Decides whether the user's filters rule a vacancy out, going from the employer through title,
 * description and salary to the match score, and gives the first reason that holds. Filter values
 * arrive as `unknown`, so small readers turn a value of the wrong type into an empty list or null,
 * which switches that filter off. Both sides of a text comparison go through the same
 * normalisation, so case doesn't matter.
 */
import { oneLine } from '../../../shared/src/utils/oneLine'
import type { ApplyParams, HhAccount, UserState } from '../state/UserState'
import type { SkipReason, Vacancy } from './Vacancy'

const normalize = (text: string) => oneLine(text).toLocaleLowerCase('ru')

const entries = (value: unknown, separator: RegExp) =>
  typeof value === 'string' ? value.split(separator).map(normalize).filter(Boolean) : []

const amount = (value: unknown) => (typeof value === 'number' ? value : null)

/** Whether the text contains all words of the phrase, in any order. */
const containsAllWords = (text: string, phrase: string) =>
  phrase.split(' ').every((word) => text.includes(word))

/** The companies that the user has excluded for this vacancy's board. */
function excludedCompanies(
  { board }: Vacancy,
  user: UserState,
  account: HhAccount | null,
  filters: Record<string, unknown>,
): string[] {
  if (board === 'linkedin') return entries(filters.blacklisted_companies, /\n/)
  if (board === 'avito') return []
  // The employer is later compared with whole entries, so part of a company's name excludes
  // nothing.
  return [...(account?.blacklisted_companies ?? []), ...user.serverBlacklist].map(normalize)
}

/** Returns why the user's filters exclude a vacancy, or null. */
export function skipReason(
  vacancy: Vacancy,
  params: ApplyParams,
  user: UserState,
  account: HhAccount | null,
): SkipReason | null {
  const filters = params.filters ?? {}
  if (excludedCompanies(vacancy, user, account, filters).includes(normalize(vacancy.employer))) {
    return 'blacklisted_company'
  }

  const title = normalize(vacancy.title)
  const description = normalize(vacancy.description)
  const searched = filters.exclude_in_description === true ? `${title} ${description}` : title
  // Words match as substrings: the phrase “java dev” also hits “JavaScript developer”.
  if (entries(filters.exclude_keywords, /[,\n]/).some((phrase) => containsAllWords(searched, phrase))) {
    return 'excluded_words'
  }
  const wanted = entries(filters.description_keywords, /[,\n]/)
  // One matching phrase is enough, and without phrases the filter is off.
  if (wanted.length && !wanted.some((phrase) => containsAllWords(description, phrase)))
    return 'description_mismatch'

  if (filters.only_with_salary === true && !vacancy.salary) return 'no_salary'
  const lowest = amount(filters.salary_min)
  const currency = vacancy.board === 'linkedin' ? (filters.salary_currency ?? 'USD') : 'RUB'
  // With a minimum of 100000, a salary up to 90000 is skipped and one up to 100000 stays. A
  // minimum of 0, an unstated salary or another currency skips nothing here.
  if (lowest && vacancy.salary?.currency === currency && vacancy.salary.to < lowest) return 'low_salary'
  const score = amount(filters.min_match_score)
  return score !== null && vacancy.match < score ? 'low_match' : null
}
