/*
 * Tests radars from outside, through the API of a service that each test starts with a scenario of
 * its own. Time passes only as far as a test needs it, by an offset to the service's clock. Radars
 * have no timer and start when a request arrives, so each step moves the clock first and then asks
 * for the state.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { startTestService, type TestService } from '../testing/callService'

/**
 * Shared by the helpers below, so a test must assign it before it uses them, and the tests can't
 * run side by side.
 */
let service: TestService
afterEach(() => service.close())

const FILTERS = {
  salary_min: null,
  salary_max: null,
  exclude_keywords: '',
  search_mode: 'strict',
  only_with_salary: false,
  ai_relevance: false,
  min_match_score: null,
  area_codes: null,
  work_format: '',
  work_schedule_by_days: '',
  experience: '',
  accept_temporary: null,
  not_from_agency: false,
  exclude_in_description: false,
  industries: '',
}

/**
 * A full body, good for POST and PUT alike. Midnight is already over when a radar is added, so it
 * doesn't run by itself unless a test sets another time.
 */
const DAILY = {
  query: 'бухгалтер',
  mode: 'apply',
  run_hour: 0,
  run_minute: 0,
  weekdays: null,
  name: null,
  seed_mode: 'only_new',
  daily_apply_cap: 10,
  selected_resume_url: null,
  filters: FILTERS,
  schedule_enabled: true,
}

const add = async (changes: object) => (await service.call('POST /api/radars', { ...DAILY, ...changes })).body
/**
 * Gives undefined for a radar that isn't in the active account's list, which the test of deletion
 * relies on.
 */
const radar = async (id: unknown) => {
  const { radars } = (await service.call('GET /api/radars')).body as { radars: { id: unknown }[] }
  return radars.find((each) => each.id === id)
}
/** The next full hour. The sign-in of the tests is valid for a day, so the radars must not run much later. */
const HOUR = new Date(new Date().setUTCMinutes(60, 0, 0))
/** Sets the service's clock to so many minutes after that hour. */
const atMinute = (minutes: number) =>
  service.control('/set', { clockOffsetMs: HOUR.getTime() + minutes * 60_000 - Date.now() })

it('runs radars at their minute: one applies, the next waits for it, a selection finds vacancies', async () => {
  service = await startTestService('empty')
  const run_hour = HOUR.getUTCHours()
  const { id: first } = await add({ run_hour, run_minute: 20 })
  const { id: second } = await add({ query: 'водитель', run_hour, run_minute: 20 })
  const { id: found } = await add({ query: 'бариста', mode: 'notify', run_hour, run_minute: 30 })
  const run = async () => (await service.call('GET /api/apply/status')).body

  await atMinute(19)
  // Minute 19 is one before the first two radars are due, so nothing has started.
  expect(await run()).toMatchObject({ state: 'done' })
  await atMinute(21)
  expect(await run()).toMatchObject({ state: 'queued' })
  // Both were due at minute 20, but only one run can be under way. The second keeps its
  // `seenUntil` and tries again at each request.
  expect(await radar(second)).toMatchObject({ last_run_outcome: 'busy' })
  expect((await service.call(`GET /api/radars/${String(found)}/items`)).body).toEqual({ items: [] })

  await atMinute(31)
  // The first run has ended by now, and its 10 applications match the cap in `DAILY`. The same
  // request counts them and then starts the waiting radar, whose run is the queued one below.
  expect(await radar(first)).toMatchObject({ applies_total: 10, last_run_outcome: null })
  expect(await run()).toMatchObject({ state: 'queued' })
  const { items } = (await service.call(`GET /api/radars/${String(found)}/items`)).body
  // A selection without earlier items gets four vacancies. Only the first title is checked.
  expect(items).toMatchObject([{ title: 'Бариста' }, {}, {}, {}])

  await atMinute(59)
  expect(await radar(second)).toMatchObject({ applies_total: 10, last_run_outcome: null })
  expect(await run()).toMatchObject({ state: 'done' })
})

it('leaves the sample radars alone while a test moves the clock on by an hour, whatever the time of day', async () => {
  // The first sample radar applies at 07:00 on weekdays.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2027, 0, 4, 6, 30) })
  // Registered before the service starts, so the real date comes back even if the test fails
  // later.
  onTestFinished(() => void vi.useRealTimers())
  service = await startTestService()
  // The clock now shows 07:30 on a Monday, past the radar's time. It still doesn't run, because
  // sample radars start with `seenUntil` two hours ahead, here at 08:30.
  await service.control('/set', { clockOffsetMs: 60 * 60_000 })
  expect(await radar(1)).toMatchObject({ mode: 'apply', run_hour: 7, is_active: 1, schedule_enabled: true })
  expect((await service.call('GET /api/apply/status')).body).toMatchObject({ state: 'done' })
})

it('applies with the resume and the filters of the radar, not with those of the account', async () => {
  service = await startTestService()
  // Changes the account only. The radar has its own minimum score, and `startRadar` passes that
  // one on.
  await service.call('PUT /api/settings', { min_match_score: 80 })
  await service.call('POST /api/radars/1/run', undefined, { 'Idempotency-Key': 'the-start' })
  // Ten minutes let the run end, so that the dashboard has a report of it.
  await service.control('/set', { clockOffsetMs: 10 * 60_000 })
  expect((await service.call('GET /api/dashboard')).body.last_apply_report).toMatchObject({
    stats: {
      resume_title: 'Продуктовый аналитик',
      skip_reasons: { questions: expect.any(Number) as number },
    },
  })
})

it('keeps a saved query and its radar under one id', async () => {
  service = await startTestService('empty')
  const query = { name: 'Кофе', search_query: 'бариста', target_vacancies: 15 }
  const { id } = (await service.call('POST /api/saved-queries', query)).body
  expect(await radar(id)).toMatchObject({ name: 'Кофе', daily_apply_cap: 15, schedule_enabled: false })
  // `DAILY` brings a cap of 10, so the saved query's target goes from 15 to 10 below.
  await service.call(`PUT /api/radars/${String(id)}`, { ...DAILY, schedule_enabled: false, name: 'Кофейни' })
  expect((await service.call('GET /api/saved-queries')).body).toMatchObject({
    items: [{ id, name: 'Кофейни', target_vacancies: 10 }],
  })
  await service.call(`DELETE /api/saved-queries/${String(id)}`)
  expect(await radar(id)).toBeUndefined()
})

it('moves a radar of another account, without its schedule and resume', async () => {
  service = await startTestService('accounts')
  type List = { other_accounts: { radars_paused: number; radars: { id: number }[] }[] }
  const others = async () => ((await service.call('GET /api/radars')).body as unknown as List).other_accounts
  // The second account's two radars are paused, which happens to scheduled radars when their
  // account isn't valid.
  expect((await others()).map(({ radars_paused: paused }) => paused)).toEqual([0, 2])
  const id = (await others())[1]?.radars[0]?.id
  const move = async () => (await service.call(`POST /api/radars/${String(id)}/move-to-active`)).body
  expect(await move()).toEqual({ ok: true, schedule_disabled: true, resume_reset: true })
  // The pause ends because `runDueRadars` clears `paused_at` of a radar without a schedule at the
  // next request.
  expect(await radar(id)).toMatchObject({
    schedule_enabled: false,
    selected_resume_url: null,
    paused_at: null,
  })
  expect(await move()).toMatchObject({ ok: false, error: 'already_on_active_account' })
})

it('refuses with status 200 and a code', async () => {
  service = await startTestService('busy')
  const resume = 'https://example.com/resume/1'
  const run = (id: number) =>
    service.call(`POST /api/radars/${String(id)}/run`, undefined, {
      'Idempotency-Key': `run-${String(id)}-now`,
    })
  // These can run at the same time, since each is refused and changes nothing. The second and
  // third show that bad values are reported before the limit, which this account has already
  // reached.
  const answers = [
    add({}),
    add({ filters: { ...FILTERS, min_match_score: 101 } }),
    add({ selected_resume_url: resume }),
    service.call('PUT /api/radars/99', { is_active: true }).then(({ body }) => body.error),
    run(2).then(({ body }) => body.error),
    run(99).then(({ body }) => body.error),
  ]
  expect(await Promise.all(answers)).toEqual([
    { ok: false, error: 'radar_limit' },
    { ok: false, error: 'bad_min_match_score' },
    { ok: false, error: expect.stringMatching(/^unsafe_resume_url:/) as string },
    'not_found',
    'not_apply_radar',
    'not_found',
  ])
  // These two must follow each other: the run of radar 1 is what makes radar 3 fail.
  expect((await run(1)).body).toEqual({ ok: true })
  expect((await run(3)).body).toMatchObject({ ok: false, error: 'already_active' })
})
