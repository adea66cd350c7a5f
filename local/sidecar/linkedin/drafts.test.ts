/*
 * Runs a sidecar against a test service and checks that drafts survive lost answers, outdated
 * writes, a kill and an expired session. All tests share one service and one state file, so each
 * uses a draft id of its own. `signIn` runs before each test and reads `owner` anew, which undoes
 * what an earlier test did to the session or to that variable.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { startTestService } from '../../service/testing/callService'
import { type RunningSidecar, startSidecar } from '../testing/startSidecar'
import { EMPTY_DRAFT } from './drafts'

const DRAFTS = '/linkedin-writing/drafts'

let service: Awaited<ReturnType<typeof startTestService>>
let sidecar: RunningSidecar
let owner: number

const start = async (db?: string) => {
  sidecar = await startSidecar({ apiOrigin: service.origin, ...(db && { db }) })
}
async function signIn() {
  await sidecar.call('POST', '/auth/token', { jwt: service.token })
  owner = (await sidecar.call('POST', '/auth/refresh')).body.user_id as number
}

beforeAll(async () => {
  // The service comes first, because the sidecar is started with its origin.
  service = await startTestService()
  await start()
})
beforeEach(signIn)
afterAll(async () => {
  await sidecar.stop()
  service.close()
})

const create = (id: string, title = '') =>
  sidecar.call('POST', DRAFTS, { id, expected_owner_id: owner, content: { ...EMPTY_DRAFT, title } })

const save = (id: string, revision: number, title: string, reviewed = false) =>
  sidecar.call('PUT', `${DRAFTS}/${id}`, {
    expected_owner_id: owner,
    expected_revision: revision,
    content: { ...EMPTY_DRAFT, title },
    reviewed,
  })

it('creates a draft once, refuses outdated writes, and keeps what it confirmed when it is killed', async () => {
  await create('a', 'Первый')
  expect((await create('a', 'Повтор')).body).toMatchObject({ title: 'Первый', revision: 1 })
  expect((await save('a', 1, 'Второй', true)).body).toMatchObject({ revision: 2, reviewed_revision: 2 })
  expect(await save('a', 1, 'Третий')).toEqual({ status: 409, body: { detail: 'revision_conflict' } })
  // Pretends that the window still belongs to another user. The revision is right, so only the
  // owner can cause the refusal.
  owner++
  expect((await save('a', 2, 'Чужой')).body).toEqual({ detail: 'owner_changed' })

  // SIGKILL leaves no time to write on the way out, so only what was on the disk before the answer
  // can come back.
  sidecar.child.kill('SIGKILL')
  await sidecar.exit
  await start(sidecar.db)
  await signIn()
  expect((await sidecar.call('GET', `${DRAFTS}/a`)).body.title).toBe('Второй')
})

it('brings an earlier version back and keeps the present one', async () => {
  await create('b', 'Первый')
  const guard = (revision: number) => ({ expected_owner_id: owner, expected_revision: revision })
  // Revisions and versions count separately. This request keeps "Первый" as version 2 and makes
  // revision 2; the restore then keeps "От ИИ" as version 3, makes revision 3 and adds version 4.
  const proposed = { ...guard(1), reason: 'before_ai', content: { ...EMPTY_DRAFT, title: 'От ИИ' } }
  expect((await sidecar.call('POST', `${DRAFTS}/b/versions`, proposed)).body.title).toBe('От ИИ')
  const restored = await sidecar.call('POST', `${DRAFTS}/b/restore`, { ...guard(2), version: 1 })
  expect(restored.body).toMatchObject({ title: 'Первый', revision: 3 })

  const { body } = await sidecar.call('GET', `${DRAFTS}/b/versions?limit=50&offset=0&version=3`)
  expect(body.draft.title).toBe('От ИИ')
  expect((body.versions as { reason: string }[]).map(({ reason }) => reason)).toEqual([
    'restored',
    'before_restore',
    'before_ai',
    'created',
  ])
})

it('saves what was typed when the session expires, but not after a sign-out', async () => {
  await create('c')
  await sidecar.call('POST', '/__control/session', { lose: true })
  expect((await save('c', 1, 'Последняя правка')).status).toBe(200)
  await sidecar.call('POST', '/auth/logout')
  // Revision 2 is the current one, so the refusal comes from the sign-out and not from an outdated
  // write.
  expect((await save('c', 2, 'После выхода')).status).toBe(401)
})
