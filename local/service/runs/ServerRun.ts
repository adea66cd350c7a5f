import type { HhAccount } from '../accounts/HhAccounts'
import type { Clock } from '../clock'
import { Captcha } from '../pictures/Captcha'

export interface RunSeed {
  query: string
  target: number
  /** How many runs are ahead of it in the queue. */
  queue?: number
  /** Whether a captcha interrupts it half-way. */
  captcha?: boolean
  /** How many vacancies are already processed when the service starts. */
  processed?: number
}

const PLACE_MS = 4000
const VACANCY_MS = 2500
const CAPTCHA_LIFE_MS = 60_000
/** How long a captcha waits after the window has last asked for it. */
const UNSEEN_MS = 4 * 60_000

const VACANCIES = [
  'Ведущий аналитик данных, «Синий Кит»',
  'Продуктовый аналитик, «Тёплый Стек»',
  'Аналитик данных в команду логистики, «Северная Почта»',
  'BI-разработчик, «Радуга Данных»',
  'Старший аналитик клиентского опыта и исследований рынка, «Объединённая розничная компания»',
  'Аналитик DWH, «Банк Маяк»',
  'Системный аналитик, «Клевер Софт»',
]

type EndState = 'done' | 'cancelled' | 'failed'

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
  #ended: { state: EndState; at: number; processed: number } | null = null

  constructor(
    private readonly clock: Clock,
    private readonly account: HhAccount,
    private readonly seed: RunSeed,
  ) {
    this.accountId = account.id
    this.#startedAt = clock.now() + (seed.queue ?? 1) * PLACE_MS - (seed.processed ?? 0) * VACANCY_MS
    this.#captchaDue = seed.captcha ?? /капч/i.test(seed.query)
  }

  get alive(): boolean {
    this.#goOn()
    return !this.#ended
  }

  cancel(): void {
    if (this.alive) this.#end('cancelled', this.clock.now(), this.#processedAt(this.clock.now()))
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
      state: this.#ended?.state ?? (this.#captcha ? 'captcha' : 'running'),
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
    const { state, at, processed } = this.#ended
    const stats = this.#stats(processed)
    const skipped = processed - stats.applied - stats.error
    return {
      hh_session_id: this.accountId,
      finished_at: new Date(at).toISOString(),
      state,
      message: this.#message(processed),
      stats: {
        ...stats,
        skipped,
        stop_reason: state === 'done' ? 'target_reached' : null,
        skip_reasons: skipped ? { ai_filter: stats.filtered_ai, questions: skipped - stats.filtered_ai } : {},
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
      if (now > this.#captchaSeen + UNSEEN_MS) this.#end('failed', now, this.#processedAt(now))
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
    const finish = this.#startedAt + this.seed.target * VACANCY_MS
    if (now >= finish) this.#end('done', finish, this.seed.target)
  }

  #processedAt(now: number): number {
    const worked = (this.#captcha ? this.#captchaSince : now) - this.#startedAt
    return Math.min(this.seed.target, Math.max(0, Math.floor(worked / VACANCY_MS)))
  }

  #end(state: EndState, at: number, processed: number): void {
    this.#ended = { state, at, processed }
    this.#captcha = null
    this.account.used += this.#stats(processed).applied
  }

  #stats(processed: number) {
    const filtered = Math.floor(processed / 6)
    const error = Math.floor(processed / 15)
    return {
      applied: processed - filtered - error - Math.floor(processed / 10),
      error,
      processed_vacancies: processed,
      target_vacancies: this.seed.target,
      filtered_ai: filtered,
      fallback_letter_applied: 0,
      unscored_applied: 0,
      resume_title: this.account.resumes[0]?.title ?? null,
    }
  }

  #message(processed: number): string {
    if (this.#ended?.state === 'done') return 'Автоотклик завершен'
    if (this.#ended?.state === 'cancelled') return 'Остановлен пользователем'
    if (this.#ended) return 'Капчу никто не ввёл, и запуск остановился'
    if (this.#captcha) return 'HH просит ввести символы с картинки'
    return processed
      ? `Отклик отправлен: ${VACANCIES[processed % VACANCIES.length]}`
      : `Ищем вакансии: ${this.seed.query}`
  }
}
