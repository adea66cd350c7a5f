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
  #isReporting = false
  /** Reports and questions about the limits go one by one: a report on its way might count twice, or not at all. */
  #last = Promise.resolve()
  #learning: Promise<void> | null = null
  /** Questions about the limits whose answers are on their way. */
  #asked = 0
  readonly #left = new Map<Board, number>()
  /** Whether the service has told the limits of the user who is signed in. */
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

  /** Whether the board allowed no more applications, and an answer is on its way that may say otherwise. */
  isAsking(board: Board): boolean {
    return this.#asked > 0 && this.left(board) <= 0
  }

  /** Call it when someone else has signed in. */
  forgetLimits(): void {
    this.areKnown = false
    this.#left.clear()
  }

  /** Asks the service for the limits, which also change with the time and with its own runs. */
  learnLimits(): Promise<void> {
    if (!this.#learning) {
      this.#asked++
      this.#learning = this.#afterOthers(() => this.#ask()).finally(() => this.#asked--)
    }
    return this.#learning
  }

  async #ask(): Promise<void> {
    this.#learning = null
    const { session, apiOrigin } = this.#sidecar
    const { userId } = session
    if (userId === null) return
    const answer = await callService(apiOrigin, '/limits', { token: session.token(), timeoutMs: TIMEOUT_MS })
    if (answer?.status === 200 && session.userId === userId) this.#take(answer.body ?? {})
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

  /** Sends all stored reports in the background, one after the other: a question about the limits comes in between. */
  send(delayMs = 0): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => {
      // The next one follows by itself.
      if (this.#isReporting) return
      this.#isReporting = true
      void this.#afterOthers(() => this.#sendNext()).finally(() => (this.#isReporting = false))
    }, delayMs).unref()
  }

  async #sendNext(): Promise<void> {
    const user = this.#sidecar.userOrNull
    const [body] = user?.unreported ?? []
    if (!user || !body) return
    const answer = await callService(this.#sidecar.apiOrigin, '/agent/applications', {
      token: this.#sidecar.session.token(),
      timeoutMs: TIMEOUT_MS,
      method: 'POST',
      body,
    })
    if (!answer || TRY_AGAIN.has(answer.status) || answer.status >= 500) return this.send(RETRY_MS)
    user.unreported.shift()
    this.#sidecar.save()
    this.send()
  }
}
