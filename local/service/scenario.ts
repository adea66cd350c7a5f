import type { PersonSeed } from './people'

/** The service's half of a scenario. */
export interface ServiceScenario {
  /** The first is the one who is signed in; the others can be chosen on the sign-in page. */
  people: PersonSeed[]
}

const NEWCOMER: PersonSeed = { email: 'novichok@example.com', username: 'Новый пользователь' }

const SCENARIOS: Record<string, ServiceScenario> = {
  default: {
    people: [
      {
        email: 'anna.kovaleva@example.com',
        username: 'Анна Ковалёва',
        telegramId: 512_874_103,
        introDone: true,
      },
      NEWCOMER,
    ],
  },
  first: { people: [NEWCOMER] },
}

export function serviceScenario(name: string): ServiceScenario {
  const scenario = SCENARIOS[name]
  if (!scenario)
    throw new Error(`unknown scenario "${name}"; there are: ${Object.keys(SCENARIOS).join(', ')}`)
  return scenario
}
