/*
 * Plays whole application runs against a test service and checks the state, the counts and the
 * final report that it gives back. Each test starts a service of its own, moves its clock forward
 * instead of waiting, and then reads the outcome. The live state comes from the status endpoint,
 * while the report of an ended run and the account's used budget come from the dashboard. The name
 * passed to `startTestService` picks the situation in which the test begins.
 */
import { afterEach, expect, it } from 'vitest'
import { startTestService, type TestService } from '../testing/callService'

interface Dashboard {
  last_apply_report: { state: string; stats: { applied: number } }
  stats: { applied: number }
  hh_session: { apply_budget: { used: number } }
}

/**
 * Each test has to assign this before anything else, because the helpers below and `afterEach` use
 * it.
 */
let service: TestService
afterEach(() => service.close())

const status = async () => (await service.call('GET /api/apply/status')).body
/**
 * Takes minutes and sends milliseconds: `later(2)` sets an offset of 120,000.
 */
const later = (minutes: number) => service.control('/set', { clockOffsetMs: minutes * 60_000 })

it('queues a run, stops it for a captcha until that is read, and reports how it ended', async () => {
  service = await startTestService('server-queue')
  expect(await status()).toMatchObject({ state: 'queued', queue_position: 12 })
  await service.call('POST /api/apply/cancel')
  expect(await status()).toMatchObject({ state: 'cancelled' })

  const start = { query: 'аналитик, капча', target_vacancies: 10 }
  await service.call('POST /api/apply', start, { 'Idempotency-Key': 'first-start' })
  await later(2)
  expect(await status()).toMatchObject({
    state: 'captcha',
    captcha_attempt: 1,
    stats: { processed_vacancies: 5 },
  })

  const { body: frame } = await service.call('GET /api/captcha')
  const answer = (text: unknown, frame_id: unknown) =>
    service.call('POST /api/captcha', { answer: text, frame_id })
  // A wrong answer uses up its frame: the attempt goes from 1 to 2, and a second answer with the
  // same frame id gets a 409. The right answer below therefore fetches a new frame id first.
  await answer('wrong', frame.frame_id)
  expect(await status()).toMatchObject({ captcha_attempt: 2, captcha_rejected: true })
  expect((await answer('wrong', frame.frame_id)).status).toBe(409)

  const { run: text } = await service.control('/pictures')
  await answer(text, (await service.call('GET /api/captcha')).body.frame_id)
  // Still 5 processed vacancies, so the run goes on from where the captcha stopped it.
  expect(await status()).toMatchObject({ state: 'running', stats: { processed_vacancies: 5 } })
  await later(4)
  expect(await status()).toMatchObject({ state: 'done', progress: 100 })
  const { body: dashboard } = await service.call('GET /api/dashboard')
  expect(dashboard.last_apply_report).toMatchObject({
    state: 'done',
    stats: { stop_reason: 'target_reached' },
  })
})

it.each([
  ['аналитик', 'done', 'target_reached', 12],
  ['бариста', 'done', 'end_of_listing', 0],
  ['аналитик, ошибка', 'error', 'search_error', 6],
  ['аналитик, лимит', 'hh_limit_paused', null, 6],
  ['аналитик, сессия', 'session_expired', null, 6],
])('ends the run "%s" with %s, and reports it with its numbers', async (query, state, stopReason, sent) => {
  service = await startTestService()
  const numbers = async () => (await service.call('GET /api/dashboard')).body as unknown as Dashboard
  // The service can start with applications already counted, so the checks below compare
  // differences with these numbers.
  const before = await numbers()
  await service.call('POST /api/apply', { query, target_vacancies: 12 }, { 'Idempotency-Key': 'the-start' })
  // Until the run has ended, the report is that of the run before.
  expect((await numbers()).last_apply_report).toEqual(before.last_apply_report)
  await later(5)
  expect(await status()).toMatchObject({ state })
  const { last_apply_report: report, stats, hh_session: account } = await numbers()
  expect(report).toMatchObject({ state, stats: { stop_reason: stopReason, applied: sent } })
  // The user's total and the account's budget must grow by the same amount, such as 6 for the run
  // that ends in a search error and 0 for the one that finds nothing.
  expect(stats.applied - before.stats.applied).toBe(sent)
  expect(account.apply_budget.used - before.hh_session.apply_budget.used).toBe(sent)

  const again = { query: 'аналитик', target_vacancies: 12 }
  const { body } = await service.call('POST /api/apply', again, { 'Idempotency-Key': 'the-second' })
  // Two of the end states also block the next start, with the state's own name as the error. For
  // `done` and `error` nothing is found, so the expected pair is `[true, undefined]`.
  const refusal = ['hh_limit_paused', 'session_expired'].find((code) => code === state)
  expect([body.ok, body.error]).toEqual([!refusal, refusal])
})

it('stops a run when the account has sent its 200 applications, and starts no other', async () => {
  service = await startTestService('server-spent')
  await later(5)
  expect(await status()).toMatchObject({ state: 'daily_limit', stats: { applied: 3 } })
  const start = { query: 'аналитик', target_vacancies: 12 }
  const { body } = await service.call('POST /api/apply', start, { 'Idempotency-Key': 'the-start' })
  expect(body).toMatchObject({ ok: false, error: 'daily_limit' })

  // With the clock moved by 23 hours, part of the 200 must no longer count.
  await later(23 * 60)
  const { used } = ((await service.call('GET /api/dashboard')).body as unknown as Dashboard).hh_session
    .apply_budget
  expect(used).toBeLessThan(200)
})
