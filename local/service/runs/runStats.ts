import { countEmployers } from '../accounts/countEmployers'
import { ACCOUNT_BUDGET, type HhAccount } from '../accounts/HhAccounts'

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

/** Adds the result of a run to the account's statistics. */
export function recordRun(account: HhAccount, processed: number, strict: boolean): void {
  const { applied, ai_filter, skipped, error } = countOutcomes(processed, strict)
  const { daily, funnel, employers, ...totals } = account.activity
  const sentTo = Array.from({ length: processed }, (_, index) => index + 1)
    .filter((number) => outcomeOf(number, strict) === 'applied')
    .map((number) => vacancyAt(number).employer)
  account.used += applied
  account.activity = {
    daily: [...daily.slice(0, -1), (daily.at(-1) ?? 0) + applied],
    funnel: { ...funnel, sent: funnel.sent + applied },
    skipped: totals.skipped + ai_filter + skipped,
    error: totals.error + error,
    employers: countEmployers(employers, sentTo),
  }
}
