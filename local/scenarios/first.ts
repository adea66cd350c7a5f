import { NEWCOMER } from './people'
import type { Scenario } from './Scenario'

/** The first minute: no board is connected, and the browser for them is still to be downloaded. */
export const first: Scenario = {
  service: { people: [NEWCOMER] },
  sidecar: { chromium: 'missing' },
}
