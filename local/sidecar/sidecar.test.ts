/*
 * Tests the sidecar through its HTTP interface, with a local test service behind it. Each test
 * starts its own sidecar, signs in unless told otherwise, and drives the simulation through the
 * `/__control` routes. Pace 0 holds work unfinished while a test looks at it, and pace 500 lets it
 * run to its end. Restarts are tested by starting a second sidecar on the database file of the
 * first. Faults set on the service must come before the request that should meet them.
 */
import { mkdirSync, readFileSync, rmdirSync } from 'node:fs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startTestService } from '../service/testing/callService'
import type { AnswerHub } from './linkedin/answerHub'
import type { Task } from './state/UserState'
import { applyTask } from './testing/applyParams'
import { type RunningSidecar, type StartOptions, startSidecar } from './testing/startSidecar'

let service: Awaited<ReturnType<typeof startTestService>>
/**
 * Every sidecar of the current test, including those that the test has already stopped itself.
 */
const started: RunningSidecar[] = []

beforeEach(async () => {
  service = await startTestService()
})
afterEach(async () => {
  // `splice(0)` empties the list while handing it over, so the next test does not stop these
  // sidecars again. They end before the service that they talk to closes.
  await Promise.all(started.splice(0).map((sidecar) => sidecar.stop()))
  service.close()
})

/**
 * Starts a sidecar and signs it in. An empty `jwt` skips the sign-in, for tests that check the
 * state before it.
 */
async function start(options: StartOptions = {}, jwt = service.token): Promise<RunningSidecar> {
  const sidecar = await startSidecar({ apiOrigin: service.origin, ...options })
  // Registered before `listen`, so that the cleanup also stops a sidecar that fails there.
  started.push(sidecar)
  await sidecar.listen()
  if (jwt) expect((await sidecar.call('POST', '/auth/token', { jwt })).status).toBe(200)
  return sidecar
}

const pace = (sidecar: RunningSidecar, speed: number) => sidecar.call('POST', '/__control/pace', { speed })

async function create(sidecar: RunningSidecar, task: object): Promise<string> {
  const { status, body } = await sidecar.call('POST', '/tasks', task)
  // The body serves as the message, so a refused task shows its reason in the test output.
  expect(status, JSON.stringify(body)).toBe(200)
  return String(body.task.task_id)
}

async function tasksOf(sidecar: RunningSidecar): Promise<Task[]> {
  return (await sidecar.call('GET', '/tasks')).body.tasks as Task[]
}

/**
 * The `!` only satisfies the type checker: an unknown id gives undefined, and the caller then
 * fails on reading a field.
 */
const taskOf = async (sidecar: RunningSidecar, id: string) =>
  (await tasksOf(sidecar)).find(({ task_id: other }) => other === id)!

const windowsOf = async (sidecar: RunningSidecar) =>
  (await sidecar.call('GET', '/__control/windows')).body.windows as { url: string }[]

/** Runs a task to its end at full speed and returns it. */
async function finish(sidecar: RunningSidecar, id: string) {
  // The pace stays at 500 afterwards. A test that needs a later run to stand still must set 0
  // again.
  await pace(sidecar, 500)
  await vi.waitFor(async () => expect((await taskOf(sidecar, id)).finished_at).toBeTruthy(), 5000)
  return taskOf(sidecar, id)
}

it('keeps one account at a time and never changes it while tasks are unfinished', async () => {
  const sidecar = await start({}, '')
  // A wrong field name is a malformed request (400), while a `jwt` that cannot be accepted is a
  // failed sign-in (401).
  expect((await sidecar.call('POST', '/auth/token', { token: service.token })).status).toBe(400)
  expect((await sidecar.call('POST', '/auth/token', { jwt: 'x.y.z' })).status).toBe(401)
  expect((await sidecar.call('POST', '/tasks', applyTask('hh'))).status).toBe(401)

  await sidecar.call('POST', '/auth/token', { jwt: service.token })
  // At pace 0 the task cannot finish, so both ways of signing out must meet it and be refused.
  await pace(sidecar, 0)
  const id = await create(sidecar, applyTask('hh'))
  for (const [method, path] of [
    ['POST', '/auth/logout'],
    ['DELETE', '/auth/token'],
  ] as const) {
    expect(await sidecar.call(method, path)).toEqual({ status: 409, body: { detail: 'tasks_unfinished' } })
  }
  // The renewed token arrives by an event. Waiting for it ensures that the refresh below returns
  // the new token and not the one used at sign-in.
  await sidecar.call('POST', '/__control/session', { renew: true })
  await sidecar.event(({ type }) => type === 'jwt_refreshed')
  const { body: session } = await sidecar.call('POST', '/auth/refresh')
  expect(session.has_token).toBe(true)
  expect(session.jwt).not.toBe(service.token)

  await sidecar.call('POST', `/tasks/${id}/cancel`)
  // Signing out is tried repeatedly, because the answer to the cancel request does not prove that
  // the task has ended.
  await vi.waitFor(async () => expect((await sidecar.call('POST', '/auth/logout')).status).toBe(200), 3000)
  expect((await sidecar.call('GET', '/tasks')).body.tasks).toEqual([])
})

it('takes a token while the service is silent, but then starts no run', async () => {
  // Nothing is expected to answer at this origin. `start` itself checks that the token is accepted
  // with 200.
  const sidecar = await start({ apiOrigin: 'http://127.0.0.1:9' })
  expect((await sidecar.call('GET', '/health')).body.hh_session).toBe('saved')
  expect((await sidecar.call('POST', '/tasks', applyTask('hh'))).body).toEqual({ detail: 'server_error' })
})

// Only 401 and 403 count as a rejection. Any other failure, such as 429, says nothing about the
// token, so the sign-in goes through.
it.each([
  [429, 200],
  [404, 200],
  [401, 401],
  [403, 401],
])('accepts a token unless the service rejects it: its %i makes a %i', async (ofService, ofSidecar) => {
  const sidecar = await start({}, '')
  // The fault applies once and is set after the start without a token, so the sign-in below is
  // what meets it.
  await service.control('/faults', { path: '/api/auth/me', times: 1, status: ofService, body: {} })
  expect((await sidecar.call('POST', '/auth/token', { jwt: service.token })).status).toBe(ofSidecar)
})

it('runs boards side by side, one task each, and tells every change with a later time', async () => {
  const sidecar = await start()
  await pace(sidecar, 0)
  const hh = await create(sidecar, applyTask('hh'))
  const second = await create(sidecar, applyTask('hh'))
  const avito = await create(sidecar, applyTask('avito'))
  const linkedin = await create(sidecar, applyTask('linkedin'))
  const states = await tasksOf(sidecar)
  // The second HH task waits for its own board. The LinkedIn task has a free board, but HH and
  // Avito already take up the capacity.
  expect(states.map(({ task_id: id, state, waiting_reason: reason }) => [id, state, reason])).toEqual([
    [hh, 'running', null],
    [second, 'queued', 'run_already_active'],
    [avito, 'running', null],
    [linkedin, 'queued', 'quota_capacity'],
  ])
  const done = await finish(sidecar, hh)
  expect(done).toMatchObject({
    state: 'completed',
    progress: 100,
    result: { applied: 5, stop_reason: 'target_reached' },
  })
  // Gathers the times of all updates to the first task, in the order in which they arrived.
  const updates = sidecar.events.flatMap(({ type, task }) =>
    type === 'task_update' && (task as { task_id: string }).task_id === hh
      ? [(task as { updated_at: string }).updated_at]
      : [],
  )
  expect(updates.length).toBeGreaterThan(5)
  // One comparison checks two rules: a repeated time would make the set shorter, and a time out of
  // order would move in the sorted copy.
  expect(updates).toEqual([...new Set(updates)].sort())
  // The second task was queued, so its end shows that it started by itself once the board was
  // free.
  await finish(sidecar, second)
})

it('waits at a captcha until the user has solved it in its window', async () => {
  const sidecar = await start({ scenario: 'captcha' })
  // The scenario brings its own task, which already stands at the captcha.
  const { task_id: id, attention } = (await tasksOf(sidecar)).at(-1)!
  expect(attention?.type).toBe('captcha')
  const { url } = (await windowsOf(sidecar))[0]!
  expect(await (await fetch(url)).text()).toContain('Я не робот')
  // Sends the form as the button in the window would. The task must be running again as soon as
  // this request is answered.
  await fetch(url, { method: 'POST', body: new URLSearchParams({ act: 'done' }) })
  expect(await taskOf(sidecar, id)).toMatchObject({ attention: null, state: 'running' })

  // The same task is asked a second time, now to show the other outcome: closing the window ends
  // the task instead of leaving it waiting.
  await sidecar.call('POST', '/__control/run', { task_id: id, ask: 'captcha' })
  await sidecar.call('DELETE', '/__control/windows')
  expect(await taskOf(sidecar, id)).toMatchObject({ state: 'failed', error: 'browser_closed' })
})

it('keeps tasks over a restart: the running one can be repeated, the waiting one starts', async () => {
  const first = await start()
  await pace(first, 0)
  // The unknown key must survive the restart too, since filters may hold keys that the sidecar
  // does not know.
  await first.call('PUT', '/filters?platform=hh', { salary_min: 100, unknown_key: [1] })
  const running = await create(first, applyTask('hh'))
  // Moves the run by four steps although the pace is 0, so there is progress to compare after the
  // restart.
  await first.call('POST', '/__control/run', { task_id: running, steps: 4 })
  const before = await taskOf(first, running)
  const waiting = await create(first, applyTask('hh'))
  await first.stop()

  const second = await start({ db: first.db }, '')
  // Tasks belong to a user, so the list stays empty until someone signs in.
  expect((await second.call('GET', '/tasks')).body.tasks).toEqual([])
  await second.call('POST', '/auth/token', { jwt: service.token })
  const after = await taskOf(second, running)
  expect(after).toMatchObject({ state: 'interrupted', progress: before.progress, error: 'sidecar_restarted' })
  // Marking the task as interrupted is a change of its own and needs a later time than the last
  // update before the restart.
  expect(after.updated_at > before.updated_at).toBe(true)
  // The interrupted task no longer holds the board, so the waiting one starts without a request.
  expect((await taskOf(second, waiting)).state).toBe('running')
  expect((await second.call('GET', '/filters?platform=hh')).body).toEqual({
    salary_min: 100,
    unknown_key: [1],
  })

  // The retry keeps the task id, which is why `finish` can wait for the same one. The old error
  // must be gone at the end.
  await second.call('POST', `/tasks/${running}/retry`)
  expect(await finish(second, running)).toMatchObject({ state: 'completed', error: null })
})

it('leaves no search or run unfinished after a restart', async () => {
  const first = await start()
  const search = { query: 'бухгалтер', target_vacancies: 8, platform: 'hh' }
  await pace(first, 0)
  await first.call('POST', '/review/collect', search)
  // Saving is delayed for a moment. Without this wait the kill could come before the search
  // reached the file, and nothing would be left to recover.
  await vi.waitFor(() => expect(readFileSync(first.db, 'utf8')).toContain('collecting'))
  // SIGKILL gives the process no chance to write or tidy up, unlike `stop`. The next sidecar finds
  // only what was on the disk.
  first.child.kill('SIGKILL')
  await first.exit

  const second = await start({ db: first.db })
  expect((await second.call('GET', '/review/status')).body).toMatchObject({ state: 'failed' })
  await pace(second, 0)
  await second.call('POST', '/run/start', applyTask('hh').params)
  // Gives the run something to lose: the three applications sent in these steps must still be in
  // the result after the next restart.
  await second.call('POST', '/__control/run', { steps: 4 })
  expect((await second.call('GET', '/run/status')).body).toEqual({ running: true, result: null })
  await second.stop()

  const third = await start({ db: first.db })
  expect((await third.call('GET', '/run/status')).body).toMatchObject({
    running: false,
    result: { applied: 3, stop_reason: 'error' },
  })
})

it('finishes a run whose user’s session has ended', async () => {
  const sidecar = await start()
  await pace(sidecar, 0)
  const id = await create(sidecar, applyTask('hh'))
  // The single 401 is for the token check of the next task request, which thereby ends the session
  // while the first task is still running.
  await service.control('/faults', { path: '/api/auth/me', times: 1, status: 401, body: {} })
  expect((await sidecar.call('POST', '/tasks', applyTask('hh'))).status).toBe(409)
  await pace(sidecar, 500)
  // `finish` cannot be used here: without a signed-in user `/tasks` returns an empty list. The
  // events still arrive.
  await sidecar.event(({ type, task }) => type === 'task_update' && (task as Task).state === 'completed')
  // Signing in again makes the user's stored tasks readable.
  await sidecar.call('POST', '/auth/token', { jwt: service.token })
  expect(await taskOf(sidecar, id)).toMatchObject({ state: 'completed', result: { applied: 5 } })
})

// The three rows are the three ways to start work: as a task, as the single run, and as a search
// for review.
it.each([
  ['task', '/tasks', applyTask('hh')],
  ['run', '/run/start', applyTask('hh').params],
  ['search', '/review/collect', { query: 'бухгалтер', target_vacancies: 8, platform: 'hh' }],
])(
  'stops the %s of a user whose session has ended as soon as someone else signs in',
  async (_, path, body) => {
    const sidecar = await start()
    await pace(sidecar, 0)
    expect((await sidecar.call('POST', path, body)).status).toBe(200)
    await sidecar.call('POST', '/__control/session', { lose: true })

    // The service is silent, so the sidecar believes the token.
    await service.control('/faults', { path: '/api/auth/me', times: 1, status: 503, body: {} })
    // Only the middle part of the token is filled, giving `.payload.` with a user id of 99, which
    // differs from the user who started the work.
    const jwt = ['', Buffer.from('{"sub":"99"}').toString('base64url'), ''].join('.')
    expect((await sidecar.call('POST', '/auth/token', { jwt })).status).toBe(200)
    // A search ends with `review_ready`, a task or a run with `run_finished`.
    await sidecar.event(({ type }) => type === 'run_finished' || type === 'review_ready')
    // Signing out succeeds only when no work is left unfinished, so this 200 proves that the old
    // work has really stopped.
    expect((await sidecar.call('DELETE', '/auth/token')).status).toBe(200)
  },
)

it('finishes a run while nothing can be written, and writes it later', async () => {
  const first = await start()
  // With a folder in place of the temporary file every write fails, as on a full disk.
  const obstacle = `${first.db}.tmp`
  mkdirSync(obstacle)
  const id = await create(first, applyTask('hh'))
  await finish(first, id)
  // The way is cleared before `stop`, so that the finished state can still reach the file that the
  // second sidecar reads.
  rmdirSync(obstacle)
  await first.stop()

  const second = await start({ db: first.db })
  expect(await taskOf(second, id)).toMatchObject({ state: 'completed', result: { applied: 5 } })
})

it('reports what it sent, so that the service counts it', async () => {
  const sidecar = await start()
  const today = async () => ((await service.call('GET /api/dashboard')).body.today as { total: number }).total
  const before = await today()
  await finish(sidecar, await create(sidecar, applyTask('hh', { query: 'логист' })))
  // Polled, because the report may reach the service after the task has ended. The 5 is the number
  // of applications that such a run sends.
  await expect.poll(today).toBe(before + 5)
})

// The answers range from nothing at all to explicit zeros. A limit of 0 means that there is none,
// not that nothing may be sent.
it.each([null, {}, { platforms: {}, linkedin_governor: { daily_limit: 0, week: 12, weekly_limit: 0 } }])(
  'applies without a limit where the service names none: %j',
  async (body) => {
    // Set before the sidecar starts, so that its first question about limits already gets this
    // body.
    await service.control('/faults', { path: '/api/limits', status: 200, body })
    const sidecar = await start()
    const task = await finish(sidecar, await create(sidecar, applyTask('linkedin', { target_vacancies: 3 })))
    expect(task.result).toMatchObject({ applied: 3, stop_reason: 'target_reached' })
  },
)

it('ends no run at a limit that the service may have lifted since', async () => {
  // 200 of 200 are used, so nothing is left and the first run must end with `applied: 0`.
  const reached = { platforms: { hh: { used: 200, limit: 200 } } }
  const sidecar = await start()
  // A task asks before it is accepted, and again when it starts.
  await service.control('/faults', { path: '/api/limits', times: 2, status: 200, body: reached })
  const first = await finish(sidecar, await create(sidecar, applyTask('hh')))
  expect(first.result).toMatchObject({ applied: 0, stop_reason: 'daily_limit' })
  // The new limits come 1.5 seconds late. Meanwhile the sidecar knows only the old, exhausted
  // ones, and the run has to wait for the answer instead of stopping at them.
  await service.control('/faults', { path: '/api/limits', delayMs: 1500 })
  const second = await finish(sidecar, await create(sidecar, applyTask('hh')))
  expect(second.result).toMatchObject({ applied: 5, stop_reason: 'target_reached' })
})

it('continues with a new resume as a new task, and stops at the limit that the service names', async () => {
  const sidecar = await start({ scenario: 'default' })
  const stopped = (await tasksOf(sidecar)).find(({ error }) => error === 'resume_needed')!
  const recover = (path: string) =>
    sidecar.call('POST', `/tasks/${stopped.task_id}/recover-resume`, { resume_path: path })
  expect((await recover('/nowhere/cv.pdf')).status).toBe(422)
  // The path has to name an existing file, so the test passes its own.
  const { body: answer } = await recover(import.meta.filename)
  const id = String(answer.task.task_id)
  // The old task points to its successor, and a second recovery is refused, so one stopped task
  // cannot continue twice.
  expect((await taskOf(sidecar, stopped.task_id)).result?.recovered_to).toBe(id)
  expect((await recover(import.meta.filename)).status).toBe(409)
  // LinkedIn allows ten a day for now, and four were sent before.
  expect((await finish(sidecar, id)).result).toMatchObject({ applied: 6, stop_reason: 'daily_limit' })
})

it('collects for review, then applies to the chosen vacancies in the single run', async () => {
  const sidecar = await start()
  await pace(sidecar, 500)
  const search = { query: 'бухгалтер', target_vacancies: 8, platform: 'hh' }
  expect((await sidecar.call('POST', '/review/collect', search)).body).toEqual({ ok: true })
  // A search occupies the single run as well, so a run cannot start before the review is ready.
  expect((await sidecar.call('POST', '/run/start', applyTask('hh').params)).body).toEqual({
    detail: 'run_active',
  })
  await sidecar.event(({ type }) => type === 'review_ready')
  const { body: review } = await sidecar.call('GET', '/review/status')
  expect(review).toMatchObject({ state: 'ready', error: null, easy_apply_dry_run: false })
  expect(review.items).toHaveLength(8)

  // Three of the eight found vacancies are chosen, and exactly these three must be applied to,
  // with none skipped.
  const ids = (review.items as { vid: string }[]).slice(0, 3).map(({ vid }) => vid)
  await sidecar.call('POST', '/review/start', { selected_ids: ids, use_cover_letter: true })
  const end = await sidecar.event(({ type }) => type === 'run_finished')
  // The run of a review is not a task, and the missing id is how a listener can tell.
  expect(end).not.toHaveProperty('task_id')
  expect(end.result).toMatchObject({ applied: 3, skipped: 0 })
  // The result remains available after the event, for a window that did not receive it.
  expect((await sidecar.call('GET', '/run/status')).body.result).toEqual(end.result)
})

it('passes over the companies that the active HH account excludes', async () => {
  const sidecar = await start()
  const search = { query: 'водитель', target_vacancies: 30, platform: 'hh' }
  await pace(sidecar, 500)
  const collect = async () => {
    // Forgets earlier events before the search starts. Otherwise the `review_ready` of the first
    // search could pass for that of the second.
    sidecar.events.length = 0
    await sidecar.call('POST', '/review/collect', search)
    await sidecar.event(({ type }) => type === 'review_ready')
    const { body } = await sidecar.call('GET', '/review/status')
    return (body.items as { employer: string }[]).map(({ employer }) => employer)
  }
  const [unwanted = ''] = await collect()
  // Both spellings name one company: spaces at the ends and the case of letters do not count, so a
  // single entry is stored.
  const saved = await sidecar.call('PUT', '/hh-accounts/1/blacklist', {
    companies: [` ${unwanted.toUpperCase()} `, unwanted],
  })
  expect(saved.body.companies).toHaveLength(1)
  expect(await collect()).not.toContain(unwanted)

  const refusal = async (companies: string[]) =>
    (await sidecar.call('PUT', '/hh-accounts/1/blacklist', { companies })).body.detail as unknown
  expect(await refusal(['x'.repeat(201)])).toBe('blacklist_company_too_long')
  // The names are numbered to be distinct. Equal ones would shrink to one entry and never exceed
  // the permitted count.
  expect(await refusal(Array.from({ length: 201 }, (_, index) => `ООО ${index}`))).toBe(
    'blacklist_too_many_companies',
  )
})

it('lets a vacancy through once its questions are answered, and guards the answers by owner and revision', async () => {
  const sidecar = await start()
  // A check run sends nothing but leaves the questions it met in the answer hub, where the test
  // picks them up.
  const check = { easy_apply_dry_run: true, target_vacancies: 3 }
  await finish(sidecar, await create(sidecar, applyTask('linkedin', check)))
  const hub = (await sidecar.call('GET', '/linkedin-answers')).body as AnswerHub
  const { vacancy_url: url, title } = hub.questions[0]!
  // An acceptable answer for each kind of question. Kinds that are not listed get the text used as
  // the fallback in `save`.
  const fitting: Record<string, unknown> = { radio: '1', select: '1', number: '5', checkbox: true }
  const answer = {
    expected_owner_id: hub.owner_id,
    expected_revision: 1,
    remember: true,
  }
  // `change` is spread last, so each refused attempt below differs from a valid one in a single
  // field.
  const save = async ({ id, question }: AnswerHub['questions'][0], change: object = {}) =>
    sidecar.call('PUT', `/linkedin-answers/questions/${encodeURIComponent(id)}`, {
      ...answer,
      answer: fitting[question.kind] ?? 'Потому что',
      ...change,
    })
  // None of the three refusals may raise the revision: the same question is saved with revision 1
  // again in the loop and must then reach 2.
  expect((await save(hub.questions[0]!, { expected_owner_id: 1 })).body.detail).toBe('owner_changed')
  expect((await save(hub.questions[0]!, { expected_revision: 9 })).body.detail).toBe('answers_changed')
  expect((await save(hub.questions[0]!, { answer: '' })).body.detail).toBe('invalid_answer')
  // Every question of the vacancy needs an answer, as a single open one could hold the application
  // back. Other vacancies keep theirs open.
  for (const question of hub.questions.filter(({ vacancy_url: asked }) => asked === url)) {
    const { body } = await save(question)
    const saved = (body as AnswerHub).questions.find(({ id }) => id === question.id)
    expect(saved).toMatchObject({ answer: fitting[question.question.kind] ?? 'Потому что', revision: 2 })
  }

  // The URL as query narrows the run to this one vacancy, so the result has exactly one entry.
  const one = { query: url, target_vacancies: 1 }
  const done = await finish(sidecar, await create(sidecar, applyTask('linkedin', one)))
  expect(done.result?.vacancy_results).toEqual([{ title, url, reason: 'success' }])
})

it('never repeats an unconfirmed application by itself, until the user has looked', async () => {
  const sidecar = await start({ scenario: 'busy' })
  await pace(sidecar, 0)
  const stopped = (await tasksOf(sidecar)).find(({ error }) => error === 'submission_unknown')!
  // A retry could send the same application twice, so this error rules it out, unlike an
  // interruption.
  expect((await sidecar.call('POST', `/tasks/${stopped.task_id}/retry`)).body.detail).toBe(
    'submission_unknown',
  )
  // The run stopped at the vacancy in doubt, which makes it the last entry of the results.
  const { url } = (stopped.result?.vacancy_results as { url: string; reason: string }[]).at(-1)!
  const apply = async () => {
    // Removes all tasks but not the list of unconfirmed applications, so the block in the first
    // attempt must come from that list and not from an old task.
    await sidecar.call('POST', '/__control/user', { tasks: [] })
    const id = await create(sidecar, applyTask('linkedin', { query: url, target_vacancies: 1 }))
    return (await finish(sidecar, id)).result?.vacancy_results
  }
  expect(await apply()).toMatchObject([{ reason: 'submission_blocked' }])
  const { owner_id: owner } = (await sidecar.call('GET', '/linkedin-answers')).body as AnswerHub
  const reset = { expected_owner_id: owner, vacancy_url: url }
  expect((await sidecar.call('POST', '/linkedin-answers/attempts/reset', reset)).status).toBe(200)
  expect(await apply()).toMatchObject([{ reason: 'success' }])
  // After the success nothing is in doubt any more, so there is nothing left to reset.
  expect((await sidecar.call('POST', '/linkedin-answers/attempts/reset', reset)).status).toBe(409)
})

it('takes a decision about a person only at its step, and none while a run may be writing to them', async () => {
  const sidecar = await start()
  await pace(sidecar, 500)
  const networking = { kind: 'networking', platform: 'linkedin' }
  // Finds two people, whose ids 1 and 2 the rest of the test relies on.
  await finish(sidecar, await create(sidecar, { ...networking, params: { mode: 'discover', limit: 2 } }))
  const update = (body: object) => sidecar.call('POST', '/networking/contacts/update', body)
  // A follow-up cannot be confirmed for someone who was only just found. The 409 refuses the step,
  // the 422 below an overlong note.
  expect((await update({ id: 1, status: 'followup_confirmed' })).status).toBe(409)
  expect((await update({ id: 1, status: 'confirmed', note: 'x'.repeat(301) })).status).toBe(422)
  const confirmed = { id: 1, status: 'confirmed', note: 'Привет' }
  expect((await update(confirmed)).status).toBe(200)
  // The window repeats what it believes to be lost.
  expect((await update(confirmed)).status).toBe(200)

  const { contacts } = (await sidecar.call('GET', '/networking/queue')).body
  // The second entry is the person with id 2. The uncertain state is set by hand and the whole
  // list is written back, since no earlier step leads there.
  contacts[1].status = 'followup_uncertain'
  await sidecar.call('POST', '/__control/user', { contacts })
  await pace(sidecar, 0)
  const id = await create(sidecar, { ...networking, params: { mode: 'execute', dry_run: true } })
  const resolve = () => sidecar.call('POST', '/networking/contacts/resolve', { id: 2, outcome: 'not_sent' })
  expect(await resolve()).toEqual({ status: 409, body: { detail: 'run_active' } })
  await finish(sidecar, id)
  // The follow-up was not sent, so the person returns to `accepted`, the step before it.
  expect((await resolve()).body).toEqual({ ok: true, status: 'accepted' })
})

it('downloads the browser once, also after a download that broke off', async () => {
  const sidecar = await start({ scenario: 'first' })
  const status = async () => (await sidecar.call('GET', '/browser/status')).body as Record<string, unknown>
  const install = async () => (await sidecar.call('POST', '/browser/install')).body.started as boolean
  await pace(sidecar, 0)
  // The answer tells whether this request started a download. The second one finds it running and
  // starts none.
  expect(await install()).toBe(true)
  expect(await install()).toBe(false)
  expect(await status()).toMatchObject({ state: 'running', chromium: 'installing', progress: { percent: 0 } })
  // The failure is arranged while the download stands still, and only then does the pace let it
  // proceed.
  await sidecar.call('POST', '/__control/browser', { fail: true })
  await pace(sidecar, 500)
  await vi.waitFor(async () => expect(await status()).toEqual({ state: 'error', chromium: 'missing' }))
  // After an error the browser is still missing, so a new download may start, and this one
  // completes.
  expect(await install()).toBe(true)
  await vi.waitFor(async () => expect(await status()).toEqual({ state: 'done', chromium: 'installed' }))
})

it('signs in to a board in a window: refused, closed, or done', async () => {
  const sidecar = await start({ scenario: 'first' })
  const open = async () => {
    expect((await sidecar.call('POST', '/hh-login/start')).status).toBe(200)
    // The newest window is last in the list, so this is the one just opened.
    return (await windowsOf(sidecar)).at(-1)!.url
  }
  const send = (url: string, code: string) =>
    fetch(url, { method: 'POST', body: new URLSearchParams({ login: 'ivan@example.com', code }) })
  const status = async () => (await sidecar.call('GET', '/hh-login/status')).body as unknown

  // The simulated board refuses the code 0000 and accepts 1234, as the last attempt shows.
  await send(await open(), '0000')
  expect(await status()).toEqual({ running: false, last: { ok: false, error: 'rejected' } })
  await open()
  expect(await status()).toEqual({ running: true })
  // One sign-in window at a time, even for another board.
  expect((await sidecar.call('POST', '/avito-login/start')).status).toBe(409)
  await sidecar.call('DELETE', '/__control/windows')
  expect(await status()).toEqual({ running: false, last: { ok: false, error: 'closed' } })
  await send(await open(), '1234')
  expect(await status()).toEqual({ running: false, last: { ok: true } })
  expect((await sidecar.call('GET', '/health')).body.hh_session).toBe('saved')
  // The first successful sign-in also creates the HH account and makes it the active one.
  expect((await sidecar.call('GET', '/hh-accounts')).body.accounts).toMatchObject([
    { hh_email: 'ivan@example.com', is_active: 1 },
  ])
})

it('starts the scheduled LinkedIn run at its minute, once', async () => {
  const sidecar = await start()
  await pace(sidecar, 0)
  const { params } = applyTask('linkedin')
  // The days are given out of order and come back sorted. Counting from Monday as 0, they mean
  // Monday and Friday.
  const saved = await sidecar.call('PUT', '/linkedin/schedule', {
    enabled: true,
    time: '09:30',
    days: [4, 0],
    params,
  })
  expect(saved.body).toMatchObject({ days: [0, 4], params })
  const count = async (now: string) => {
    await sidecar.call('POST', '/__control/clock', { now })
    return (await tasksOf(sidecar)).length
  }
  expect(await count('2026-06-02T09:30:00')).toBe(0) // a Tuesday
  expect(await count('2026-06-05T09:29:59')).toBe(0)
  expect(await count('2026-06-05T09:30:10')).toBe(1)
  // Still within the same minute, so a second look at the clock must not start another run.
  expect(await count('2026-06-05T09:30:50')).toBe(1)
})

it('hands the loopback sign-in to the window, only when it was announced', async () => {
  const sidecar = await start()
  const arrive = (query: string) => fetch(`http://127.0.0.1:${sidecar.port}/oauth/callback?${query}`)
  // Nobody has announced a sign-in yet, so the same request that succeeds below is refused here.
  expect((await arrive('code=abc')).status).toBe(409)
  await sidecar.call('POST', '/auth/expect-callback')
  expect((await arrive('code=abc')).status).toBe(200)
  expect(await sidecar.event(({ type }) => type === 'oauth_callback')).toEqual({
    type: 'oauth_callback',
    code: 'abc',
  })
})

it('looks for employers’ answers on the connected boards only, and not while a run uses the browser', async () => {
  const sidecar = await start({ scenario: 'empty' })
  await pace(sidecar, 500)
  const stages = async () => (await service.call('GET /api/funnel')).body.stages as Record<string, number>
  const before = await stages()
  const { body } = await sidecar.call('POST', '/funnel/refresh')
  expect(body).toMatchObject({ ok: true, collected: 120 })
  expect(body.applied).toBeGreaterThan(0)
  // The refresh must change the numbers at the service itself, not just the answer of the sidecar.
  expect(await stages()).not.toEqual(before)

  // At pace 0 the new run keeps the browser busy, so the refresh must be refused.
  await pace(sidecar, 0)
  await create(sidecar, applyTask('hh'))
  expect(await sidecar.call('POST', '/funnel/refresh')).toMatchObject({
    status: 409,
    body: { detail: 'run_active' },
  })
})
