import { type Filters, FRESH_FILTERS } from '../settings/userSettings'

export const MAX_HH_ACCOUNTS = 5
/** How many applications one account may send in a rolling day. */
export const ACCOUNT_BUDGET = 200

export interface Resume {
  url: string
  title: string
}

/** What has come of an account's applications. */
export interface Activity {
  /** Applications of the last seven days, the oldest day first. */
  daily: number[]
  /** Where the sent applications stand now. */
  funnel: Record<'sent' | 'viewed' | 'invited' | 'interview' | 'offer' | 'declined', number>
  skipped: number
  error: number
  employers: { name: string; count: number }[]
}

export const NO_ACTIVITY: Activity = {
  daily: [0, 0, 0, 0, 0, 0, 0],
  funnel: { sent: 0, viewed: 0, invited: 0, interview: 0, offer: 0, declined: 0 },
  skipped: 0,
  error: 0,
  employers: [],
}

/** An account of the job board that is linked to a user, with what belongs to it alone. */
export interface HhAccount {
  id: number
  /** The user's own name for it. */
  label: string
  /** How it signs in: an e-mail, phone digits, or an id behind its provider's prefix. */
  identity: string
  displayName: string
  valid: boolean
  /** The account that this one links a second time. */
  duplicateOf: number | null
  pausedUntil: number | null
  /** Applications counted in the running day. */
  used: number
  resumes: Resume[]
  /** The board hides the resumes until their owner proves something there. */
  resumesBlocked: boolean
  selectedResume: string | null
  filters: Filters
  blacklist: { id: number; company_name: string }[]
  activity: Activity
}

export type HhAccountSeed = Partial<Omit<HhAccount, 'id' | 'filters' | 'blacklist'>> & {
  identity: string
  filters?: Partial<Filters>
  blacklist?: string[]
}

/** One user's linked accounts; at most one is active, and server runs and settings are its own. */
export class HhAccounts {
  #all: HhAccount[] = []
  #active: HhAccount | null = null
  #lastId: number

  /** The first seed becomes the active account. */
  constructor(seeds: HhAccountSeed[], firstId: number) {
    this.#lastId = firstId - 1
    for (const seed of seeds) this.add(seed)
    this.#active = this.#all[0] ?? null
  }

  get all(): readonly HhAccount[] {
    return this.#all
  }

  get active(): HhAccount | null {
    return this.#active
  }

  get full(): boolean {
    return this.#all.length >= MAX_HH_ACCOUNTS
  }

  byId(id: number): HhAccount | null {
    return this.#all.find((account) => account.id === id) ?? null
  }

  byIdentity(identity: string): HhAccount | null {
    return this.#all.find((account) => account.identity === identity && !account.duplicateOf) ?? null
  }

  add({ filters, blacklist = [], ...seed }: HhAccountSeed): HhAccount {
    const account: HhAccount = {
      id: ++this.#lastId,
      label: '',
      displayName: '',
      valid: true,
      duplicateOf: null,
      pausedUntil: null,
      used: 0,
      resumes: [],
      resumesBlocked: false,
      selectedResume: null,
      activity: NO_ACTIVITY,
      ...seed,
      filters: { ...FRESH_FILTERS, ...filters },
      blacklist: blacklist.map((company_name, index) => ({ id: index + 1, company_name })),
    }
    this.#all.push(account)
    return account
  }

  activate(account: HhAccount): void {
    this.#active = account
  }

  /** When the active account goes, the next one that still works takes its place. */
  remove(account: HhAccount): void {
    this.#all = this.#all.filter((other) => other !== account)
    if (this.#active === account) this.#active = this.#all.find((other) => other.valid) ?? null
  }
}
