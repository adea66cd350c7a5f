import { ACCOUNT_BUDGET, type HhAccount } from '../accounts/HhAccounts'
import { addApplication } from '../applications/addApplication'
import type { StoredApplication } from '../applications/Application'

const FIRST_VACANCY = { title: 'Ведущий аналитик данных', employer: 'Синий Кит' }
const VACANCIES = [
  FIRST_VACANCY,
  { title: 'Продуктовый аналитик', employer: 'Тёплый Стек' },
  { title: 'Аналитик данных в команду логистики', employer: 'Северная Почта' },
  { title: 'BI-разработчик', employer: 'Радуга Данных' },
  {
    title: 'Старший аналитик клиентского опыта и исследований рынка',
    employer: 'Объединённая розничная компания',
  },
  { title: 'Аналитик DWH', employer: 'Банк Маяк' },
  { title: 'Системный аналитик', employer: 'Клевер Софт' },
]

/** The vacancy with this number in every run. */
const vacancyAt = (number: number) => VACANCIES[number % VACANCIES.length] ?? FIRST_VACANCY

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
export function outcomeText(number: number, strict: boolean): string {
  const { title, employer } = vacancyAt(number)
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

/** Adds what a run has done to the user's applications. */
export function recordRun(
  account: HhAccount,
  applications: StoredApplication[],
  { at, processed, strict }: { at: number; processed: number; strict: boolean },
): void {
  for (let number = 1; number <= processed; number++) {
    const { title, employer } = vacancyAt(number)
    const outcome = outcomeOf(number, strict)
    const appliedAt = at - (processed - number) * VACANCY_MS
    addApplication(applications, {
      accountId: account.id,
      platform: 'hh',
      vacancy_url: `https://hh.ru/vacancy/${(Math.floor(appliedAt / 1000) % 1e9) + 1e9}`,
      vacancy_title: title,
      employer,
      applied_at: new Date(appliedAt).toISOString(),
      status: outcome === 'ai_filter' ? 'skipped' : outcome,
      cover_letter: outcome === 'applied' ? '' : SKIP_REASONS[outcome],
    })
  }
  account.used += countOutcomes(processed, strict).applied
}
