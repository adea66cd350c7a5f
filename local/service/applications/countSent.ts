import type { Person } from '../people'
import type { Application } from './Application'

const DAY_MS = 24 * 60 * 60 * 1000

/** Counts what the limits are about: the last 24 hours on HH, for each account, and today on the other job boards. */
export function countSent(
  { applications, hhAccounts, usedElsewhere }: Pick<Person, 'applications' | 'hhAccounts' | 'usedElsewhere'>,
  now: number,
): void {
  const timesOf = (board: Application['platform'], account: number | null) => {
    const since = board === 'hh' ? now - DAY_MS : Math.floor(now / DAY_MS) * DAY_MS
    return applications
      .filter(
        ({ platform, accountId, status }) =>
          platform === board && accountId === account && status === 'applied',
      )
      .map(({ applied_at: at }) => Date.parse(at))
      .filter((time) => time >= since)
  }
  for (const account of hhAccounts.all) {
    const times = timesOf('hh', account.id)
    account.used = times.length
    account.resetAt = times.length ? Math.min(...times) + DAY_MS : null
  }
  for (const board of ['hh', 'linkedin', 'avito'] as const) usedElsewhere[board] = timesOf(board, null).length
}
