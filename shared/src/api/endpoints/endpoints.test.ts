/*
 * Checks the exported `api` object against a fake service that records requests and supplies
 * answers. A large table pins down method, path, query and body. The tests after it cover what a
 * caller gets back: lists and refusals, window events, idempotency keys of repeated work,
 * timeouts, and the CSV export. `beforeEach` sets base, token and 401 handler for each test, and
 * calling `fakeService` again within a test swaps in the next answer. Time-dependent tests run on
 * fake timers, so minutes of waiting cost nothing.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { announceHhSwitch } from '@shared/lib/activeHhAccount'
import { onServerStateEvent, type ServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, HUNG, json, type RecordedCall } from '../../../../test/ui/fakeService'
import { api, ApiError, createApi, setApiBase, setUnauthorizedHandler } from '..'

/**
 * Registered before each test, so that the test of reports can check that their 401 never gets
 * here.
 */
const onUnauthorized = vi.fn()

// The token returned here is the one the export test expects in its Authorization header.
beforeEach(() => {
  setApiBase('https://zelvora.test')
  createApi(() => 'Bearer secret')
  setUnauthorizedHandler(onUnauthorized)
})
// Runs even after a failed test, so fake timers can't leak into the next test, where real waiting
// would hang.
afterEach(() => {
  vi.useRealTimers()
})

/**
 * An empty draft with every list present. The endpoint has to send it wrapped as `{ draft }`, not
 * as the body itself.
 */
const draft = {
  title: '',
  salary: null,
  skills: [],
  about: '',
  experience: [],
  no_experience: true,
  education: [],
}

// Each row holds the expected request line, the call and the expected body; a row without a body
// also asserts that none is sent. Many rows pin down how empty arguments travel. An empty email is
// left out, while an explicit null session id is sent as null. In queries zero may count:
// `session_id: 0` stays in the history's query, but the reply report drops it along with an empty
// `kind`.
it.each<[string, () => Promise<unknown>, unknown?]>([
  ['POST /auth/vk%2F..%2Fme/link/start', () => api.oauthLinkStart('vk/../me')],
  ['POST /auth/telegram-link', () => api.telegramLinkStart(''), {}],
  ['POST /hh/login/start', () => api.hhLoginStart('a@b.c'), { reauth_email: 'a@b.c' }],
  ['POST /hh/login/start', () => api.hhLoginStart('', null), { reauth_session_id: null }],
  ['POST /hh/login/start', () => api.hhLoginStart(), {}],
  ['GET /locations/suggest?text=%D0%A3%D1%84%D0%B0%20%26', () => api.suggestAreas('Уфа &')],
  ['GET /blacklist', () => api.getBlacklist(null)],
  ['GET /resume-builder/runs/active', () => api.resumeBuilderActive({ signal: AbortSignal.timeout(9) })],
  ['GET /resume-builder/runs/7', () => api.resumeBuilderRun(7, { signal: AbortSignal.timeout(9) })],
  ['GET /blacklist?hh_session_id=0', () => api.getBlacklist(0)],
  ['DELETE /blacklist/7?hh_session_id=3', () => api.removeFromBlacklist(7, 3)],
  ['POST /blacklist', () => api.addToBlacklist('Рога', null), { company: 'Рога' }],
  ['PUT /robot-reply', () => api.toggleRobotReply()],
  [
    'POST /cover-letter-prompt/fixed',
    () => api.generateFixedCoverLetter(),
    { resume_text: null, model: null },
  ],
  ['POST /radars/5/run', () => api.runRadarNow(5)],
  ['POST /radars/5/run', () => api.runRadarNow(5, { target_vacancies: 20 }), { target_vacancies: 20 }],
  ['GET /vacancies?query=c%2B%2B&page=0', () => api.searchVacancies('c++')],
  [
    'POST /vacancies/feedback',
    () => api.dismissVacancy('v1'),
    { parser_vacancy_id: 'v1', action: 'dismiss' },
  ],
  ['POST /my-resume/hh-refresh', () => api.refreshResumeFromHH(), {}],
  ['POST /vacancies/apply-liked', () => api.applyLiked()],
  [
    'POST /roast',
    () => api.roastResume(''),
    { resume_text: null, model: null, preset: null, is_retry: false, resume_url: null },
  ],
  [
    'POST /rewrite/preview',
    () => api.rewritePreview('текст', null, null, []),
    { resume_text: 'текст', model: null, resume_url: null, required_sections: null },
  ],
  ['POST /resume/undo', () => api.resumeUndo(), {}],
  ['POST /resume-history/9/restore', () => api.resumeHistoryRestore(9), {}],
  ['PUT /resume-builder/runs/2/draft', () => api.resumeBuilderUpdateDraft(2, draft), { draft }],
  ['GET /resume-checklist', () => api.getResumeChecklist()],
  [
    'PUT /resume-checklist',
    () => api.updateResumeChecklist(['a'], { ownerId: 4 }),
    { checked: ['a'], owner_id: 4 },
  ],
  ['PUT /resume-boost/hours', () => api.setBoostHours(null), { hours: null }],
  ['POST /resume-boost/now', () => api.boostResumeNow(), {}],
  [
    'POST /linkedin-content',
    () => api.linkedinContent('about', 'профиль'),
    { section: 'about', profile_text: 'профиль', focus_keywords: [], model: null },
  ],
  ['GET /applications?limit=50&offset=0', () => api.getApplications('', undefined, undefined, null, '  ')],
  [
    'GET /applications?status=error&platform=hh&query=vue&period=7d&session_id=0&limit=20&offset=40',
    () => api.getApplications('error', 20, 40, 'hh', ' vue ', { period: '7d', session_id: 0 }),
  ],
  [
    'GET /funnel/stage?stage=sent&as_of=2026-01-01T00%3A00%3A00%2B03%3A00&limit=50',
    () => api.getFunnelStage('sent', { as_of: '2026-01-01T00:00:00+03:00', limit: 50 }),
  ],
  ['PATCH /applications/1/outcome', () => api.patchApplicationOutcome(1, null), { outcome: null }],
  [
    'GET /robot-reply/report?day=2026-01-02&offset=0&limit=50&unassigned=true',
    () => api.getDailyReplyReport('2026-01-02', 0, 50, null, { kind: '', session_id: 0, unassigned: true }),
  ],
  ['GET /market?query=vue&days=90', () => api.getMarketStats('vue', [], 90)],
  ['GET /market?query=vue&sources=hh%2Cavito', () => api.getMarketStats('vue', ['hh', 'avito'])],
])('%s', async (expected, call, body) => {
  // An empty `items` list satisfies the endpoints that read lists, which would otherwise reject
  // before the request could be compared.
  const calls = fakeService(() => ({ items: [] }))
  await call()
  // Comparing the whole array, not just its first entry, also proves that the call made exactly
  // one request.
  expect(calls.map(({ method, path }) => `${method} ${path.replace('/api', '')}`)).toEqual([expected])
  expect(calls[0]?.body).toEqual(body)
})

it('reads a list that the server has left out as empty, but no answer that isn’t its own', async () => {
  // A missing list and a null one both mean that there is nothing to show.
  for (const answer of [{}, { ok: true, items: null }]) {
    fakeService(() => answer)
    expect(await api.getSavedQueries()).toEqual([])
  }
  // The first three aren't answers of the service at all, such as the text of a sign-in page. The
  // last is a refusal that arrives with status 200.
  for (const answer of [null, [], 'Войдите в сеть отеля', { ok: false }]) {
    fakeService(() => json(answer))
    await expect(api.getSavedQueries()).rejects.toThrow()
  }
})

it.each([api.getHhSessions, api.getLikedVacancies, api.getRadars, api.getRoastHistory, api.resumeHistory])(
  'never reads an error as an empty list: %o',
  async (read) => {
    // The empty object must be read without an error first. This shows that the rejection below
    // comes from the `error` field and not from the missing list.
    fakeService(() => ({}))
    await read()
    // There is no `ok: false` here, so `accepted` lets the answer through; the reader of the list
    // itself has to notice the error.
    fakeService(() => ({ error: 'internal_error' }))
    await expect(read()).rejects.toThrow()
  },
)

it('uploads files as forms, whose type the network layer chooses', async () => {
  const calls = fakeService()
  const file = new File(['%PDF'], 'cv.pdf')
  await api.uploadResumeFile(file)
  await api.roastUploadPdf(file, null, 'it')
  // The null argument of the second upload must add no field to its form, so just the file and the
  // preset remain.
  expect(calls.map(({ body }) => Object.keys(Object.fromEntries(body as FormData)))).toEqual([
    ['file'],
    ['file', 'preset'],
  ])
  // A multipart type needs the boundary that `fetch` generates for the form. A header set by hand
  // would lack it, and the server couldn't split the fields.
  expect(calls.map(({ headers }) => headers.get('Content-Type'))).toEqual([null, null])
})

// Each row gives a call, the answer to it and the events expected. Refused settings still raise
// their event, because it depends on the server having answered, not on `ok`. For the resume,
// naming `resume_url` counts as a change even when it is null.
it.each<[string, () => Promise<unknown>, object, ServerStateEvent[]]>([
  ['an activated account', () => api.activateHhSession(1), {}, ['hh-session-switched']],
  ['a deleted account', () => api.deleteHhSession(1), {}, ['hh-session-switched']],
  ['a renamed account', () => api.updateHhSessionLabel(1, 'Мой'), {}, []],
  ['refused settings', () => api.updateSettings({}), { ok: false }, ['settings-mutated']],
  ['an own provider', () => api.deleteUserLLMProviderSettings(), { ok: true }, ['llm-provider-mutated']],
  ['another resume', () => api.refreshResumeFromHH({ resume_url: null }), {}, ['settings-mutated']],
  ['the same resume', () => api.refreshResumeFromHH({ expected_hh_session_id: 1 }), {}, []],
])('tells the window about %s, but never about a failed call', async (_title, call, answer, expected) => {
  const events: ServerStateEvent[] = []
  const unsubscribe = onServerStateEvent((event) => events.push(event))
  fakeService(() => json({}, 400))
  // The failing call runs first, while `events` is still empty, so an event sent too early can't
  // hide behind the successful call.
  await expect(call()).rejects.toBeInstanceOf(ApiError)
  expect(events).toEqual([])
  fakeService(() => answer)
  await call()
  unsubscribe()
  expect(events).toEqual(expected)
})

it('repeats a costly call under its old key until the outcome is known', async () => {
  vi.useFakeTimers()
  // One answer per attempt: no answer at all, a definite refusal, then success.
  const answers = [HUNG, json({ detail: 'Нельзя' }, 400), { ok: true }]
  // Requests to other paths get their own answer, so that they don't use up the queue meant for
  // `/api/apply`.
  const calls = fakeService((call) =>
    call.path === '/api/apply' ? (answers.shift() ?? {}) : { status: 'ok' },
  )
  const failures: unknown[] = []
  for (let attempt = 0; attempt < 3; attempt++) {
    const start = api
      .startApply({ query: 'vue', target_vacancies: 10 })
      .catch((error) => failures.push(error))
    // The request must have gone out before the clock moves: attempt 0 waits for one recorded
    // call, attempt 1 for two.
    await vi.waitUntil(() => calls.filter(({ path }) => path === '/api/apply').length > attempt)
    // Long enough for the hanging first attempt to time out; the other two are answered without
    // it.
    await vi.advanceTimersByTimeAsync(30_000)
    await start
  }
  expect(failures).toMatchObject([{ timeout: true }, { status: 400 }])
  const [first, second, third] = calls
    .filter(({ path }) => path === '/api/apply')
    .map(({ headers }) => headers.get('Idempotency-Key'))
  // After a timeout the server may have done the work, so the repeat carries the same key. The 400
  // settles the matter, and the third attempt is new work with a new key.
  expect(second).toBe(first)
  expect(third).not.toBe(first)
})

it('a start that may have been carried out is repeated for its own HH account alone', async () => {
  const keys: (string | null)[] = []
  fakeService(({ path, headers }) => {
    if (path === '/api/apply') keys.push(headers.get('Idempotency-Key'))
    // A 502 leaves open whether the start was carried out, so its key has to be kept.
    return json({}, 502)
  })
  // Account 2 gets a key of its own without displacing that of account 1, which is used again
  // after switching back.
  for (const account of [1, 2, 1]) {
    announceHhSwitch(account)
    await api.startApply({ query: 'vue', target_vacancies: 10 }).catch(() => {})
  }
  expect(keys[1]).not.toBe(keys[0])
  expect(keys[2]).toBe(keys[0])
})

it('equal answers to different questions are different work, and a failed generation is final', async () => {
  const calls = fakeService(() => ({ ok: false, error: 'ai_failed' }))
  // Questions 3 and 4 differ although the answer is the same. The second 3 gets a third key
  // because `ai_failed` has ended the first one's work.
  for (const question of [3, 4, 3]) await api.resumeBuilderTurn(1, { answer: 'Да' }, null, question)
  expect(new Set(calls.map(({ headers }) => headers.get('Idempotency-Key'))).size).toBe(3)
})

it('gives slow work its time, whatever the caller says', async () => {
  vi.useFakeTimers()
  fakeService((call) => (call.path === '/api/health' ? {} : HUNG))
  const settled = vi.fn()
  const request = { action: 'ideas' } as Parameters<typeof api.linkedinWriting>[0]
  const writing = api.linkedinWriting(request, { timeoutMs: 10 }).catch(settled)
  // The caller's 10 ms are ignored: the call is still open after 114,999 ms and ends at 115,000.
  await vi.advanceTimersByTimeAsync(114_999)
  expect(settled).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  await writing
  expect(settled).toHaveBeenCalledOnce()
})

it('reports disturb nobody: not by a failure, not by a 401', async () => {
  const calls = fakeService(() => json({}, 401))
  // There is no `catch` here: the promise has to resolve although the server answers 401.
  await api.reportClientError({ kind: 'render', message: 'x' })
  expect(onUnauthorized).not.toHaveBeenCalled()
  // `keepalive` lets the request outlive the page, for instance when the window closes right after
  // an error.
  expect(calls[0]).toMatchObject({
    body: { kind: 'render', message: 'x', app: 'desktop' },
    init: { keepalive: true },
  })
  fakeService(() => Promise.reject(new TypeError('fetch failed')))
  await api.trackEvent('onboarding_shown', 'desktop:shown')
})

it('saves the history as a file, and says so when it can’t', async () => {
  const file = vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:history')
  const release = vi.spyOn(URL, 'revokeObjectURL').mockReturnValue()
  const saved: string[] = []
  // A plain function, because an arrow function has no `this` of its own and couldn't read the
  // link's `download` name.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(this.download)
  })
  let sent: RecordedCall | undefined
  fakeService((call) => {
    sent = call
    return new Response('a,b')
  })
  await api.exportApplicationsCsv()
  expect(sent?.headers.get('Authorization')).toBe('Bearer secret')
  expect(saved).toEqual(['applications.csv'])
  expect(await (file.mock.calls[0]?.[0] as Blob).text()).toBe('a,b')
  expect(release).toHaveBeenCalledWith('blob:history')

  // The HTML body yields no message from the service, so the export's own text is expected.
  fakeService(() => new Response('<html>', { status: 500 }))
  await expect(api.exportApplicationsCsv()).rejects.toMatchObject({
    status: 500,
    message: 'Не удалось выгрузить историю откликов. Попробуй ещё раз через минуту.',
  })
  // The status is 200 and the body breaks while being read, so the failure arises after the
  // response was accepted.
  const lost = new ReadableStream({ start: (stream) => stream.error(new TypeError('network error')) })
  fakeService(() => new Response(lost))
  await expect(api.exportApplicationsCsv()).rejects.toMatchObject({ network: true })
  // Still the one file from the first export: neither failure has saved anything.
  expect(saved).toHaveLength(1)
})

it('gives up an export of the history that stands still, but not a long one', async () => {
  vi.useFakeTimers()
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  fakeService(({ init }) => {
    const start = (stream: ReadableStreamDefaultController) => {
      // This hand-made stream knows nothing of the request's signal, so it has to fail by itself
      // on abort, as a real body would.
      init.signal?.addEventListener('abort', () => stream.error(new DOMException('', 'AbortError')))
      for (const seconds of [50, 100, 150]) {
        setTimeout(() => stream.enqueue(new TextEncoder().encode('a,b')), seconds * 1000)
      }
    }
    return new Response(new ReadableStream({ start }))
  })
  const ended = vi.fn()
  const exported = api.exportApplicationsCsv().catch(ended)
  // The chunks at 50, 100 and 150 s each restart the 60 s limit. At 200 s the export is still
  // alive, and it ends at 150 + 60 = 210 s.
  await vi.advanceTimersByTimeAsync(200_000)
  expect(ended).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(10_000)
  await exported
  expect(ended).toHaveBeenCalledWith(expect.objectContaining({ timeout: true }))
  // The three chunks that did arrive are discarded, not saved as a truncated history.
  expect(click).not.toHaveBeenCalled()
})
