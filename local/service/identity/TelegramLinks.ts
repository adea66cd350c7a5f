import { randomBytes } from 'node:crypto'
import type { Clock } from '../clock'
import { resumesOf } from '../hhLogin/jobBoard'
import type { Person } from '../people'

const LIFE_MS = 15 * 60 * 1000

/** An HH account that belongs to a profile in the bot. `personId` may move its data to their own profile. */
interface Transfer {
  personId: number
  identity: string
}

interface Link {
  person: Person
  transfer: Transfer | null
  until: number
  status: 'waiting' | 'confirm_required' | 'linked' | 'transferred' | 'error'
  message?: string
}

/** The buttons of the bot. "start_taken" stands for "Start", clicked by somebody whose Telegram another user has linked. */
export type BotButton = 'start' | 'start_taken' | 'merge' | 'cancel'

/** Links that open the Telegram bot, each with its current state. */
export class TelegramLinks {
  readonly #clock: Clock
  readonly #links = new Map<string, Link>()
  readonly #transfers = new Map<string, Transfer>()

  constructor(clock: Clock) {
    this.#clock = clock
  }

  offerTransfer(personId: number, identity: string): string {
    const token = randomBytes(18).toString('base64url')
    this.#transfers.set(token, { personId, identity })
    return token
  }

  /** Returns the new link's token, or null when the transfer token is unknown or another user's. */
  start(person: Person, transferToken: string | undefined): string | null {
    const transfer = transferToken === undefined ? null : this.#transfers.get(transferToken)
    if (transfer === undefined || (transfer && transfer.personId !== person.id)) return null
    const token = randomBytes(12).toString('base64url')
    this.#links.set(token, { person, transfer, until: this.#clock.now() + LIFE_MS, status: 'waiting' })
    return token
  }

  status(token: string, person: Person): { status: string; message?: string } {
    const link = this.#links.get(token)
    const open = link?.status === 'waiting' || link?.status === 'confirm_required'
    if (!link || link.person !== person || (open && link.until <= this.#clock.now()))
      return { status: 'expired' }
    return { status: link.status, message: link.message }
  }

  /** Handles a click in the bot. Returns false when the bot shows no such button. */
  press(token: string, button: BotButton): boolean {
    const link = this.#links.get(token)
    if (!link || link.until <= this.#clock.now()) return false
    if (link.status === 'waiting' && (button === 'start' || button === 'start_taken')) {
      const merges = link.transfer !== null || button === 'start_taken'
      if (merges) link.status = 'confirm_required'
      else this.#connect(link)
      return true
    }
    if (link.status !== 'confirm_required') return false
    if (button === 'merge') this.#connect(link)
    if (button === 'cancel') {
      link.status = 'error'
      link.message = 'Объединение отменено в боте. Аккаунты остались как были.'
    }
    return button === 'merge' || button === 'cancel'
  }

  /** The main button that the bot shows now, or null when the link is finished. */
  asks(token: string): 'start' | 'merge' | null {
    const status = this.#links.get(token)?.status
    if (status === 'waiting') return 'start'
    return status === 'confirm_required' ? 'merge' : null
  }

  #connect(link: Link): void {
    link.person.telegramId ??= 600_000_000 + link.person.id
    if (!link.transfer) {
      link.status = 'linked'
      return
    }
    const accounts = link.person.hhAccounts
    const { identity } = link.transfer
    const account = accounts.byIdentity(identity) ?? accounts.add({ identity, resumes: resumesOf(identity) })
    accounts.activate(account)
    link.status = 'transferred'
  }
}
