/*
 * Builds a scenario with enough data to fill long lists. One table of searches feeds the radars,
 * the generated history and the queue, so a change to it shows in all three places. The sidecar
 * part starts from the everyday one and replaces only its sessions and runs, which go from the
 * oldest to the newest.
 */
import type { HhAccountSeed } from '../service/accounts/HhAccounts'
import type { Board } from '../sidecar/state/UserState'
import { everyday } from './default'
import { ANNA, MAIN_ACCOUNT, RADARS } from './people'
import type { Scenario, SeedRun } from './Scenario'

/**
 * The first five also become radars, at 5:30 to 9:30. In the queue they start 8, 7, … 2 minutes
 * ago, so a tenth entry would start in the future.
 */
const QUERIES: [Board, string][] = [
  ['hh', 'руководитель отдела продаж'],
  ['linkedin', 'Senior Product Manager'],
  ['avito', 'водитель категории B'],
  ['hh', 'ведущий специалист по внедрению корпоративных информационных систем'],
  ['hh', 'бухгалтер на первичную документацию'],
  ['avito', 'администратор кофейни'],
  ['linkedin', 'Marketing Data Analyst'],
]

/**
 * Undefined means that the run reached its end. Six ends against seven queries keep any pair from
 * repeating within the 36 runs.
 */
const ENDS = [undefined, undefined, 'cancelled', undefined, 'browser_closed', 'daily_limit']

/**
 * Index 0 started 9000 minutes ago and index 35 600 minutes ago, still before the 260 of the first
 * run listed by hand, which keeps the oldest first.
 */
const finished = Array.from({ length: 36 }, (_, index): SeedRun => {
  // The remainder is always a valid index, so the fallback only serves the type.
  const [board, query] = QUERIES[index % QUERIES.length] ?? ['hh', '']
  const stoppedBy = ENDS[index % ENDS.length]
  // Index 2, for example, is the Avito driver search with target 15, cancelled after 7 steps and
  // 16 minutes.
  return {
    board,
    query,
    target: 5 + (index % 4) * 5,
    startedMinutesAgo: 9000 - index * 240,
    tookMinutes: 6 + (index % 7) * 5,
    ...(stoppedBy ? { steps: 7, stoppedBy } : {}),
  }
})

/** Half a year of applications on HH. */
const LONG_USED_ACCOUNT: HhAccountSeed = {
  ...MAIN_ACCOUNT,
  used: 187,
}

/** A heavy user: three boards, two active runs, a long queue and a long history. */
export const busy: Scenario = {
  service: {
    people: [
      {
        ...ANNA,
        hhAccounts: [LONG_USED_ACCOUNT],
        applications: 4000,
        radars: [
          ...RADARS,
          ...QUERIES.slice(0, 5).map(([, query], index) => ({ query, run_hour: 5 + index, run_minute: 30 })),
        ],
        usedElsewhere: { hh: 0, linkedin: 20, avito: 64 },
        linkedInWarmsUp: false,
      },
    ],
  },
  sidecar: {
    ...everyday.sidecar,
    sessions: ['hh', 'linkedin', 'avito'],
    runs: [
      ...finished,
      {
        board: 'linkedin',
        networking: { mode: 'discover', company: 'Северный банк', role: 'HR', limit: 12 },
        startedMinutesAgo: 260,
        tookMinutes: 5,
      },
      { board: 'linkedin', query: 'Product Lead', target: 40, startedMinutesAgo: 200, tookMinutes: 31 },
      {
        board: 'avito',
        query: 'бариста',
        target: 10,
        startedMinutesAgo: 150,
        tookMinutes: 3,
        steps: 6,
        stoppedBy: 'auth_required',
      },
      { board: 'hh', query: 'менеджер по продажам', target: 60, startedMinutesAgo: 48, steps: 40 },
      { board: 'avito', query: 'курьер', target: 30, startedMinutesAgo: 9, steps: 12 },
      ...QUERIES.map(([board, query], index) => ({
        board,
        query,
        target: 20,
        startedMinutesAgo: 8 - index,
      })),
    ],
  },
}
