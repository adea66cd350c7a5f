import type { PersonSeed } from './people'

/** The service's part of a scenario. */
export interface ServiceScenario {
  /** The first is signed in. The others can be chosen on the sign-in page. */
  people: PersonSeed[]
}
