import { ACCOUNT_BUDGET, type HhAccount } from '../accounts/HhAccounts'
import { addApplication } from '../applications/addApplication'
import type { StoredApplication } from '../applications/Application'
import { inventVacancy } from '../vacancies/inventVacancy'

export interface RunVacancy {
  title: string
  employer: string
  url: string
}

/** The vacancy with this index of a run. */
export const vacancyAt = (
  { query, vacancies = [] }: { query: string; vacancies?: RunVacancy[] },
  index: number,
): RunVacancy => vacancies[index] ?? inventVacancy(query, index)

/** What becomes of a run's vacancy with this number, counted from 1. Strict filters let every third one through. */
function outcomeOf(number: number, strict: boolean): 'applied' | 'ai_filter' | 'skipped' | 'error' {
  if (strict && number % 3) return 'skipped'
  if (number % 15 === 0) return 'error'
  if (number % 6 === 0) return 'ai_filter'
  return number % 10 === 0 ? 'skipped' : 'applied'
}

const OUTCOME_TEXTS = {
  applied: (vacancy: string) => `Отклик отправлен: ${vacancy}`,
  ai_filter: (vacancy: string) => `Пропущено: ${vacancy} — не прошла AI-фильтр`,
  skipped: (vacancy: string) => `Пропущено: ${vacancy} — не подходит под фильтры`,
  error: (vacancy: string) => `Отклик не отправлен: ${vacancy} — страница не загрузилась`,
}

/** Tells what became of a vacancy. */
export function outcomeText({ title, employer }: RunVacancy, number: number, strict: boolean): string {
  return OUTCOME_TEXTS[outcomeOf(number, strict)](`${title}, «${employer}»`)
}

/** Counts what became of a run's first vacancies. */
export function countOutcomes(processed: number, strict: boolean) {
  const counts = { applied: 0, ai_filter: 0, skipped: 0, error: 0 }
  for (let number = 1; number <= processed; number++) counts[outcomeOf(number, strict)]++
  return counts
}

/** After how many vacancies the account has sent as many applications as it may. */
export function vacanciesWithinBudget(used: number, target: number, strict: boolean): number {
  let left = ACCOUNT_BUDGET - used
  let number = 0
  while (number < target && left > 0) if (outcomeOf(++number, strict) === 'applied') left--
  return number
}

const SKIP_REASONS = {
  ai_filter: 'Не прошла AI-фильтр',
  skipped: 'Соответствие резюме ниже порога',
  error: 'Apply timed out after 30000 ms',
}
const VACANCY_MS = 2500

interface RunRecord {
  at: number
  /** Those that it has processed. */
  vacancies: RunVacancy[]
  strict: boolean
  radar?: { id: number; name: string }
}

/** Adds what a run has done to the user's applications. */
export function recordRun(
  account: HhAccount,
  applications: StoredApplication[],
  { at, vacancies, strict, radar }: RunRecord,
): void {
  for (const [index, { title, employer, url }] of vacancies.entries()) {
    const outcome = outcomeOf(index + 1, strict)
    const appliedAt = at - (vacancies.length - 1 - index) * VACANCY_MS
    addApplication(applications, {
      accountId: account.id,
      platform: 'hh',
      vacancy_url: url,
      vacancy_title: title,
      employer,
      applied_at: new Date(appliedAt).toISOString(),
      status: outcome === 'ai_filter' ? 'skipped' : outcome,
      cover_letter: outcome === 'applied' ? '' : SKIP_REASONS[outcome],
      ...(radar && { radar_id: radar.id, radar_name: radar.name }),
    })
  }
  account.used += countOutcomes(vacancies.length, strict).applied
}
