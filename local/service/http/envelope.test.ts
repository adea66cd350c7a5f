/*
 * Checks what requests have in common, whatever their endpoint: refusals, repeated operations, cut
 * streams, and the faults that tests can order. The calls go over HTTP to one service that all the
 * tests share, so labels, runs and used keys carry over from one test to the next.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestService, type TestService } from '../testing/callService'

let service: TestService
beforeAll(async () => {
  service = await startTestService()
})
afterAll(() => service.close())

/**
 * The prefix also makes the key long enough: `Operations` demands at least 8 characters, and "one"
 * alone has 3.
 */
const key = (id: string) => ({ 'Idempotency-Key': `operation-${id}` })

// "null" is the origin of the window's own page, which may read the ordinary answers but not give
// these commands.
it('takes commands for tests from no page', async () => {
  const control = await fetch(`${service.origin}/__control/token`, { headers: { Origin: 'null' } })
  expect(control.status).toBe(403)
})

const label = 'PUT /api/hh/sessions/10420/label'

// Objects are matched by the named keys only, but a list must have the same length, so a row also
// fails when an additional problem is reported. The costly call shows the order of checks: its
// missing key is refused before its body is looked at.
it.each([
  ['no sign-in', 'GET /api/settings', undefined, { Authorization: '' }, 401, { error: 'token_missing' }],
  [
    'an unnamed client',
    'GET /api/settings',
    undefined,
    { 'X-Client-Platform': 'toaster' },
    400,
    'client_platform_unknown',
  ],
  ['a path without a page', 'GET /api/nowhere', undefined, {}, 404, { error: 'not_served_yet' }],
  ['another method', 'POST /api/settings', {}, {}, 405, 'method_not_allowed'],
  ['a missing key', label, {}, {}, 422, [{ loc: ['body', 'label'], type: 'missing' }]],
  [
    'an unknown key',
    label,
    { label: '', color: 1 },
    {},
    422,
    [{ loc: ['body', 'color'], type: 'extra_forbidden' }],
  ],
  [
    'a long text',
    label,
    { label: 'я'.repeat(51) },
    {},
    422,
    [{ type: 'string_too_long', ctx: { max_length: 50 } }],
  ],
  ['an unknown query key', 'GET /api/resumes?page=2', undefined, {}, 422, [{ loc: ['query', 'page'] }]],
  [
    'a costly call without its key',
    'POST /api/apply',
    { query: 'a', target_vacancies: 1 },
    {},
    400,
    'idempotency_key_required',
  ],
])('refuses %s', async (_, address, body, headers, status, detail) => {
  expect(await service.call(address, body, headers)).toMatchObject({
    status,
    body: { detail },
  })
})

it('turns away a body that is too large with a page, as the front of the service does', async () => {
  // The letter takes two bytes in UTF-8, so the body has about 12 million bytes.
  const answer = await service.call('POST /api/feedback', { message: 'я'.repeat(6_000_000) })
  expect(answer).toMatchObject({ status: 413, body: { text: expect.stringContaining('413') } })
})

it('joins a repeated operation, and refuses its key for other work', async () => {
  const start = (target_vacancies: number, id: string) =>
    service.call('POST /api/apply', { query: 'аналитик', target_vacancies }, key(id))
  // Both requests are sent at once with one key, so the later one shares the outcome of the first
  // instead of starting a second run.
  const [first, repeated] = await Promise.all([start(5, 'one'), start(5, 'one')])
  expect([first.body, repeated.body]).toEqual([{ ok: true }, { ok: true }])
  expect((await start(5, 'one')).body).toEqual({ ok: true })
  // A new key does run the work, which meets the run that is already active. The old key above got
  // the remembered answer instead.
  expect((await start(5, 'two')).body).toMatchObject({ ok: false, error: 'already_active' })
  // Another number of vacancies changes the body's hash, so the key is refused before any work.
  expect(await start(6, 'one')).toMatchObject({ status: 409, body: { detail: 'operation_conflict' } })
})

it('streams a review once, and again only when it was cut off', async () => {
  const review = { resume_text: null, model: null, preset: null, resume_url: null, is_retry: false }
  const stopped = new AbortController()
  const cut = await fetch(`${service.origin}/api/roast`, {
    method: 'POST',
    signal: stopped.signal,
    headers: {
      Authorization: `Bearer ${service.token}`,
      'Content-Type': 'application/json',
      'X-Client-Platform': 'desktop',
      ...key('review'),
    },
    body: JSON.stringify(review),
  })
  expect(cut.headers.get('content-type')).toContain('text/event-stream')
  // Breaking the connection makes `sendEvents` report a cut stream, and `Operations` then forgets
  // the key.
  stopped.abort()
  const read = () => service.call('POST /api/roast', review, key('review'))
  // Until the service notices the break, the key still counts as in progress and the answer isn't
  // a stream, so the request is repeated until a whole one arrives.
  await expect.poll(async () => (await read()).body.text, { timeout: 15_000 }).toMatch(/\[DONE\]\n\n$/)
  // The complete stream has used up the key, so nothing is sent again.
  expect((await read()).body).toEqual({ ok: false, error: 'operation_already_consumed' })
}, 20_000)

it('carries a request out whose answer gets lost', async () => {
  const relabel = (text: string) => service.call('PUT /api/hh/sessions/10420/label', { label: text })
  await service.control('/faults', { path: '/api/hh/sessions/*', times: 1, loseAnswer: true })
  // The client sees a broken connection, yet the list below has the new label: a lost answer
  // doesn't mean that the work wasn't done.
  await expect(relabel('Новое имя')).rejects.toThrow('terminated')
  expect((await service.call('GET /api/hh/sessions')).body.items).toMatchObject([{ label: 'Новое имя' }])
})

it('fails as a test asks, and lists the requests that arrived', async () => {
  const busy = { path: '/api/models', times: 1, status: 429, headers: { 'Retry-After': '30' }, body: {} }
  await service.control('/faults', busy)
  const refused = await service.call('GET /api/models')
  expect([refused.status, refused.headers.get('retry-after')]).toEqual([429, '30'])
  // The fault was ordered for one request, so the next one succeeds.
  expect((await service.call('GET /api/models')).status).toBe(200)
  const { requests } = await service.control('/requests?path=/api/models')
  // Two entries are expected, so the request that met the fault is listed too.
  expect(requests).toMatchObject([{ headers: { 'x-client-version': '1.1.24' } }, { method: 'GET' }])
})
