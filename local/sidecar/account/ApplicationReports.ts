import type { Vacancy } from '../market/Vacancy'
import type { Sidecar } from '../Sidecar'
import { type Board, BOARDS, type UserState } from '../state/UserState'
import { callService } from './serviceApi'

const TIMEOUT_MS = 5000
const RETRY_MS = 30_000
/** After these errors a report is repeated. Other refusals are final. */
const TRY_AGAIN = new Set([401, 408, 429])

/** What the service tells of the limits. It can leave out any part. */
interface Limits {
  platforms?: Partial<Record<Board, { used: number; limit: number | null }>> | null
  linkedin_governor?: { daily_limit?: number; week: number; weekly_limit: number } | null
}

/**
 * Reports each sent application to the service, which counts them, and knows from it how many more each job board
 * allows. Unsent reports are stored and sent later.
 */
export class ApplicationReports {
  readonly #sidecar: Sidecar
  #timer: NodeJS.Timeout | undefined
  /** Reports and questions about the limits go one by one: a report on its way might count twice, or not at all. */
  #last = Promise.resolve()
  #learning: Promise<void> | null = null
  readonly #left = new Map<Board, number>()
  /** Whether the service has told the limits since the start. */
  areKnown = false

  constructor(sidecar: Sidecar) {
    this.#sidecar = sidecar
  }

  /** `user` owns the run: someone else may have signed in since it began. */
  add(user: UserState, { board: platform, title, employer, url }: Vacancy): void {
    const sentAt = new Date().toISOString()
    user.unreported.push({ platform, title, employer, url, sent_at: sentAt })
    this.#left.set(platform, this.left(platform) - 1)
    this.send()
  }

  /** How many more applications the board allows now. Until the service has told it, there is no limit. */
  left(board: Board): number {
    return this.#left.get(board) ?? Infinity
  }

  /** Asks the service for the limits, which also change with the time and with its own runs. */
  learnLimits(): Promise<void> {
    this.#learning ??= this.#afterOthers(async () => {
      this.#learning = null
      const { session, apiOrigin } = this.#sidecar
      if (session.userId === null) return
      const answer = await callService(apiOrigin, '/limits', {
        token: session.token(),
        timeoutMs: TIMEOUT_MS,
      })
      if (answer?.status === 200) this.#take(answer.body ?? {})
    })
    return this.#learning
  }

  #take({ platforms, linkedin_governor: governor }: Limits): void {
    this.areKnown = true
    for (const board of BOARDS) {
      const { used, limit } = platforms?.[board] ?? { used: 0, limit: null }
      const allowed = [(limit ?? Infinity) - used]
      // Its limits can be 0 for none.
      if (board === 'linkedin' && governor)
        allowed.push(
          (governor.daily_limit || Infinity) - used,
          (governor.weekly_limit || Infinity) - governor.week,
        )
      const unreported =
        this.#sidecar.userOrNull?.unreported.filter(({ platform }) => platform === board) ?? []
      this.#left.set(board, Math.min(...allowed) - unreported.length)
    }
  }

  #afterOthers(work: () => Promise<void>): Promise<void> {
    return (this.#last = this.#last.then(work, work))
  }

  /** Sends all stored reports in the background. */
  send(delayMs = 0): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => void this.#afterOthers(() => this.#sendAll()), delayMs).unref()
  }

  async #sendAll(): Promise<void> {
    for (let user = this.#sidecar.userOrNull; user?.unreported.length; user = this.#sidecar.userOrNull) {
      const [body] = user.unreported
      const options = { token: this.#sidecar.session.token(), timeoutMs: TIMEOUT_MS }
      const answer = await callService(this.#sidecar.apiOrigin, '/agent/applications', {
        ...options,
        method: 'POST',
        body,
      })
      if (!answer || TRY_AGAIN.has(answer.status) || answer.status >= 500) return this.send(RETRY_MS)
      user.unreported.shift()
      this.#sidecar.save()
    }
  }
}
