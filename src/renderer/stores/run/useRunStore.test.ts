/*
 * Drives the run store as the pages do, against a fake sidecar and a mocked clock. A test prepares
 * the sidecar through `sidecar.tasks` and the handlers in `sidecar.on`, calls the store or pushes
 * events with `emit`, then compares the store's state with the requests that the fake recorded.
 * Delays and retries move on only when a test advances the timers, so a missing `settled()` shows
 * up as an event that has not arrived yet. The tests share one store, and the reset after each of
 * them is what keeps their order from mattering.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { initAuth } from '@/auth'
import type { SidecarTask } from '@/lib/SidecarClient'
import { useToastState } from '@shared/composables/useToast'
import { hhMissingText } from '@shared/lib/hhMissingText'
import { dismissToasts } from '../../../../test/ui/dismissToasts'
import { HUNG, json } from '../../../../test/ui/fakeService'
import { fakeSidecar, jwtOf, refusal } from '../../../../test/ui/fakeSidecar'
import { resetRunStore, useRunStore } from '.'

const store = useRunStore()
let sidecar: ReturnType<typeof fakeSidecar>

/**
 * `time(5)` gives 2026-01-01T10:00:05.000Z. Tests use the second as the version number of a task,
 * because `shouldReplaceTask` compares update times.
 */
const time = (second: number) => new Date(Date.UTC(2026, 0, 1, 10, 0, second)).toISOString()
/**
 * `second` sets the update time only; the creation time is the same for all tasks, so creation
 * order cannot decide between them. `fields` is spread last and can override any default.
 */
const task = (id: string, second: number, fields: Partial<SidecarTask> = {}) => ({
  task_id: id,
  kind: 'apply' as const,
  platform: 'hh' as const,
  state: 'running',
  created_at: time(0),
  updated_at: time(second),
  ...fields,
})
const states = () => Object.fromEntries(store.tasks.map(({ task_id: id, state }) => [id, state]))
/**
 * Moves the clock by 20 ms and lets pending promises run, which is enough for events and answers
 * from the fake to reach the store, yet far below the pauses of a second or more that other tests
 * wait for explicitly.
 */
const settled = () => vi.advanceTimersByTimeAsync(20)

// The clock is mocked first, so that timers started by the steps after it are under the test's
// control.
beforeEach(async () => {
  vi.useFakeTimers()
  sidecar = fakeSidecar()
  await initAuth()
})
// The store is reset while the clock is still mocked. Returning to real timers discards whatever
// is still scheduled, so no retry runs on into the next test.
afterEach(() => {
  dismissToasts()
  resetRunStore()
  vi.useRealTimers()
})

// The same input gives two texts: the longer one while the store knows of an active HH account on
// this computer, the unchanged input once a reset has cleared that knowledge.
it('tells who has signed in to HH on this computer that the server needs a sign-in of its own', async () => {
  sidecar.on['GET /hh-accounts'] = () => ({ accounts: [{ id: 1, is_active: 1 }] })
  await store.init()
  await settled()
  expect(hhMissingText('не подключён')).toContain('Серверу нужен отдельный вход')
  resetRunStore()
  expect(hhMissingText('не подключён')).toBe('не подключён')
})

describe('the link', () => {
  it('shows a task as its events tell, whatever a page listener does', async () => {
    await store.init()
    const before = store.tasks
    const heard = vi.fn()
    // The faulty listener is registered before `heard`, so the three calls counted at the end
    // prove that its exception stops neither the later listener nor the store's own handling of
    // events.
    store.onEvent(() => {
      throw new Error('a page’s fault')
    })
    store.onEvent(heard)
    const complaint = vi.spyOn(console, 'error').mockImplementation(() => {})
    sidecar.emit(
      { type: 'task_update', task: task('a', 1) },
      { type: 'progress', task_id: 'a', message: 'Отклик отправлен', progress: 40, stats: { applied: 2 } },
      { type: 'captcha', task_id: 'a' },
    )
    await settled()
    complaint.mockRestore()
    expect(store.tasks).not.toBe(before)
    // The captcha event brings no message. The store supplies the text itself, and uses it both as
    // the task's attention and as a log line after the one from the progress event.
    expect(store.tasks[0]).toMatchObject({
      progress: 40,
      state_label: 'captcha',
      attention: { type: 'captcha', message: 'Реши капчу в окне браузера.' },
    })
    expect(store.taskLogs.a?.map(({ message }) => message)).toEqual([
      'Отклик отправлен',
      'Реши капчу в окне браузера.',
    ])
    expect(store.state).toMatchObject({ running: true, progress: 40, liveStats: { applied: 2 } })
    expect(heard).toHaveBeenCalledTimes(3)
  })

  it('survives a restart of the sidecar: no task is lost or set back, no stream stays open', async () => {
    sidecar.tasks = [task('a', 5), task('b', 5)]
    await store.init()
    sidecar.emit({ type: 'task_update', task: task('b', 9, { state: 'completed' }) })
    // This event names no task, so it belongs to a single run outside the task list and must not
    // disturb the two tasks.
    sidecar.emit({ type: 'progress', state: 'running', message: 'Старый запуск' })
    await settled()

    sidecar.stop()
    await settled()
    expect([store.state.connectionLost, store.getSidecar()]).toEqual([true, null])
    // The new sidecar lists an older version of one task, and lacks the other.
    sidecar.tasks = [task('b', 8)]
    // Makes the new sidecar forget who is signed in. The later check for the token of user 42 then
    // proves that the store hands it over again after a reconnect.
    sidecar.jwt = null
    await vi.advanceTimersByTimeAsync(1000)
    sidecar.start()
    await settled()
    // Task b is stored with second 9 and listed with second 8. A list wins only with a positive
    // lead, and here it is -1, so b stays completed. Task a is absent from the list and is kept
    // all the same.
    expect(states()).toEqual({ a: 'running', b: 'completed' })
    expect(store.state.connectionLost).toBe(false)
    expect(sidecar.jwt).toBe(jwtOf('42'))
    // A single entry means that the stream of the stopped sidecar is gone; its token shows that
    // the open one was authorised anew.
    expect(sidecar.streams).toEqual(['/events?token=second'])
  })

  // The last two columns are what the sidecar still has and what the store must show. A kept
  // result of 7 beats the live count of 3; without one, the last live count becomes the result,
  // with a stop reason added.
  it.each([
    ['with the result that it kept', { applied: 7 }, { applied: 7 }],
    ['and says so if it has none', null, { applied: 3, stop_reason: 'sidecar_restarted' }],
  ])('ends a single run that the sidecar no longer knows, %s', async (_, kept, result) => {
    await store.init()
    // A plain progress event without a task id or state. It still counts as an active single run,
    // and its text alone, whatever its capitals, makes the captcha notice visible.
    sidecar.emit({ type: 'progress', message: 'Реши Капчу', stats: { applied: 3 } })
    await settled()
    expect([store.legacyRunActive, store.state.captchaVisible]).toEqual([true, true])
    sidecar.on['GET /run/status'] = () => ({ result: kept })
    sidecar.stop()
    sidecar.start()
    await settled()
    expect(store.state).toMatchObject({ running: false, captchaVisible: false, result })
  })

  it('still knows after an expired session what a single run waits for', async () => {
    await store.init()
    sidecar.emit({ type: 'progress', progress: 30, stats: { applied: 3 } }, { type: 'captcha' })
    await settled()
    // This reset stands for an expired session. Progress, counters and the captcha notice have to
    // outlive it, because the sidecar's health answer afterwards says only that something is
    // running.
    resetRunStore({ keepDrafts: true })
    sidecar.on['GET /health'] = () => ({ running: true })
    await store.init()
    expect(store.state).toMatchObject({ progress: 30, liveStats: { applied: 3 }, captchaVisible: true })
  })

  it('connects to a sidecar that is slower than all the retries', async () => {
    sidecar.stop()
    const attempt = store.init()
    // Long enough for `init` to use up its retries and resolve to null. The store must go on
    // looking by itself: the sidecar that starts later is found without another call of `init`.
    await vi.advanceTimersByTimeAsync(8400)
    expect(await attempt).toBeNull()
    expect(useToastState().toasts.value.at(-1)?.message).toBe('Не удалось подключиться к локальному движку.')
    sidecar.start()
    await settled()
    expect(store.getSidecar()).not.toBeNull()
  })

  it('connects the callers that waited for a sidecar when it gets ready', async () => {
    sidecar.stop()
    const attempt = store.init()
    await settled()
    sidecar.start()
    await settled()
    // Compared by identity: the waiting caller gets the very client that the store uses, not a
    // second connection.
    expect(await attempt).toBe(store.getSidecar())
  })

  it('asks ever less often for an event stream that is refused, and says so after a while', async () => {
    const open = sidecar.on['GET /events']!
    sidecar.on['GET /events'] = () => refusal(500)
    const asked = () => sidecar.calls.filter(({ path }) => path.startsWith('/events')).length
    await store.init()
    // Within a minute, a fixed delay of one second would make about 60 requests; fewer than 10
    // shows that the delay grows. The second minute, with the original handler back, must be
    // enough for the next attempt to come round.
    await vi.advanceTimersByTimeAsync(60_000)
    expect(asked()).toBeLessThan(10)
    expect([store.state.connectionLost, store.sidecarAway]).toEqual([true, true])
    sidecar.on['GET /events'] = open
    await vi.advanceTimersByTimeAsync(60_000)
    expect([store.state.connectionLost, store.sidecarAway]).toEqual([false, false])
  })

  it('keeps the search and its safeguards for a user whose session expired', () => {
    store.form.query = 'Директор'
    store.reviewFirst = store.easyApplyDryRun = true
    resetRunStore({ keepDrafts: true })
    expect([store.form.query, store.reviewFirst, store.easyApplyDryRun]).toEqual(['Директор', true, true])
  })

  it('leaves nothing of the former user', async () => {
    sidecar.tasks = [task('a', 1)]
    sidecar.on['GET /filters'] = () => ({ salary_min: 100, secret_of_first: 'x' })
    // The state before any use, as text. Comparing through JSON on both sides drops functions and
    // undefined values alike. The connection revision is taken from the store afterwards, since a
    // reset does not set it back.
    const fresh = JSON.stringify(store)
    await store.init()
    await store.ensureLinkedInFilters()
    store.form.query = 'Директор'
    const heard = vi.fn()
    store.onEvent(heard)
    sidecar.emit({ type: 'progress', task_id: 'a', message: 'Строка' })
    // Left in flight on purpose. The reset comes before its answer, so it has to end as
    // `not_ready` and must not send a task on behalf of the former user.
    const late = store.startApply()
    resetRunStore()
    const { connectionRevision } = store
    expect(JSON.parse(JSON.stringify(store))).toEqual({
      ...(JSON.parse(fresh) as object),
      connectionRevision,
    })
    expect(await late).toEqual({ ok: false, error: 'not_ready' })
    expect([store.starting, sidecar.streams.length, sidecar.sent('POST /tasks').length]).toEqual([
      false,
      0,
      0,
    ])
  })
})

describe('a start', () => {
  beforeEach(() => {
    sidecar.on['POST /tasks'] = () => ({ ok: true, task: task('new', 1, { state: 'queued' }) })
    // Both values need tidying before they are sent: the query loses its spaces, and 250 is cut to
    // 200, as the expected parameters in the next test show.
    Object.assign(store.form, { query: ' Аналитик ', targetVacancies: 250 })
  })

  it('sends filters, settings and task, and claims the one place for a start', async () => {
    sidecar.on['GET /filters'] = () => ({ salary_min: 100, remote_only: true })
    sidecar.on['GET /run/settings'] = () => ({ speed: 'fast' })
    await store.init()
    // Edited after loading, so the request has to combine both sources: `salary_min` 100 from the
    // sidecar and `remote_only` false from the user, over the stored true.
    store.filters.remote_only = false
    // Both calls are made before either can finish. The second has to be turned away at once, and
    // the single POST below shows that no duplicate task came of it.
    const results = await Promise.all([store.startApply(), store.startApply()])
    expect(results).toEqual([
      { ok: true, task_id: 'new' },
      { ok: false, error: 'starting' },
    ])
    const filters = { salary_min: 100, remote_only: false, search_mode: 'strict' }
    const settings = { speed: 'fast', random_skip: true, show_browser: false }
    expect(sidecar.sent('PUT /filters?platform=hh')).toEqual([expect.objectContaining(filters)])
    expect(sidecar.sent('PUT /run/settings')).toEqual([settings])
    const params = {
      query: 'Аналитик',
      target_vacancies: 200,
      use_cover_letter: true,
      platform: 'hh',
      ...settings,
    }
    expect(sidecar.sent('POST /tasks')).toEqual([
      {
        kind: 'apply',
        platform: 'hh',
        params: { ...params, filters: expect.objectContaining(filters) as object },
      },
    ])
    expect(states()).toEqual({ new: 'queued' })
  })

  it('never overwrites stored filters and settings that it could not read', async () => {
    sidecar.on['GET /filters'] = sidecar.on['GET /run/settings'] = () => refusal(500)
    await store.init()
    expect(await store.startApply()).toEqual({ ok: false, error: 'filters_unavailable' })
    // Writing defaults over filters that could not be read would wipe what the user has stored, so
    // the start is refused before any PUT.
    expect(sidecar.calls.filter(({ method }) => method === 'PUT')).toEqual([])

    // When they can be read later, the user's edits win.
    store.filters.salary_min = 90
    sidecar.on['GET /filters'] = () => ({ salary_min: 100, area_codes: '1' })
    expect(await store.startApply()).toMatchObject({ ok: true })
    // The edit of 90 beats the stored 100, while `area_codes`, which the user has not touched, is
    // carried over. The settings are still unreadable at this point, so the start goes ahead
    // without writing them.
    const stored = expect.objectContaining({ salary_min: 90, area_codes: '1' }) as object
    expect(sidecar.sent('PUT /filters?platform=hh')).toEqual([stored])
    expect(sidecar.sent('PUT /run/settings')).toEqual([])
    store.runSettings.show_browser = true
    sidecar.on['GET /run/settings'] = () => ({ speed: 'careful', random_skip: false, show_browser: false })
    await store.persistRunSettings()
    expect(sidecar.sent('PUT /run/settings')).toEqual([
      { speed: 'careful', random_skip: false, show_browser: true },
    ])
  })

  // The sidecar's own codes pass through unchanged, and plain HTTP failures are mapped to codes of
  // the store. In the last row `createTask` reloads the list, finds no new task and returns no id,
  // which becomes `not_ready`.
  it.each<[string, () => Response | object, string]>([
    ['a conflict', () => refusal(409, 'desktop_run_active'), 'desktop_run_active'],
    ['a refusal', () => ({ ok: false, error: 'daily_limit' }), 'daily_limit'],
    ['invalid values', () => refusal(422), 'invalid_request'],
    ['a fault', () => refusal(500), 'not_ready'],
    ['an answer without a task', () => ({ ok: true }), 'not_ready'],
  ])('tells the code of %s', async (_, reply, error) => {
    sidecar.on['POST /tasks'] = reply
    expect(await store.startApply()).toEqual({ ok: false, error })
  })

  it.each<[string, () => void]>([
    ['is lost', () => {}],
    [
      'is lost with the link',
      () => {
        sidecar.stop()
        setTimeout(() => sidecar.start(), 2000)
      },
    ],
  ])('finds the task whose answer %s', async (_, breakLink) => {
    // The task is listed before the request fails, as when the sidecar has done its work but the
    // answer never arrives. `createTask` recognises it as the one with an unknown id and the same
    // kind and platform. The 5 seconds below leave room for the 2-second outage.
    sidecar.on['POST /tasks'] = () => {
      sidecar.tasks = [task('new', 1, { state: 'queued' })]
      breakLink()
      return Promise.reject(new TypeError('Failed to fetch'))
    }
    const started = store.startApply()
    await vi.advanceTimersByTimeAsync(5000)
    expect(await started).toEqual({ ok: true, task_id: 'new' })
  })

  it('goes the old way with a sidecar that has no scheduler', async () => {
    sidecar.on['POST /tasks'] = () => refusal(404)
    sidecar.on['POST /run/start'] = () => ({ ok: true })
    expect(await store.startApply()).toEqual({ ok: true })
    expect(sidecar.sent('POST /run/start')).toEqual([
      (sidecar.sent('POST /tasks')[0] as { params: object }).params,
    ])
    expect(store.state).toMatchObject({ running: true, runKind: 'apply' })
    sidecar.emit({ type: 'run_finished' })
    await settled()

    // A run that ends before its start is answered must not look as if it were running.
    sidecar.on['POST /run/start'] = () => {
      // The finish is emitted from inside the handler, so it is on its way before the start is
      // answered. If the late answer marked the run as running, nothing would ever end it again.
      sidecar.emit({ type: 'run_finished', result: { applied: 1 } })
      return { ok: true }
    }
    await settled()
    expect(await store.startApply()).toEqual({ ok: true })
    expect(store.state).toMatchObject({ running: false, result: { applied: 1 } })
  })

  it('sends the chosen resume with a LinkedIn run, or does not start', async () => {
    sidecar.on['GET /filters'] = () => ({})
    // The path is sent although the host reports that the file does not exist. Only a failing
    // lookup, as further down, blocks the start, and the number of requests then stays at 1.
    sidecar.bridge.getResume = () => Promise.resolve({ path: '/cv.pdf', name: 'cv.pdf', exists: false })
    store.form.platform = 'linkedin'
    Object.assign(store.externalApply, { enabled: true, realSubmit: true })
    await store.startApply()
    expect(sidecar.sent('POST /tasks')).toMatchObject([
      { params: { resume_path: '/cv.pdf', external_apply: true, external_dry_run: true } },
    ])
    sidecar.bridge.getResume = () => Promise.reject(new Error('owner unknown'))
    expect(await store.startApply()).toEqual({ ok: false, error: 'not_ready' })
    expect(sidecar.sent('POST /tasks')).toHaveLength(1)
  })

  it('applies to one LinkedIn vacancy again, and leaves the launch form as it is', async () => {
    sidecar.on['GET /filters'] = () => ({})
    // The letter switch of HH is off and the dry run is on, yet the request must have a letter and
    // no dry run: the board is LinkedIn, and the second argument decides about the dry run for
    // this one vacancy.
    store.boardLetters.hh = false
    store.easyApplyDryRun = true
    const before = { ...store.form }
    const query = 'https://www.linkedin.com/jobs/view/42/'
    expect(await store.retryLinkedInVacancy(query, false)).toMatchObject({ ok: true })
    const params = { query, target_vacancies: 1, use_cover_letter: true, platform: 'linkedin' }
    expect(sidecar.sent('POST /tasks')).toMatchObject([{ platform: 'linkedin', params }])
    expect(sidecar.sent('POST /tasks')).not.toMatchObject([{ params: { easy_apply_dry_run: true } }])
    expect([{ ...store.form }, store.easyApplyDryRun]).toEqual([before, true])
  })
})

describe('edited filters', () => {
  const stored = () => sidecar.sent('PUT /filters?platform=hh')
  const paused = () => vi.advanceTimersByTimeAsync(1000)
  // `dispatchEvent` returns false when a listener has cancelled the event, so true here means that
  // closing the window would bring up the browser's question about unsaved changes.
  const hasQuestion = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))

  it('are stored without a start, and after a failure as soon as the sidecar is back', async () => {
    // Lists come from newer sidecars.
    sidecar.on['GET /filters'] = () => ({ salary_min: 100, sources: ['a'] })
    await store.init()
    store.filters.exclude_keywords = 'senior'
    // Two edits in quick succession must lead to one PUT with the last value, since storing waits
    // for a pause.
    store.filters.exclude_keywords = 'senior, lead'
    await paused()
    const sent = { salary_min: 100, exclude_keywords: 'senior, lead', sources: ['a'] }
    expect(stored()).toEqual([expect.objectContaining(sent)])
    expect(hasQuestion()).toBe(false)

    sidecar.on['PUT /filters'] = () => refusal(500)
    store.filters.salary_min = 90
    await paused()
    expect(hasQuestion()).toBe(true)
    delete sidecar.on['PUT /filters']
    sidecar.stop()
    sidecar.start()
    await paused()
    expect(stored().at(-1)).toMatchObject({ ...sent, salary_min: 90 })
    // Three requests: the first edit, the refused one, and its repetition after the reconnect. The
    // question on closing goes away only once the last of them has succeeded.
    expect([stored().length, hasQuestion()]).toEqual([3, false])
  })

  it('are there after an expired session, and what it had cut off is read anew; a sign-out stores nothing', async () => {
    await store.init()
    // The LinkedIn load never gets an answer, so the reset cuts it off midway. The store must not
    // stay stuck in loading, which the later `ensureLinkedInFilters` checks.
    sidecar.on['GET /filters'] = () => HUNG
    void store.ensureLinkedInFilters()
    store.filters.exclude_keywords = 'senior'
    resetRunStore({ keepDrafts: true })
    sidecar.on['GET /filters'] = () => ({ salary_min: 100, exclude_keywords: '' })
    await store.init()
    await paused()
    expect(store.filters).toMatchObject({ salary_min: 100, exclude_keywords: 'senior' })
    expect(stored()).toMatchObject([{ salary_min: 100, exclude_keywords: 'senior' }])
    expect(await store.ensureLinkedInFilters()).toBe(true)

    store.filters.exclude_keywords = 'lead'
    // A full reset right after an edit, before the pause that would store it. The count below
    // stays at 1, so the edit is dropped and not written for whoever signs in next.
    resetRunStore()
    await store.init()
    await paused()
    expect(stored()).toHaveLength(1)
  })
})

describe('an action on a task', () => {
  it('keeps an event that overtook the answer, and clears the log of a retried run', async () => {
    sidecar.tasks = [task('a', 1, { state: 'failed', last_message: 'Ошибка' })]
    await store.init()
    // The event and the answer both carry second 3. Because the event arrived after the request
    // was sent, the answer counts as overtaken and needs a later time to win; with a lead of 0 it
    // loses, and the task stays running. Without the baseline revision, the equal time would set
    // it back to queued.
    sidecar.on['POST /tasks/a/retry'] = async () => {
      sidecar.emit({ type: 'task_update', task: task('a', 3, { last_message: 'Начали' }) })
      await settled()
      return { ok: true, task: task('a', 3, { state: 'queued' }) }
    }
    const retried = store.retryTask('a')
    // `changeTask` enters the retry in `taskActions` before its request is answered, so a cancel
    // of the same task is refused and sends nothing.
    expect(await store.cancelTask('a')).toBe(false)
    expect(await retried).toBe(true)
    expect(states()).toEqual({ a: 'running' })
    expect(store.taskLogs.a?.map(({ message }) => message)).toEqual(['Начали'])
    expect(store.taskActions).toEqual({})
  })

  // The last column is a state that satisfies `isDone` of the action: cancelled is no longer
  // unfinished, queued is unfinished again, and a `recovered_to` id marks a recovered task even
  // though its state is still failed.
  it.each<['cancelTask' | 'retryTask' | 'recoverTaskResume', string, Partial<SidecarTask>]>([
    ['cancelTask', 'running', { state: 'cancelled' }],
    ['retryTask', 'failed', { state: 'queued' }],
    ['recoverTaskResume', 'failed', { state: 'failed', result: { recovered_to: 'b' } }],
  ])('has worked when the task shows it, although the answer of %s is lost', async (act, state, after) => {
    sidecar.tasks = [task('a', 1, { state })]
    await store.init()
    const lose = () => Promise.reject(new TypeError('Failed to fetch'))
    const address = { cancelTask: 'cancel', retryTask: 'retry', recoverTaskResume: 'recover-resume' }[act]
    sidecar.on[`POST /tasks/a/${address}`] = lose
    // Here the request is lost before it had any effect. The reloaded list shows the old state, so
    // the action counts as failed; the second round differs only in that the task has changed.
    expect(await store[act]('a', '/cv.pdf')).toBe(false)
    sidecar.on[`POST /tasks/a/${address}`] = () => {
      sidecar.tasks = [task('a', 2, after)]
      return lose()
    }
    expect(await store[act]('a', '/cv.pdf')).toBe(true)
  })

  it('adds the task that continues one with a new resume', async () => {
    sidecar.tasks = [task('a', 1, { state: 'needs_attention', error: 'resume_needed' })]
    await store.init()
    // The answer holds a task with another id. It is added next to the old one and does not
    // replace it.
    sidecar.on['POST /tasks/a/recover-resume'] = () => ({ ok: true, task: task('b', 2) })
    expect(await store.recoverTaskResume('a', '/new.pdf')).toBe(true)
    expect(sidecar.sent('POST /tasks/a/recover-resume')).toEqual([{ resume_path: '/new.pdf' }])
    expect(Object.keys(states())).toEqual(['a', 'b'])
  })
})

describe('the review queue', () => {
  const wanted = { query: 'Аналитик', target_vacancies: 5, platform: 'hh' as const }

  it('collects, and applies to what was chosen', async () => {
    sidecar.on['POST /review/collect'] = sidecar.on['POST /review/start'] = () => ({ ok: true })
    sidecar.on['GET /review/status'] = () => ({ state: 'ready', items: [{ vid: '1' }, { vid: '2' }] })
    expect(await store.reviewCollect(wanted)).toEqual({ ok: true })
    expect(sidecar.sent('POST /review/collect')).toEqual([wanted])
    sidecar.emit({ type: 'review_progress', found: 2 })
    await settled()
    expect(store.state.review).toMatchObject({ state: 'collecting', found: 2 })
    // The event only announces that the list is ready; the items come from the status request that
    // follows.
    sidecar.emit({ type: 'review_ready' })
    await settled()
    expect(store.state.review).toMatchObject({ state: 'ready', items: [{ vid: '1' }, { vid: '2' }] })
    expect(await store.reviewStart(['2'], true)).toEqual({ ok: true })
    expect(sidecar.sent('POST /review/start')).toEqual([{ selected_ids: ['2'], use_cover_letter: true }])
    expect(store.state).toMatchObject({ running: true, runKind: 'apply', review: { state: 'idle' } })
  })

  it('brings the user’s choice back after an expired session, unless they have closed the list', async () => {
    sidecar.on['GET /review/status'] = () => ({ state: 'ready', items: [{ vid: '1' }, { vid: '2' }] })
    const signInAgain = async () => {
      resetRunStore({ keepDrafts: true })
      await store.init()
      await settled()
      return store.state.review
    }
    sidecar.on['POST /review/collect'] = () => ({ ok: true })
    await store.reviewCollect(wanted)
    sidecar.emit({ type: 'review_ready' })
    await settled()
    store.state.review.unticked = ['2']
    expect(await signInAgain()).toMatchObject({ state: 'ready', unticked: ['2'] })
    // The sidecar goes on reporting a ready list, so the idle state after signing in again can
    // come only from the store remembering that the user closed it.
    store.reviewReset()
    expect(await signInAgain()).toMatchObject({ state: 'idle' })
  })

  // In the second row the handler itself clears the resume while the filters are being stored. The
  // preparation is then out of date, so no collection is requested.
  it.each<[string, () => Response | Promise<Response>, string]>([
    ['its filters can’t be stored', () => refusal(500), 'filters_save_failed'],
    ['another resume is chosen meanwhile', () => store.clearResume().then(() => json({})), 'not_ready'],
  ])('is idle again when %s', async (_, reply, error) => {
    sidecar.on['PUT /filters'] = reply
    expect(await store.reviewCollect(wanted)).toEqual({ ok: false, error })
    expect(store.state.review.state).toBe('idle')
    expect(sidecar.sent('POST /review/collect')).toEqual([])
  })
})

describe('a collection', () => {
  const collect = () => store.reviewCollect({ query: 'Аналитик', target_vacancies: 5, platform: 'hh' })
  const stops = () => sidecar.sent('POST /run/cancel').length

  beforeEach(async () => {
    sidecar.on['POST /review/collect'] = () => ({ ok: true })
    await store.init()
  })

  it('is stopped by a press that came before the sidecar agreed to it', async () => {
    sidecar.on['POST /review/collect'] = async () => {
      await store.cancel()
      return { ok: true }
    }
    await collect()
    // One request for the press itself and one after the sidecar has agreed, because the first may
    // have come before there was anything to stop.
    expect(stops()).toBe(2)
    sidecar.on['GET /review/status'] = () => ({ state: 'ready', items: [] })
    sidecar.emit({ type: 'review_ready' })
    await settled()
    expect(store.state).toMatchObject({ stopping: false, review: { state: 'ready', stopped: true } })
  })

  it('can be stopped although the one before it was refused while it was being stopped', async () => {
    sidecar.on['POST /review/collect'] = async () => {
      await store.cancel()
      return refusal(409, 'run_active')
    }
    expect(await collect()).toEqual({ ok: false, error: 'run_active' })
    // A refusal has to clear the flag too; left set, it would make the next collection look as if
    // it were already being stopped.
    expect(store.state.stopping).toBe(false)
  })

  it('has failed when a restarted sidecar knows nothing of it', async () => {
    await collect()
    sidecar.on['GET /review/status'] = () => ({ state: 'idle' })
    sidecar.stop()
    sidecar.start()
    await settled()
    expect(store.state.review.state).toBe('failed')
  })

  it('is found again by a reloaded window, with its board', async () => {
    // The status names no board, so the address of the item is the only hint here that this is a
    // LinkedIn collection.
    const items = [{ vid: '1', url: 'https://www.linkedin.com/jobs/view/1/' }]
    sidecar.on['GET /review/status'] = () => ({ state: 'collecting', items })
    resetRunStore()
    await store.init()
    await settled()
    expect(store.state.review).toMatchObject({ state: 'collecting', platform: 'linkedin' })
  })

  it('goes on when only its answer is lost', async () => {
    sidecar.on['GET /review/status'] = () => ({ state: 'collecting' })
    sidecar.on['POST /review/collect'] = () => Promise.reject(new TypeError('Failed to fetch'))
    expect(await collect()).toEqual({ ok: true })
    expect(store.state.review.state).toBe('collecting')
  })
})

describe('networking', () => {
  const params = { mode: 'execute', dry_run: true } as const

  // An undefined message stands for success without a toast. Known codes are translated, an
  // unknown one is shown as it is, and a missing task has a text of its own.
  it.each<[string, () => Response | object, string | undefined]>([
    ['a created task', () => ({ ok: true, task: task('n', 1, { kind: 'networking' }) }), undefined],
    ['a known code', () => refusal(409, 'run_active'), 'Запуск уже идёт.'],
    ['an unknown code', () => ({ ok: false, error: 'strange_code' }), 'strange_code'],
    ['no task', () => ({ ok: true }), 'Движок не вернул созданную networking-задачу.'],
  ])('says what %s means', async (_, reply, message) => {
    sidecar.on['POST /tasks'] = reply
    expect(await store.startNetworking(params)).toBe(message === undefined)
    expect(useToastState().toasts.value.map((toast) => toast.message)).toEqual(message ? [message] : [])
  })

  it('gives up on a sidecar that hangs, and says so', async () => {
    sidecar.on['POST /tasks'] = () => HUNG
    const started = store.startNetworking(params)
    await vi.advanceTimersByTimeAsync(60_000)
    expect([await started, store.starting]).toEqual([false, false])
    expect(useToastState().toasts.value.at(-1)?.message).toMatch(/^Не удалось запустить\./)
  })
})

it('keeps the resume file in sight when the host fails to forget it', async () => {
  const file = { path: '/cv.pdf', name: 'cv.pdf', exists: true }
  sidecar.bridge.pickResume = () => Promise.resolve(file)
  await store.pickResume()
  // The host still has the file after this failure, so hiding it in the store would leave the user
  // unaware of what a run may use.
  sidecar.bridge.clearResume = () => Promise.reject(new Error('disk full'))
  await store.clearResume()
  expect(store.resume).toEqual(file)
})

it('shows the resume file that the host has, also after a choice in the older of two dialogs', async () => {
  const file = (name: string) => ({ path: `/${name}`, name, exists: true })
  // Holds the resolver of each open dialog in the order of opening, so the test can answer the
  // newer one first.
  const dialogs: ((choice: ReturnType<typeof file>) => void)[] = []
  sidecar.bridge.pickResume = () => new Promise((resolve) => dialogs.push(resolve))
  const choices = [store.pickResume(), store.pickResume()]
  dialogs[1]?.(file('newer.pdf'))
  await choices[1]
  sidecar.bridge.getResume = () => Promise.resolve(file('older.pdf'))
  dialogs[0]?.(file('older.pdf'))
  await choices[0]
  // The older dialog was answered last, so the host now has its file. Ignoring that choice as
  // outdated would show a different resume from the one the host holds.
  expect(store.resume?.name).toBe('older.pdf')

  // A dialog that is closed without a choice stops no start.
  sidecar.on['POST /tasks'] = () => ({ ok: true, task: task('new', 1) })
  store.form.query = 'Аналитик'
  void store.pickResume()
  void store.pickResume()
  const started = store.startApply()
  // Index 2 is the first of the two dialogs just opened. The other is never answered, and the
  // start must not wait for it.
  dialogs[2]?.(file('older.pdf'))
  expect(await started).toMatchObject({ ok: true })
})

it('loads LinkedIn filters once, and again when a restart cuts the load off', async () => {
  await store.init()
  sidecar.on['GET /filters'] = () => HUNG
  const cut = [store.ensureLinkedInFilters(), store.ensureLinkedInFilters()]
  await settled()
  // Two callers share one request; asking twice would give the second answer a chance to overwrite
  // edits made after the first.
  expect(sidecar.sent('GET /filters?platform=linkedin')).toHaveLength(1)
  sidecar.on['GET /filters'] = () => ({ location: 'Berlin' })
  sidecar.stop()
  await settled()
  expect(store.platformFiltersState.linkedin).toBe('idle')
  sidecar.start()
  await settled()
  // Nobody asks again after the restart. The store itself repeats the load that the stop had cut
  // off.
  expect([store.platformFiltersState.linkedin, store.linkedinFilters.location]).toEqual(['ready', 'Berlin'])
  // The two cut-off calls are deliberately not awaited, so the test does not depend on when they
  // settle.
  void cut
})
