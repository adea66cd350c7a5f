import type { PersonSeed } from './people'

/** The service's half of a scenario. */
export interface ServiceScenario {
  /** The first is the one who is signed in; the others can be chosen on the sign-in page. */
  people: PersonSeed[]
}
