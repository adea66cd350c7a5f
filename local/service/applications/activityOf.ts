import type { Clock } from '../clock'
import type { Person } from '../people'
import type { Application, StoredApplication } from './Application'

const DAY_MS = 24 * 60 * 60 * 1000
const DAYS = 7
const MAX_EMPLOYERS = 5

export type Stage = 'sent' | NonNullable<Application['outcome']>

/** What the user sees with an HH account, by default the active one: its applications, and those of no account. */
export const shownApplications = (
  { applications, hhAccounts }: Person,
  account = hhAccounts.active?.id,
): StoredApplication[] => applications.filter(({ accountId }) => accountId === null || accountId === account)

export function countStages(applications: readonly Application[]): Record<Stage, number> {
  const stages = { sent: 0, viewed: 0, invited: 0, interview: 0, offer: 0, declined: 0 }
  for (const { status, outcome } of applications) if (status === 'applied') stages[outcome ?? 'sent']++
  return stages
}

/** Figures for the dashboard and the achievements. */
export function activityOf(applications: readonly Application[], clock: Clock) {
  const today = Math.floor(clock.now() / DAY_MS)
  const daily = Array<number>(DAYS).fill(0)
  const employers = new Map<string, number>()
  for (const { status, applied_at, employer } of applications) {
    if (status !== 'applied') continue
    const day = DAYS - 1 - (today - Math.floor(Date.parse(applied_at) / DAY_MS))
    if (daily[day] !== undefined) daily[day]++
    if (employer) employers.set(employer, (employers.get(employer) ?? 0) + 1)
  }
  const withStatus = (wanted: string) => applications.filter(({ status }) => status === wanted).length
  return {
    /** Applications of the last seven days, the oldest day first. */
    daily,
    /** How many of the sent applications are in each stage now. */
    funnel: countStages(applications),
    skipped: withStatus('skipped'),
    error: withStatus('error'),
    employers: [...employers]
      .map(([name, count]) => ({ name, count }))
      .sort((one, other) => other.count - one.count)
      .slice(0, MAX_EMPLOYERS),
  }
}
