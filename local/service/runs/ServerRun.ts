import { ACCOUNT_BUDGET, type HhAccount, type Resume } from '../accounts/HhAccounts'
import type { StoredApplication } from '../applications/Application'
import type { Clock } from '../clock'
import { Captcha } from '../pictures/Captcha'
import {
  CANCELLED,
  CAPTCHA_IGNORED,
  NOTHING_LEFT,
  plannedEnding,
  REACHED,
  type RunEnding,
  SPENT,
} from './runEndings'
import {
  countOutcomes,
  type Obstacles,
  outcomeText,
  recordVacancy,
  type RunVacancy,
  vacanciesFor,
  vacancyAt,
} from './runStats'

export interface RunSeed {
  query: string
  /** How many applications it is to send. */
  target: number
  /** What it applies to, in this order. Without them it invents vacancies that fit the query, and never runs out. */
  vacancies?: RunVacancy[]
  /** The user has chosen the vacancies, so no filter excludes any of them. */
  chosen?: boolean
  /** What applies to this run. By default it is what the HH account has. */
  settings?: { resume?: string; minScore?: number | null; aiFilter?: boolean }
  /** The radar that started it. */
  radar?: { id: number; name: string }
  /** How many runs are ahead of it in the queue. */
  queue?: number
  /** Whether a captcha interrupts it half-way. */
  captcha?: boolean
  /** How many vacancies are already processed when the service starts. */
  processed?: number
  /** It ended this long before the service starts. */
  endedMinutesAgo?: number
}

const PLACE_MS = 4000
const VACANCY_MS = 2500
const CAPTCHA_LIFE_MS = 60_000
/** How long a captcha waits after the window has last asked for it. */
const UNSEEN_MS = 4 * 60_000

/** A simulated run on the server. It has no timers: each call works out from the clock how far it is. */
export class ServerRun {
  readonly accountId: number
  #startedAt: number
  #captcha: Captcha | null = null
  #captchaSince = 0
  #captchaSeen = 0
  #captchaAttempt = 0
  #captchaRejected = false
  #captchaDue: boolean
  #ended: { ending: RunEnding; at: number; processed: number } | null = null
  /** How many of its vacancies are already in the user's history. */
  #recorded = 0
  readonly #obstacles: Obstacles
  readonly #resume: Resume | undefined
  /** How it ends unless the user stops it, and after how many vacancies. */
  readonly #plan: { ending: RunEnding; processed: number }

  constructor(
    private readonly clock: Clock,
    private readonly account: HhAccount,
    /** The user's applications, to which it adds its own. */
    private readonly applications: StoredApplication[],
    private readonly seed: RunSeed,
  ) {
    this.accountId = account.id
    this.#startedAt = clock.now() + (seed.queue ?? 1) * PLACE_MS - (seed.processed ?? 0) * VACANCY_MS
    this.#captchaDue = seed.captcha ?? /капч/i.test(seed.query)
    const { resumes, selectedResume, filters } = account
    const {
      resume = selectedResume,
      minScore = filters.min_match_score,
      aiFilter = true,
    } = seed.settings ?? {}
    this.#resume = resumes.find(({ url }) => url === resume) ?? resumes[0]
    const { ending, share } = plannedEnding(account, resume, seed.query)
    const usual = minScore !== null ? 'match_score_below_threshold' : 'questions'
    this.#obstacles = {
      skip: seed.chosen ? null : ending.stopReason === 'filtered' ? 'keywords' : usual,
      aiFilter,
    }
    this.#plan = this.#planEnd(ending, Math.ceil(seed.target * share))
    if (seed.endedMinutesAgo !== undefined) {
      const end = clock.now() - seed.endedMinutesAgo * 60_000
      this.#startedAt = end - this.#plan.processed * VACANCY_MS
      this.#end(this.#plan.ending, end, this.#plan.processed)
    }
  }

  get alive(): boolean {
    this.goOn()
    return !this.#ended
  }

  /** Whether it is going to apply to this vacancy, which the user has chosen. */
  hasTaken(url: string): boolean {
    return (
      this.alive && this.seed.chosen === true && (this.seed.vacancies ?? []).some((one) => one.url === url)
    )
  }

  cancel(): void {
    if (this.alive) this.#end(CANCELLED, this.clock.now(), this.#processedAt(this.clock.now()))
  }

  status() {
    this.goOn()
    const now = this.clock.now()
    const waiting = this.#startedAt - now
    const common = { hh_session_id: this.accountId, run_id: null }
    if (waiting > 0 && !this.#ended) {
      const waited = (this.seed.queue ?? 1) * PLACE_MS - waiting
      return {
        ...common,
        state: 'queued',
        progress: 0,
        message: 'Запуск ждёт свободного места',
        stats: null,
        queue_position: Math.ceil(waiting / PLACE_MS),
        queue_wait_seconds: Math.round(waited / 1000),
      }
    }
    const processed = this.#ended?.processed ?? this.#processedAt(now)
    return {
      ...common,
      state: this.#ended?.ending.state ?? (this.#captcha ? 'captcha' : 'running'),
      progress: this.#progress(processed),
      message: this.#message(processed),
      stats: this.#stats(processed),
      captcha_attempt: this.#captchaAttempt,
      captcha_rejected: this.#captchaRejected,
    }
  }

  /** The dashboard's summary of the run, or null while it is active. */
  report() {
    if (this.alive || !this.#ended) return null
    const { ending, at, processed } = this.#ended
    const { ai_filter, skipped } = countOutcomes(processed, this.#obstacles)
    const stats = this.#stats(processed)
    const { skip } = this.#obstacles
    const reasons = { ai_filter, ...(skip && { [skip]: skipped }) }
    return {
      hh_session_id: this.accountId,
      finished_at: new Date(at).toISOString(),
      state: ending.state,
      message: ending.message,
      stats: {
        ...stats,
        skipped: ai_filter + skipped,
        stop_reason: ending.stopReason ?? null,
        skip_reasons: Object.fromEntries(Object.entries(reasons).filter(([, count]) => count)),
        error_reasons: stats.error ? { timeout: stats.error } : {},
      },
    }
  }

  /** The captcha's picture, if there is one. Each call keeps the captcha from timing out. */
  captchaFrame() {
    this.goOn()
    this.#captchaSeen = this.clock.now()
    return this.#captcha?.frame ?? null
  }

  get captchaText(): string | null {
    return this.#captcha?.text ?? null
  }

  /** Returns false when the answer belongs to an earlier picture. */
  answerCaptcha(answer: string, frameId: string): boolean {
    this.goOn()
    if (!this.#captcha || this.#captcha.frame.id !== frameId) return false
    this.#captchaRejected = this.#captcha.text !== answer
    if (this.#captchaRejected) {
      this.#captcha.renew()
      this.#captchaAttempt++
    } else {
      // The wait for the answer does not count as work.
      this.#startedAt += this.clock.now() - this.#captchaSince
      this.#captcha = null
    }
    return true
  }

  /** Does what is due by now. The service calls it before each request, so that all pages show the same numbers. */
  goOn(): void {
    if (this.#ended) return
    const now = this.clock.now()
    if (this.#captcha) {
      if (now > this.#captchaSeen + UNSEEN_MS) this.#end(CAPTCHA_IGNORED, now, this.#processedAt(now))
      return
    }
    const half = Math.ceil(this.seed.target / 2)
    if (this.#captchaDue && this.#processedAt(now) >= half) {
      this.#captchaDue = false
      this.#captcha = new Captcha(this.clock, CAPTCHA_LIFE_MS)
      this.#captchaSince = this.#startedAt + half * VACANCY_MS
      this.#captchaSeen = now
      this.#captchaAttempt++
    }
    this.#record(this.#processedAt(now))
    const { ending, processed } = this.#plan
    const finish = this.#startedAt + processed * VACANCY_MS
    if (!this.#captcha && now >= finish) this.#end(ending, finish, processed)
  }

  #processedAt(now: number): number {
    const worked = (this.#captcha ? this.#captchaSince : now) - this.#startedAt
    return Math.min(this.#plan.processed, Math.max(0, Math.floor(worked / VACANCY_MS)))
  }

  #end(ending: RunEnding, at: number, processed: number): void {
    this.#ended = { ending, at, processed }
    this.#captcha = null
    this.#record(processed)
    ending.changes?.(this.account, at)
  }

  /** It goes on until it has sent its applications, the account may send no more, or no vacancy is left. */
  #planEnd(ending: RunEnding, wanted: number): { ending: RunEnding; processed: number } {
    // An earlier run is already part of what the account has used.
    const allowed = this.seed.endedMinutesAgo === undefined ? ACCOUNT_BUDGET - this.account.used : Infinity
    const available = this.seed.vacancies?.length ?? Infinity
    const processed = vacanciesFor(Math.min(wanted, allowed), available, this.#obstacles)
    const { applied } = countOutcomes(processed, this.#obstacles)
    if (applied === wanted) return { ending, processed }
    if (applied === allowed) return { ending: SPENT, processed }
    return { ending: ending === REACHED ? NOTHING_LEFT : ending, processed }
  }

  /** Adds its first vacancies to the user's history, apart from those that are there. */
  #record(processed: number): void {
    while (this.#recorded < processed) {
      const vacancy = vacancyAt(this.seed, this.#recorded)
      recordVacancy(vacancy, ++this.#recorded, {
        at: this.#startedAt + this.#recorded * VACANCY_MS,
        account: this.account,
        applications: this.applications,
        obstacles: this.#obstacles,
        radar: this.seed.radar,
      })
    }
  }

  #progress(processed: number): number {
    if (this.#ended?.ending.state === 'done') return 100
    return Math.round((countOutcomes(processed, this.#obstacles).applied / this.seed.target) * 100)
  }

  #stats(processed: number) {
    const { applied, ai_filter, error } = countOutcomes(processed, this.#obstacles)
    return {
      applied,
      error,
      processed_vacancies: processed,
      target_vacancies: this.seed.target,
      filtered_ai: ai_filter,
      fallback_letter_applied: Math.floor(applied / 12),
      unscored_applied: 0,
      resume_title: this.#resume?.title ?? null,
    }
  }

  #message(processed: number): string {
    if (this.#ended) return this.#ended.ending.message
    if (this.#captcha) return 'HH просит ввести символы с картинки'
    return processed
      ? outcomeText(vacancyAt(this.seed, processed - 1), processed, this.#obstacles)
      : `Ищем вакансии: ${this.seed.query}`
  }
}
