import type { RunSeed } from '../service/runs/ServerRun'
import { everyday } from './default'
import { ANNA, NEWCOMER } from './people'
import type { Scenario } from './Scenario'

const withRun = (run: RunSeed): Scenario => ({
  ...everyday,
  service: { people: [{ ...ANNA, run }, NEWCOMER] },
})

/** The server is in the middle of a run. */
export const serverRun = withRun({ query: 'аналитик данных', target: 40, processed: 12, queue: 0 })

/** The server's run waits for a free place. */
export const serverQueue = withRun({ query: 'аналитик данных', target: 20, queue: 12 })

/** The server's run needs its user to read a picture. */
export const serverCaptcha = withRun({
  query: 'аналитик данных',
  target: 20,
  processed: 12,
  queue: 0,
  captcha: true,
})
