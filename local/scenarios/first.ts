import { NEWCOMER } from './people'
import type { Scenario } from './Scenario'

/** A new user: no board is connected, and the browser that works on them is not downloaded yet. */
export const first: Scenario = {
  service: { people: [NEWCOMER] },
  sidecar: { chromium: 'missing' },
}
