/*
 * Gathers suitable vacancies page by page into the user's review and, once that is ready, builds
 * the work that applies to the chosen ones. Collecting is a `Run` that fills `user.review`, so the
 * result outlasts the run. The review goes from `collecting` to `ready` or `failed`, and only
 * `ready` lets `workOn` through. `browserUse` is set for as long as the collection lasts, and
 * `onFree` is called at its end.
 */
import { refuse } from '../body'
import { say } from '../language'
import { salaryText } from '../market/searchVacancies'
import { skipReason } from '../market/skipReason'
import type { Vacancy } from '../market/Vacancy'
import type { Sidecar } from '../Sidecar'
import {
  activeHhAccount,
  type ApplyParams,
  idleReview,
  type Review,
  type ReviewItem,
} from '../state/UserState'
import { findVacancies, searchText } from './applyProgram'
import { Run } from './Run'
import { RunBrowser } from './RunBrowser'
import { activeAccountId, applyWork, type Work } from './runWork'

const PAGE_SIZE = 5
const PAGE_MS = 900

/** Collects vacancies for the user to review, and then applies to the selected ones. */
export class ReviewQueue {
  readonly #sidecar: Sidecar
  readonly #onFree: () => void
  /**
   * Null except while collecting; `#end` resets it.
   */
  #collection: Run | null = null

  constructor(sidecar: Sidecar, onFree: () => void) {
    this.#sidecar = sidecar
    this.#onFree = onFree
  }

  get current(): Run | null {
    return this.#collection
  }

  /**
   * Read afresh on each access, because `collect` and `clear` replace the object.
   */
  get review(): Review {
    return this.#sidecar.user.review
  }

  /** `params` includes the stored filters and run settings. */
  collect(params: ApplyParams): void {
    const { user, events, pace, windows } = this.#sidecar
    const account = activeHhAccount(user)
    const review: Review = {
      ...idleReview(),
      state: 'collecting',
      easy_apply_dry_run: params.easy_apply_dry_run === true,
      params,
    }
    // The program and `#end` hold on to this same object and keep changing it; with a copy here,
    // the pages found later would not reach the user's state.
    user.review = review
    // After a restart, the vacancies of the former search must not pass for the result of this one.
    this.#sidecar.save()
    this.#sidecar.browserUse = 'review'
    // The whole result is settled here, before the first step, and the program only reveals it bit
    // by bit. The cut comes last, so that `target_vacancies` counts suitable vacancies only;
    // without a target all of them stay.
    const fitting = findVacancies(params, user)
      .filter((vacancy) => !user.applied.includes(vacancy.url) && !skipReason(vacancy, params, user, account))
      .slice(0, params.target_vacancies)

    function* program() {
      yield { message: searchText(params.query), progress: 0, workMs: PAGE_MS }
      // Twelve vacancies make pages of 5, 5 and 2, reported as 5, 10 and 12 suitable. With none,
      // the loop is skipped and the review ends ready but empty.
      for (let from = 0; from < fitting.length; from += PAGE_SIZE) {
        review.items.push(...fitting.slice(from, from + PAGE_SIZE).map(reviewItem))
        const page = from / PAGE_SIZE + 1
        const fit = review.items.length
        const message = say(`Страница ${page}: подходящих ${fit}`, `Page ${page}: ${fit} suitable`)
        yield { message, progress: 0, workMs: PAGE_MS }
      }
      return 'done'
    }
    this.#collection = new Run(
      program(),
      {
        onStep: ({ message }) =>
          events.send({ type: 'review_progress', message, found: review.items.length }),
        onNeed: (need, message) => events.send({ type: need, message }),
        onEnd: (reason) => this.#end(review, reason),
      },
      pace,
      new RunBrowser(windows, 'Поиск вакансий'),
    )
    // The constant keeps hold of this run, as the field may have changed by the time the timer
    // fires. The timer lets `collect` return before the first event is sent.
    const collection = this.#collection
    setTimeout(() => collection.step())
  }

  /** Stops collecting. The user can review what has been found so far. */
  cancel(): void {
    this.#collection?.cancel()
  }

  /** Returns the run that applies to the selected vacancies. Throws an error when none are ready for review. */
  workOn(ids: string[], options: Pick<ApplyParams, 'use_cover_letter' | 'resume_path'>): Work {
    const { params, items, state } = this.review
    if (state !== 'ready' || !params) throw refuse(409, 'review_not_ready')
    const known = new Set(items.map(({ vid }) => vid))
    // An empty choice or a single unknown id refuses the whole request, so nothing is applied to
    // in part.
    if (!ids.length || ids.some((id) => !known.has(id))) throw refuse(422, 'unknown_vacancy')
    // Review items hold only some of a vacancy's fields, so the full vacancies are looked up again
    // with the stored parameters. They come in the order of that search, not of `ids`.
    const chosen = findVacancies(params, this.#sidecar.user).filter(({ vid }) => ids.includes(vid))
    // Filters don't apply to vacancies that the user has selected.
    const byHand = { ...params, ...options, filters: {}, random_skip: false }
    // Takes the account that is active now, not the one that was active while collecting.
    return applyWork(this.#sidecar, byHand, { accountId: activeAccountId(this.#sidecar), chosen })
  }

  clear(): void {
    this.#sidecar.user.review = idleReview()
    this.#sidecar.save()
  }

  #end(review: Review, reason: string): void {
    this.#collection = null
    this.#sidecar.browserUse = null
    // Other reasons, such as `browser_closed`, make the review `failed`; the items found so far
    // stay in it.
    const failed = !['done', 'cancelled'].includes(reason)
    Object.assign(review, { state: failed ? 'failed' : 'ready', error: failed ? reason : null })
    this.#sidecar.save()
    this.#sidecar.events.send(failed ? { type: 'review_failed', error: reason } : { type: 'review_ready' })
    // Comes last, so that the callback finds the collection gone, `browserUse` cleared and the
    // review saved.
    this.#onFree()
  }
}

/**
 * `demand` matters only on LinkedIn, where anything but `external` counts as `easy`; for other
 * boards `apply_kind` is null.
 */
function reviewItem(vacancy: Vacancy): ReviewItem {
  const { vid, title, employer, url, match, verified, terms, demand, board } = vacancy
  return {
    vid,
    title,
    employer,
    url,
    salary_text: salaryText(vacancy),
    match_score: match,
    apply_kind: board === 'linkedin' ? (demand === 'external' ? 'external' : 'easy') : null,
    verified,
    params: terms,
  }
}
