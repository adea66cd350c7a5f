import { HhAccounts, type HhAccountSeed } from './accounts/HhAccounts'
import type { Application, StoredApplication } from './applications/Application'
import { type Contact, sampleContacts } from './applications/contacts'
import { countSent } from './applications/countSent'
import { sampleApplications, sentLately } from './applications/sampleApplications'
import type { Clock } from './clock'
import type { HhLogin } from './hhLogin/HhLogin'
import { type Radar, type RadarSeed, seededRadars } from './radars/radar'
import type { SavedReview } from './resume/history'
import type { BuilderRun } from './resumeBuilder/BuilderRun'
import { type RunSeed, ServerRun } from './runs/ServerRun'
import { type ChatReplies, FRESH_CHAT_REPLIES } from './settings/chatReplyEndpoints'
import type { OwnProvider } from './settings/models'
import { FRESH_SETTINGS, type PersonSettings } from './settings/userSettings'
import type { SkillTestRun } from './skillTests/SkillTestRun'
import { FRESH_FEED, type PersonalFeed } from './vacancies/PersonalFeed'
import type { SwipeMemory } from './vacancies/SwipeMemory'

/** The simple fields of a user's record. A scenario can set each of them. */
interface Profile {
  username: string | null
  email: string | null
  telegramId: number | null
  /** The user name in Telegram, which not everybody has. */
  telegramName: string | null
  linkedProviders: string[]
  /** Whether the user has finished the desktop introduction. */
  introDone: boolean
  notifications: { schedule_complete: boolean; new_vacancies: boolean }
  ownProvider: OwnProvider | null
  chatReplies: ChatReplies
  /** Ids of the ticked criteria of the resume checklist. */
  checklist: string[]
  /** The most days in a row with applications. */
  bestStreak: number
  /** Reviews of the user's resumes, the newest first. */
  reviews: SavedReview[]
  /** Raising the resume in HH's search: whether it is automatic, at which UTC hours, and the time of the last one. */
  boost: { enabled: boolean; hours: number[] | null; lastAt: number | null }
  /** Today's applications that belong to no HH account of the service, by job board. They are in `applications`, too. */
  usedElsewhere: Record<Application['platform'], number>
  /** The LinkedIn account is new to automatic applications, so its limits are lower for now. */
  linkedInWarmsUp: boolean
}

/** A user of the service, with everything that is stored for them. */
export interface Person extends Profile {
  id: number
  settings: PersonSettings
  hhAccounts: HhAccounts
  /** All attempts to apply, the newest first. */
  applications: StoredApplication[]
  /** Recruiters on LinkedIn. */
  contacts: Contact[]
  /** For which applications interview questions exist, and how many answers the AI has judged. */
  interviews: { prepared: Set<number>; feedbacks: number }
  /** Saved searches of all HH accounts. */
  radars: Radar[]
  feed: PersonalFeed
  /** By HH account; null stands for none. */
  swipes: Map<number | null, SwipeMemory>
  /** The latest server run, active or finished. */
  run: ServerRun | null
  /** The dashboard's summary of the run before `run`. */
  earlierReport: ReturnType<ServerRun['report']>
  /** Resumes that were made in the builder, the oldest first. */
  builderRuns: BuilderRun[]
  /** The latest skill test, active or finished. */
  skillTest: SkillTestRun | null
  /** The HH sign-in in progress. */
  hhLogin: HhLogin | null
}

/** A user as a scenario describes them. Everything left out has the values of a new user. */
export type PersonSeed = Partial<Profile> & {
  settings?: Partial<PersonSettings>
  hhAccounts?: HhAccountSeed[]
  /** How many applications of the past months there are. */
  applications?: number
  radars?: RadarSeed[]
  /** A run of the active account. */
  run?: RunSeed
}

const FIRST_ID = 1042

function createPerson(
  { settings, hhAccounts, applications = 0, radars, run, ...profile }: PersonSeed,
  id: number,
  clock: Clock,
): Person {
  const accounts = new HhAccounts(hhAccounts ?? [], id * 10)
  const allRadars = seededRadars(radars ?? [], accounts.all, clock.now())
  const sample = sampleApplications(applications, {
    now: clock.now(),
    accountId: accounts.active?.id ?? null,
    radars: allRadars.filter(({ mode }) => mode === 'apply'),
  })
  const { linkedin, avito } = profile.usedElsewhere ?? { linkedin: 0, avito: 0 }
  sample.push(
    ...sentLately('linkedin', linkedin, { now: clock.now(), firstId: applications + 1 }),
    ...sentLately('avito', avito, { now: clock.now(), firstId: applications + linkedin + 1 }),
  )
  const lastRun = run && accounts.active ? new ServerRun(clock, accounts.active, sample, run) : null
  const usedElsewhere = { hh: 0, linkedin, avito }
  countSent({ applications: sample, hhAccounts: accounts, usedElsewhere }, clock.now())
  for (const [index, account] of accounts.all.entries()) {
    const missing = (hhAccounts?.[index]?.used ?? 0) - account.used
    const firstId = Math.max(0, ...sample.map(({ id }) => id)) + 1
    sample.push(...sentLately('hh', missing, { now: clock.now(), firstId, accountId: account.id }))
  }
  sample.sort((one, other) => Date.parse(other.applied_at) - Date.parse(one.applied_at))
  return {
    id,
    username: null,
    email: null,
    telegramId: null,
    telegramName: null,
    linkedProviders: ['yandex'],
    introDone: false,
    notifications: { schedule_complete: true, new_vacancies: true },
    ownProvider: null,
    chatReplies: { ...FRESH_CHAT_REPLIES },
    checklist: [],
    bestStreak: 0,
    reviews: [],
    boost: { enabled: false, hours: null, lastAt: null },
    linkedInWarmsUp: true,
    // Copied, because one process can start several services from the same scenario.
    ...structuredClone(profile),
    settings: { ...FRESH_SETTINGS, ...settings },
    usedElsewhere,
    hhAccounts: accounts,
    applications: sample,
    contacts: sample.length ? sampleContacts(clock.now()) : [],
    interviews: { prepared: new Set(), feedbacks: 0 },
    radars: allRadars,
    feed: structuredClone(FRESH_FEED),
    swipes: new Map(),
    run: lastRun,
    earlierReport: null,
    builderRuns: [],
    skillTest: null,
    hhLogin: null,
  }
}

/** All users. The first is the scenario's main user. */
export class People {
  readonly #all: Person[]

  constructor(seeds: PersonSeed[], clock: Clock) {
    this.#all = seeds.map((seed, index) => createPerson(seed, FIRST_ID + index * 35, clock))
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
