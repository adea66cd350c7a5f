import { everyday } from './default'
import type { Scenario } from './Scenario'

/** A run that waits for the user to solve a captcha. */
export const captcha: Scenario = {
  service: everyday.service,
  sidecar: {
    ...everyday.sidecar,
    runs: [
      { board: 'hh', query: 'продуктовый аналитик', target: 25, startedMinutesAgo: 1530, tookMinutes: 41 },
      {
        board: 'hh',
        query: 'аналитик данных',
        target: 20,
        startedMinutesAgo: 17,
        steps: 11,
        needs: 'captcha',
      },
    ],
  },
}
