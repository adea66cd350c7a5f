import { FRESH_SETTINGS, type PersonSettings } from './settings/userSettings'

/** A user of the service, with all that the service keeps for them. */
export interface Person {
  id: number
  username: string | null
  email: string | null
  telegramId: number | null
  /** Whether the desktop introduction is recorded as done. */
  introDone: boolean
  settings: PersonSettings
}

/** What a scenario says of a user; the rest is as on the first day. */
export type PersonSeed = Partial<Omit<Person, 'settings'>> & { settings?: Partial<PersonSettings> }

/** Everybody the service knows; the first is the one that a scenario is about. */
export class People {
  readonly #all: Person[]

  constructor(seeds: PersonSeed[]) {
    this.#all = seeds.map((seed, index) => ({
      id: 1042 + index * 35,
      username: null,
      email: null,
      telegramId: null,
      introDone: false,
      ...seed,
      settings: { ...FRESH_SETTINGS, ...seed.settings },
    }))
  }

  get all(): readonly Person[] {
    return this.#all
  }

  get first(): Person {
    const [first] = this.#all
    if (!first) throw new Error('the scenario has no user')
    return first
  }

  byId(id: number): Person | null {
    return this.#all.find((person) => person.id === id) ?? null
  }
}
