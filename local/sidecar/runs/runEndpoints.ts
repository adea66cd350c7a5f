/*
 * Connects HTTP routes to the stored filters and settings, the single run and the review. A route
 * that starts something first reads the body, then passes mayStart, and only then hands the work
 * to the single run or the review. The scheduler is used here just to reach its active runs when
 * the browser setting changes.
 */
import { record } from '../../shared/fields'
import type { Call, Router } from '../../shared/http'
import { readBody, refuse } from '../body'
import type { Sidecar } from '../Sidecar'
import { type Board, BOARDS } from '../state/UserState'
import type { ReviewQueue } from './ReviewQueue'
import { applyParams, collectParams, networkingParams, reviewStart, runSettings } from './runShapes'
import { activeAccountId, applyWork, networkingWork } from './runWork'
import type { Scheduler } from './Scheduler'
import type { SingleRun } from './SingleRun'

const boardOf = ({ query }: Call): Board => {
  const board = BOARDS.find((key) => key === (query.get('platform') ?? 'hh'))
  if (!board) throw refuse(422, 'unknown_platform')
  return board
}

/** Stored filters and run settings, the single run, and the review. */
export function runEndpoints(
  routes: Router,
  sidecar: Sidecar,
  { scheduler, single, review }: { scheduler: Scheduler; single: SingleRun; review: ReviewQueue },
): void {
  // Checks twice that the browser is free: first to refuse early, then again because another
  // request may have started a run during the await.
  const mayStart = async (board: Board) => {
    single.requireFree()
    sidecar.requireBoard(board)
    await sidecar.prepareRun()
    single.requireFree()
  }

  routes
    .on('GET', '/filters', (call) => sidecar.user.filters[boardOf(call)] ?? {})
    .on('PUT', '/filters', (call) => {
      // Stored unchanged: a newer window may use keys that are unknown here.
      const filters = readBody({ ...call, body: { filters: call.body } }, { filters: record() })
      Object.assign(sidecar.user.filters, { [boardOf(call)]: filters.filters })
      sidecar.save()
      return { ok: true }
    })
    .on('GET', '/run/settings', () => sidecar.user.runSettings)
    .on('PUT', '/run/settings', (call) => {
      const settings = readBody(call, runSettings)
      sidecar.user.runSettings = settings
      // Applies to active runs, too.
      for (const run of [single.current, ...scheduler.running]) run?.showBrowser(settings.show_browser)
      sidecar.save()
      return { ok: true }
    })
    .on('POST', '/run/start', async (call) => {
      const params = readBody(call, applyParams)
      await mayStart(params.platform)
      single.start(applyWork(sidecar, params, { accountId: activeAccountId(sidecar) }))
      return { ok: true }
    })
    .on('POST', '/networking/start', async (call) => {
      const params = readBody(call, networkingParams)
      await mayStart('linkedin')
      single.start(networkingWork(sidecar, params))
      return { ok: true }
    })
    .on('POST', '/run/cancel', () => {
      single.cancel()
      review.cancel()
      return { ok: true }
    })
    .on('GET', '/run/status', () => ({
      running: single.current !== null,
      result: single.current ? null : (sidecar.userOrNull?.lastResult ?? null),
    }))
    .on('POST', '/review/collect', async (call) => {
      const params = readBody(call, collectParams)
      await mayStart(params.platform)
      const { runSettings: settings, filters } = sidecar.user
      // Later spreads win: speed, random skips and browser visibility come from the stored
      // settings, because collectParams has no such keys, and the filters are the ones stored for
      // this board.
      review.collect({ ...settings, ...params, filters: filters[params.platform] ?? {} })
      return { ok: true }
    })
    .on('GET', '/review/status', () => {
      const { state, items, error, easy_apply_dry_run } = review.review
      return { state, items, error, easy_apply_dry_run }
    })
    .on('POST', '/review/start', async (call) => {
      const { selected_ids: ids, ...options } = readBody(call, reviewStart)
      const work = review.workOn(ids, options)
      await mayStart(review.review.params?.platform ?? 'hh')
      single.start(work)
      // Cleared only after the start succeeded, so a refusal with 409 leaves the user's review in
      // place.
      review.clear()
      return { ok: true }
    })
}
