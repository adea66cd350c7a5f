/*
 * Runs the start of a server run against a fake service that hands out prepared answers and a run
 * state. The cases combine lost, accepted and refused starts with what the status request then
 * says.
 */
import { beforeEach, expect, it } from 'vitest'
import { api } from '@shared/api'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import { RunHasEnded, startServerRun } from './startServerRun'

let calls: RecordedCall[]
let answers: (() => Response | object)[]
let state: string | undefined
beforeEach(() => {
  state = 'done'
  calls = fakeService(({ path }) => {
    // Each start uses up one answer, so a test has to list as many as it makes attempts.
    if (path === '/api/apply') return answers.shift()!()
    return state ? { state } : json({}, 503)
  })
})

const start = () => startServerRun(() => api.startApply({ query: 'бариста', target_vacancies: 5 }))
const keys = () =>
  calls.filter(({ path }) => path === '/api/apply').map(({ headers }) => headers.get('Idempotency-Key'))
const lost = () => json({}, 502)
const accepted = () => ({ ok: true })

it('says that a run has ended whose answer was lost, and starts a new one only at the next attempt', async () => {
  answers = [lost, accepted, accepted]
  await expect(start()).rejects.toMatchObject({ status: 502 })
  await expect(start()).rejects.toBeInstanceOf(RunHasEnded)
  expect(await start()).toBeNull()
  const [first, second, third] = keys()
  // The second attempt repeats the first key, which is how a lost start is recognised as the same
  // one. After `RunHasEnded` the third gets a new key.
  expect([second === first, third === first]).toEqual([true, false])
})

it.each([
  ['its answer was lost', [lost], 'queued'],
  ['a second attempt was needed', [lost, accepted], 'running'],
  ['nobody knows its status', [lost, accepted], undefined],
])('follows a run although %s', async (_title, given, now) => {
  answers = given
  // With two answers, the first attempt fails here while the state is still "done"; only then does
  // the state change. An unknown state must not count as ended.
  if (given.length > 1) await start().catch(() => {})
  state = now
  expect(await start()).toBeNull()
})

it('returns a refusal', async () => {
  answers = [() => ({ ok: false, error: 'no_session' })]
  expect(await start()).toMatchObject({ error: 'no_session' })
})
