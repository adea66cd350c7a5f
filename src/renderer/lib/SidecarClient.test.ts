/*
 * Checks how SidecarClient builds its requests and turns answers into values or errors, with the
 * global fetch replaced by a mock. A test first sets the mock's answer, then calls the client, and
 * looks at the result or at the request that the mock recorded. The mock is shared, so it is reset
 * after each test and has no answer until the next one sets it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { type ApplyParams, type NetworkingParams, SidecarClient, SidecarRequestError } from './SidecarClient'

const client = new SidecarClient({ port: 4711, token: 'secret' })
const respond = vi.fn<(url: string, init: RequestInit) => Promise<Response>>()

/**
 * Builds a new Response for each call, because a body can be read only once. Strings are sent as
 * they are, which allows bodies that aren't JSON.
 */
const answer = (body: unknown, status = 200) =>
  respond.mockImplementation(() =>
    Promise.resolve(new Response(typeof body === 'string' ? body : JSON.stringify(body), { status })),
  )
const sent = () => {
  const [url, init] = respond.mock.lastCall ?? []
  return { url, method: init?.method ?? 'GET', body: init?.body }
}

beforeEach(() => {
  vi.stubGlobal('fetch', respond)
})
afterEach(() => {
  respond.mockReset()
  vi.useRealTimers()
})

describe('a refused request', () => {
  it.each([
    ['a text', 409, { detail: 'tasks_unfinished' }, 'tasks_unfinished'],
    ['an object', 400, { detail: { error: 'blacklist_too_many_companies' } }, 'blacklist_too_many_companies'],
    ['a list', 422, { detail: [{ msg: 'field required' }] }, 'sidecar: ошибка 422'],
    ['null', 500, { detail: null }, 'sidecar: ошибка 500'],
    ['an empty body', 409, '', 'sidecar: ошибка 409'],
    ['a page', 502, '<html></html>', 'sidecar: ошибка 502'],
  ])('with %s as its detail fails with the code and the status', async (_, status, body, message) => {
    answer(body, status)
    // Turns the rejection into a value, so that its class and its fields can both be checked.
    const failure = await client.clearAuthToken().catch((error: unknown) => error)
    expect(failure).toBeInstanceOf(SidecarRequestError)
    expect(failure).toMatchObject({ status, message })
  })

  it('is an ordinary answer where a busy browser is expected', async () => {
    answer({ detail: 'desktop_run_active' }, 409)
    expect(await client.runStart({} as ApplyParams)).toEqual({ ok: false, error: 'desktop_run_active' })
    // The detail is lost here: pullHhResume gives softConflict a fixed code, while runStart passes
    // on the code of the answer. Statuses other than 409 are still thrown.
    answer({ detail: 'anything' }, 409)
    expect(await client.pullHhResume()).toEqual({ ok: false, error: 'run_active' })
    answer({ detail: 'auth_required' }, 401)
    await expect(client.pullHhResume()).rejects.toMatchObject({ status: 401 })
  })
})

it('fails without a status when a successful answer is not JSON', async () => {
  answer('')
  const failure = await client.runCancel().catch((error: unknown) => error)
  expect(failure).toBeInstanceOf(Error)
  expect(failure).not.toHaveProperty('status')
})

it('sends the token with every request and leaves out what was not given', async () => {
  answer({ ok: true })
  // resume_path is missing from the body because the client turns a falsy path into undefined, and
  // JSON.stringify drops such keys.
  await client.reviewStart(['7'], true, '')
  expect(sent()).toEqual({
    url: 'http://127.0.0.1:4711/review/start',
    method: 'POST',
    body: '{"selected_ids":["7"],"use_cover_letter":true}',
  })
  expect(respond.mock.lastCall?.[1].headers).toMatchObject({
    'X-Local-Token': 'secret',
    'Accept-Language': 'ru-RU',
  })

  // Falsy filters such as false and 0 must stay in the query; writingList drops only undefined and
  // empty strings.
  await client.writingList({ search: '', format: 'post', archived: false, offset: 0 })
  expect(sent().url).toMatch(/drafts\?limit=50&format=post&archived=false&offset=0$/)
  // The slash in the id is encoded, so it can't split the path. Version 0 counts as no version and
  // adds no parameter.
  await client.writingVersions('a/b', 0, 0)
  expect(sent().url).toMatch(/drafts\/a%2Fb\/versions\?limit=50&offset=0$/)
})

// Only a literal false makes `ok` false, so a missing one reads as true. A limit of 0 becomes 1,
// and tasks that aren't an array become an empty list.
it.each([
  [
    { tasks: null, max_parallel: 0 },
    { ok: true, tasks: [], max_parallel: 1 },
  ],
  [
    { ok: false, tasks: [], max_parallel: 3 },
    { ok: false, tasks: [], max_parallel: 3 },
  ],
])('reads the task list %j', async (body, list) => {
  answer(body)
  expect(await client.getTasks()).toEqual(list)
})

it('passes over an unreadable event, and reports one that could not be handled', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const heard: unknown[] = []
  answer('data: cut o\n\ndata: 1\n\ndata: 2\n\n')
  const close = client.events((event) => {
    heard.push(event)
    // Throws after the event was recorded, so the list shows whether event 2 still arrives after
    // the failure with event 1.
    if (heard.length === 1) throw new Error('the store’s fault')
  })
  await vi.waitFor(() => expect(heard).toEqual([1, 2]))
  close()
  const report = () => respond.mock.calls.find(([url]) => url.endsWith('/client-error'))?.[1].body
  // The code for reports is only loaded now.
  await vi.waitFor(() => expect(report()).toContain('the store’s fault'), 10_000)
})

it('gives up a call that is never answered, except for the health check of a new connection', async () => {
  vi.useFakeTimers()
  respond.mockImplementation(
    (_url, init) =>
      new Promise((_resolve, reject) => {
        // The promise settles only through the abort signal, so a call without a time limit stays
        // pending forever.
        init.signal?.addEventListener('abort', () => reject(new Error('aborted')))
      }),
  )
  const ended = vi.fn()
  client.linkedinAnswers().catch(() => void ended('answers'))
  client
    .createTask({ kind: 'networking', platform: 'linkedin', params: {} as NetworkingParams })
    .catch(() => void ended('start'))
  client.applyLinkedInProfile({ confirmed: true }).catch(() => void ended('profile'))
  client.awaitHealth().catch(() => void ended('health'))
  // One millisecond short of the shortest limit, 15,000.
  await vi.advanceTimersByTimeAsync(14_999)
  expect(ended).not.toHaveBeenCalled()
  // At 114,999 ms in total, the 60,000 for starting a task have passed, but not the 1,800,000 for
  // writing a profile.
  await vi.advanceTimersByTimeAsync(100_000)
  expect(ended.mock.calls).toEqual([['answers'], ['start']])
  await vi.advanceTimersByTimeAsync(30 * 60_000)
  expect(ended.mock.calls).toEqual([['answers'], ['start'], ['profile']])
})
