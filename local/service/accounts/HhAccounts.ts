import type { ResumeEdit } from '../resume/history'
import type { Advice, ResumeText } from '../resume/resumeText'
import { type Filters, FRESH_FILTERS } from '../settings/userSettings'
import type { TestOutcome } from '../skillTests/catalogue'

const MAX_HH_ACCOUNTS = 5
/** How many applications one account may send within 24 hours. */
export const ACCOUNT_BUDGET = 200

export interface Resume {
  url: string
  title: string
  /** What else it says; `textOf` reads it. */
  text?: ResumeText
  /** What an AI says about it, where the scenario has it written. */
  advice?: Advice
}

/** An HH account that a user has linked, with the settings that belong to this account. */
export interface HhAccount {
  id: number
  /** The user's own name for it. */
  label: string
  /** An e-mail, a phone number's digits, or "provider:login". */
  identity: string
  displayName: string
  valid: boolean
  /** The id of the account that this one duplicates. */
  duplicateOf: number | null
  pausedUntil: number | null
  /** Applications within the last 24 hours. */
  used: number
  /** When the first of them will no longer count. */
  resetAt: number | null
  resumes: Resume[]
  /** The board hides the resumes until the user confirms something on its site. */
  resumesBlocked: boolean
  selectedResume: string | null
  filters: Filters
  /** What the AI should heed in letters; null until the user has written something for this account. */
  letterWishes: string | null
  /** Changes that were written to its resumes, the newest first. */
  resumeEdits: ResumeEdit[]
  /** Results of skill tests, by `variantKey`. */
  skillTests: Record<string, TestOutcome>
  blacklist: { id: number; company_name: string }[]
}

export type HhAccountSeed = Partial<Omit<HhAccount, 'id' | 'filters' | 'blacklist'>> & {
  identity: string
  filters?: Partial<Filters>
  blacklist?: string[]
}

/** A user's linked accounts. Server runs and account settings use the active one. */
export class HhAccounts {
  #all: HhAccount[] = []
  #active: HhAccount | null = null
  /** Whoever signs in to one of them again finds its applications and settings. */
  #unlinked: HhAccount[] = []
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

  add(added: HhAccountSeed): HhAccount {
    const former = this.#unlinked.find(({ identity }) => identity === added.identity)
    if (former) {
      this.#unlinked = this.#unlinked.filter((other) => other !== former)
      this.#all.push(Object.assign(former, { valid: true }))
      return former
    }
    const { filters, blacklist = [], resumes = [], resumeEdits = [], skillTests = {}, ...seed } = added
    const account: HhAccount = {
      id: ++this.#lastId,
      label: '',
      displayName: '',
      valid: true,
      duplicateOf: null,
      pausedUntil: null,
      used: 0,
      resetAt: null,
      resumesBlocked: false,
      selectedResume: null,
      letterWishes: null,
      ...seed,
      // Copies, because several services can start from the same scenario.
      resumes: structuredClone(resumes),
      resumeEdits: structuredClone(resumeEdits),
      skillTests: { ...skillTests },
      filters: { ...FRESH_FILTERS, ...filters },
      blacklist: blacklist.map((company_name, index) => ({ id: index + 1, company_name })),
    }
    this.#all.push(account)
    return account
  }

  activate(account: HhAccount): void {
    this.#active = account
  }

  /** Removes an account. If it was active, the next valid one becomes active. */
  remove(account: HhAccount): void {
    this.#all = this.#all.filter((other) => other !== account)
    if (!account.duplicateOf) this.#unlinked.push(account)
    for (const other of this.#all) if (other.identity === account.identity) other.duplicateOf = null
    if (this.#active === account) this.#active = this.#all.find((other) => other.valid) ?? null
  }
}
