import { ANNA, QUIET_ACCOUNT } from './people'
import type { Scenario } from './Scenario'

/** All boards are connected, and there are no runs yet. */
export const empty: Scenario = {
  service: {
    people: [
      {
        ...ANNA,
        hhAccounts: [QUIET_ACCOUNT],
        applications: 0,
        radars: [],
        usedElsewhere: { hh: 0, linkedin: 0, avito: 0 },
      },
    ],
  },
  sidecar: {
    sessions: ['hh', 'linkedin', 'avito'],
    hhAccounts: [{ display_name: 'Анна Соколова', hh_email: 'anna.sokolova@example.com' }],
  },
}
