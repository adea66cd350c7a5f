import type { RunSeed } from '../service/runs/ServerRun'
import { everyday } from './default'
import { ANNA, MAIN_ACCOUNT, NEWCOMER } from './people'
import type { Scenario } from './Scenario'

/** Only one kind of runs works at a time, so those on the computer have ended. */
const sidecar = {
  ...everyday.sidecar,
  runs: everyday.sidecar.runs?.filter(({ tookMinutes }) => tookMinutes !== undefined),
}

const withRun = (run: RunSeed): Scenario => ({
  service: { people: [{ ...ANNA, run }, NEWCOMER] },
  sidecar,
})

/** A server run is active. */
export const serverRun = withRun({ query: 'аналитик данных', target: 40, processed: 12, queue: 0 })

/** A server run is queued. */
export const serverQueue = withRun({ query: 'аналитик данных', target: 20, queue: 12 })

/** A server run waits for the answer to a captcha. */
export const serverCaptcha = withRun({
  query: 'аналитик данных',
  target: 20,
  processed: 12,
  queue: 0,
  captcha: true,
})

/** A server run that soon uses up the account's applications of the day. */
export const serverSpent: Scenario = {
  service: {
    people: [
      {
        ...ANNA,
        hhAccounts: [{ ...MAIN_ACCOUNT, used: 197 }],
        run: { query: 'аналитик данных', target: 20 },
      },
    ],
  },
  sidecar,
}
