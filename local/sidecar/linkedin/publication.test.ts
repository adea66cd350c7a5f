/*
 * Runs the publication of drafts against a real sidecar and one test service that the tests share.
 * A test starts its sidecar with start, creates a draft with post, and drives it with send and
 * reach, where send makes one step's request and reach polls until the attempt has the wanted
 * phase. The polling is needed because a step answers at once and ends later on a timer. The tests
 * cover repeated requests, refusals, failures and a restart in the middle of a submission.
 */
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest'
import type { PublicationAttempt } from '../../../src/renderer/lib/sidecar/writingRecords'
import { startTestService } from '../../service/testing/callService'
import { type RunningSidecar, type StartOptions, startSidecar } from '../testing/startSidecar'
import { EMPTY_DRAFT } from './drafts'

let service: Awaited<ReturnType<typeof startTestService>>
const started: RunningSidecar[] = []

beforeAll(async () => {
  service = await startTestService()
})
afterAll(() => service.close())
afterEach(async () => {
  // splice(0) empties the list while handing over its sidecars, so the next test's cleanup starts
  // with none of them.
  await Promise.all(started.splice(0).map((sidecar) => sidecar.stop()))
})

/**
 * Signs in and opens a LinkedIn session, without which prepare is refused. Given options come
 * last, so they can replace the service's address or pass an existing database.
 */
async function start(options: StartOptions = {}) {
  const sidecar = await startSidecar({ apiOrigin: service.origin, ...options })
  started.push(sidecar)
  await sidecar.call('POST', '/auth/token', { jwt: service.token })
  await sidecar.call('POST', '/__control/user', { sessions: ['linkedin'] })
  return sidecar
}

/** Creates a post, and returns functions for its publication. */
async function post(sidecar: RunningSidecar, title: string, body = '- **Why**') {
  // The owner's id comes from the library's answer, since creating a draft and every publication
  // step must name the owner they expect.
  const { body: library } = await sidecar.call('GET', '/linkedin-writing/drafts')
  const id = crypto.randomUUID()
  const content = { ...EMPTY_DRAFT, format: 'post', title, body_markdown: body }
  const owner = { expected_owner_id: library.owner_id as number }
  const path = `/linkedin-writing/drafts/${id}`
  const created = await sidecar.call('POST', '/linkedin-writing/drafts', { id, ...owner, content })
  expect(created.status, JSON.stringify(created.body)).toBe(200)
  return publicationOf(sidecar, path, owner)
}

const publicationOf = (sidecar: RunningSidecar, path: string, owner: { expected_owner_id: number }) => ({
  path,
  owner,
  // The default revision is 1, that of a draft that was just created and not edited.
  send: (step: string, request: string, revision = 1) =>
    sidecar.call('POST', `${path}/publication/${step}`, {
      ...owner,
      expected_revision: revision,
      request_id: request,
    }),
  reach: (phase: PublicationAttempt['phase']) =>
    vi.waitFor(async () => {
      const { body } = await sidecar.call('GET', `${path}/publication`)
      expect(body.phase).toBe(phase)
      return body as PublicationAttempt
    }, 5000),
})

/**
 * At this speed a step of 2000 ms takes 40 ms.
 */
const fast = (sidecar: RunningSidecar) => sidecar.call('POST', '/__control/pace', { speed: 50 })

it('prepares a text and publishes it once, however often it is asked', async () => {
  const sidecar = await start()
  await fast(sidecar)
  const { send, reach, path } = await post(sidecar, 'On *reports*')
  expect((await sidecar.call('GET', `${path}/publication`)).body).toBeNull()
  // Revision 7 doesn't exist yet. The refusal leaves no attempt behind, so the same request id can
  // be used again in the next line.
  expect((await send('prepare', 'a', 7)).body).toEqual({ detail: 'revision_conflict' })
  expect((await send('prepare', 'a')).body).toMatchObject({ phase: 'preparing', request_id: 'a' })
  // Another request id can't take over while the first attempt is under way.
  expect((await send('prepare', 'b')).body).toEqual({ detail: 'publication_exists' })
  const { snapshot } = await reach('prepared')
  expect(snapshot).toEqual({
    format: 'post',
    title: 'On reports',
    body: '• Why',
    text: 'On reports\n\n• Why',
  })

  // Both requests find the same attempt. Only the first sees it as prepared and starts the work;
  // the second just gets its current state.
  const submitted = await Promise.all([send('submit', 'a'), send('submit', 'a')])
  // On a busy machine it is published before the second request arrives.
  const phases = submitted.map(({ body }) => body.phase as string)
  // The expectation is turned round: it holds if each phase received is one of these two, in
  // whatever combination.
  expect(['submitting', 'published']).toEqual(expect.arrayContaining(phases))
  const { url, profile_url: profile } = await reach('published')
  expect((await send('submit', 'a')).body.phase).toBe('published')
  expect((await send('prepare', 'c')).body).toEqual({ detail: 'publication_exists' })
  await expect(fetch(url!).then((page) => page.text())).resolves.toContain('On reports\n\n• Why')
  await expect(fetch(profile!).then((page) => page.status)).resolves.toBe(200)
})

it('refuses what LinkedIn would not take, and starts anew after a failure', async () => {
  const sidecar = await start()
  await fast(sidecar)
  // One character over the limit: 10 for the title, 2 for the line breaks and 2989 for the body
  // make 3001.
  const long = await post(sidecar, 'x'.repeat(10), 'y'.repeat(2989))
  expect((await long.send('prepare', 'a')).body).toEqual({ detail: 'post_too_long' })
  const empty = await post(sidecar, 'Title', ' ')
  expect((await empty.send('prepare', 'a')).body).toEqual({ detail: 'publication_empty' })

  // The word in this title makes the prepare step fail.
  const { send, reach } = await post(sidecar, 'Сбой')
  await send('prepare', 'a')
  expect(await reach('failed')).toMatchObject({ error: 'linkedin_ui_changed' })
  expect((await send('prepare', 'b')).status).toBe(200)
  // The second attempt must have failed before the next request, which would otherwise be refused
  // because an attempt exists.
  await reach('failed')
  await sidecar.call('POST', '/__control/user', { sessions: [] })
  expect((await send('prepare', 'c')).body).toEqual({ detail: 'platform_session_missing' })
})

it('doesn’t know after a restart whether the text went out', async () => {
  const first = await start()
  await fast(first)
  const { send, reach, path, owner } = await post(first, 'On reports')
  await send('prepare', 'a')
  await reach('prepared')
  // Back to the full 2000 ms, so that the sidecar stops while the text is still being submitted.
  await first.call('POST', '/__control/pace', { speed: 0 })
  await send('submit', 'a')
  await first.stop()
  // The new process finds the attempt as submitting in the same database but isn't working on it,
  // so it can't tell how it ended.
  const second = await start({ db: first.db })
  await publicationOf(second, path, owner).reach('unknown')
})
