import { quoted } from '../../shared/quoted'
import type { HhAccount } from '../accounts/HhAccounts'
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
  { query, vacancies }: { query: string; vacancies?: RunVacancy[] },
  index: number,
): RunVacancy => vacancies?.[index] ?? inventVacancy(query, index)

/** Why a run skips vacancies, as its report names it, and as its messages and the history do. */
const SKIP_TEXTS = {
  match_score_below_threshold: 'Соответствие резюме ниже порога',
  keywords: 'Слово-исключение в названии',
  questions: 'Не заполнены обязательные вопросы',
}

/** What keeps a run from applying to each vacancy. */
export interface Obstacles {
  /** Null when the user has chosen the vacancies: then the run skips none. */
  skip: keyof typeof SKIP_TEXTS | null
  aiFilter: boolean
}

/** What becomes of a run's vacancy with this number, counted from 1. Strict filters let every third one through. */
function outcomeOf(
  number: number,
  { skip, aiFilter }: Obstacles,
): 'applied' | 'ai_filter' | 'skipped' | 'error' {
  if (number % 15 === 0) return 'error'
  if (!skip) return 'applied'
  if (skip !== 'questions') return number % 3 ? 'skipped' : 'applied'
  if (aiFilter && number % 6 === 0) return 'ai_filter'
  return number % 10 === 0 ? 'skipped' : 'applied'
}

/** The reason for an outcome, as the history keeps it; empty for a sent application. */
function reasonOf(outcome: ReturnType<typeof outcomeOf>, { skip }: Obstacles): string {
  if (outcome === 'error') return 'Apply timed out after 30000 ms'
  if (outcome === 'ai_filter') return 'Не прошла AI-фильтр'
  return outcome === 'skipped' && skip ? SKIP_TEXTS[skip] : ''
}

/** Tells what became of a vacancy. */
export function outcomeText({ title, employer }: RunVacancy, number: number, obstacles: Obstacles): string {
  const vacancy = `${title}, ${quoted(employer)}`
  const outcome = outcomeOf(number, obstacles)
  if (outcome === 'applied') return `Отклик отправлен: ${vacancy}`
  if (outcome === 'error') return `Отклик не отправлен: ${vacancy} — страница не загрузилась`
  const reason = reasonOf(outcome, obstacles)
  return `Пропущено: ${vacancy} — ${reason.charAt(0).toLowerCase()}${reason.slice(1)}`
}

/** Counts what became of a run's first vacancies. */
export function countOutcomes(processed: number, obstacles: Obstacles) {
  const counts = { applied: 0, ai_filter: 0, skipped: 0, error: 0 }
  for (let number = 1; number <= processed; number++) counts[outcomeOf(number, obstacles)]++
  return counts
}

/** After how many vacancies a run has sent so many applications, or has no vacancy left. */
export function vacanciesFor(applications: number, available: number, obstacles: Obstacles): number {
  let number = 0
  for (let left = applications; left > 0 && number < available;)
    if (outcomeOf(++number, obstacles) === 'applied') left--
  return number
}

/** Adds what has become of a run's vacancy with this number to the user's applications. */
export function recordVacancy(
  { title, employer, url }: RunVacancy,
  number: number,
  {
    at,
    account,
    applications,
    obstacles,
    radar,
  }: {
    at: number
    account: HhAccount
    applications: StoredApplication[]
    obstacles: Obstacles
    radar?: { id: number; name: string }
  },
): void {
  const outcome = outcomeOf(number, obstacles)
  addApplication(applications, {
    accountId: account.id,
    platform: 'hh',
    vacancy_url: url,
    vacancy_title: title,
    employer,
    applied_at: new Date(at).toISOString(),
    status: outcome === 'ai_filter' ? 'skipped' : outcome,
    cover_letter: reasonOf(outcome, obstacles),
    ...(radar && { radar_id: radar.id, radar_name: radar.name }),
  })
}
