import type { HhAccount, Resume } from '../accounts/HhAccounts'
import type { StoredApplication } from '../applications/Application'
import type { Clock } from '../clock'
import { Captcha } from '../pictures/Captcha'
import { CANCELLED, CAPTCHA_IGNORED, plannedEnding, type RunEnding, SPENT } from './runEndings'
import {
  countOutcomes,
  outcomeText,
  recordRun,
  type RunVacancy,
  vacanciesWithinBudget,
  vacancyAt,
} from './runStats'

export interface RunSeed {
  query: string
  target: number
  /** What it applies to, in this order. When they run out, it invents vacancies that fit the query. */
  vacancies?: RunVacancy[]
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
  /** Most vacancies don't pass the filters. */
  readonly #strict: boolean
  readonly #skipReason: string
  readonly #resume: Resume | undefined
  /** How it ends unless the user stops it, and after how many vacancies. */
  readonly #plan: { ending: RunEnding; processed: number }

  constructor(
    private readonly clock: Clock,
    private readonly account: HhAccount,
    /** The user's applications, to which it adds its own when it ends. */
    private readonly applications: StoredApplication[],
    private readonly seed: RunSeed,
  ) {
    this.accountId = account.id
    this.#startedAt = clock.now() + (seed.queue ?? 1) * PLACE_MS - (seed.processed ?? 0) * VACANCY_MS
    this.#captchaDue = seed.captcha ?? /капч/i.test(seed.query)
    const { ending, share } = plannedEnding(account, seed.query)
    const byScore = account.filters.min_match_score !== null
    this.#strict = byScore || ending.stopReason === 'filtered'
    this.#skipReason = byScore ? 'match_score_below_threshold' : this.#strict ? 'keywords' : 'questions'
    const { resumes, selectedResume } = account
    this.#resume = resumes.find(({ url }) => url === selectedResume) ?? resumes[0]
    const planned = Math.ceil(seed.target * share)
    const allowed = vacanciesWithinBudget(account.used, seed.target, this.#strict)
    this.#plan = allowed < planned ? { ending: SPENT, processed: allowed } : { ending, processed: planned }
    if (seed.endedMinutesAgo !== undefined)
      this.#end(this.#plan.ending, clock.now() - seed.endedMinutesAgo * 60_000, this.#plan.processed)
  }

  get alive(): boolean {
    this.#goOn()
    return !this.#ended
  }

  cancel(): void {
    if (this.alive) this.#end(CANCELLED, this.clock.now(), this.#processedAt(this.clock.now()))
  }

  status() {
    this.#goOn()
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
      progress: Math.round((processed / this.seed.target) * 100),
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
    const { ai_filter, skipped } = countOutcomes(processed, this.#strict)
    const stats = this.#stats(processed)
    const reasons = { ai_filter, [this.#skipReason]: skipped }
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
    this.#goOn()
    this.#captchaSeen = this.clock.now()
    return this.#captcha?.frame ?? null
  }

  get captchaText(): string | null {
    return this.#captcha?.text ?? null
  }

  /** Returns false when the answer belongs to an earlier picture. */
  answerCaptcha(answer: string, frameId: string): boolean {
    this.#goOn()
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

  #goOn(): void {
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
      return
    }
    const { ending, processed } = this.#plan
    const finish = this.#startedAt + processed * VACANCY_MS
    if (now >= finish) this.#end(ending, finish, processed)
  }

  #processedAt(now: number): number {
    const worked = (this.#captcha ? this.#captchaSince : now) - this.#startedAt
    return Math.min(this.seed.target, Math.max(0, Math.floor(worked / VACANCY_MS)))
  }

  #end(ending: RunEnding, at: number, processed: number): void {
    this.#ended = { ending, at, processed }
    this.#captcha = null
    recordRun(this.account, this.applications, {
      at,
      vacancies: Array.from({ length: processed }, (_, index) => vacancyAt(this.seed, index)),
      strict: this.#strict,
      radar: this.seed.radar,
    })
    ending.changes?.(this.account, at)
  }

  #stats(processed: number) {
    const { applied, ai_filter, error } = countOutcomes(processed, this.#strict)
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
      ? outcomeText(vacancyAt(this.seed, processed - 1), processed, this.#strict)
      : `Ищем вакансии: ${this.seed.query}`
  }
}
