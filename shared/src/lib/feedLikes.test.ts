/*
 * Checks the shared list of likes against a fake service whose requests stay open until the test
 * answers them. That lets a test look at the list between a change and its answer, and answer
 * requests in another order than they were sent. The store lives as long as the module, so it is
 * reset before each test.
 */
import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, it } from 'vitest'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import { feedLikes } from './feedLikes'
import { notifyServerStateEvent } from './serverStateBus'

const like = (id: number) => ({ id, parser_vacancy_id: id, vacancy_title: `Вакансия ${id}`, added_at: '' })
const candidate = (id: number) => ({
  parserVacancyId: id,
  title: `Вакансия ${id}`,
  employer: '',
  salary: '',
  sourceUrl: '',
})
/**
 * Compares vacancy ids, because a like added in this window has the `id` 0.
 */
const shown = () => feedLikes.items.map((one) => one.parser_vacancy_id)

/** Requests that the test answers by hand. */
function openService() {
  const waiting: { call: RecordedCall; answer: (body: object) => Promise<void> }[] = []
  const calls = fakeService(
    (call) =>
      new Promise((resolve) =>
        waiting.push({
          call,
          answer: async (body) => {
            resolve(body)
            // Lets the store finish its work on the answer before the test looks at the list.
            await flushPromises()
          },
        }),
      ),
  )
  // Answers the oldest open request with this method, whatever else is waiting.
  const answer = (method: string, body: object) => {
    const index = waiting.findIndex(({ call }) => call.method === method)
    return waiting.splice(index, 1)[0]?.answer(body)
  }
  return { calls, answer }
}

beforeEach(() => feedLikes.reset())

it('shows changes at once, and takes back those that the server refuses', async () => {
  const { answer } = openService()
  void feedLikes.refresh()
  await answer('GET', { items: [like(1), like(2)] })

  const added = feedLikes.like(candidate(3))
  expect(shown()).toEqual([3, 1, 2])
  // Attached before the answer is given, so that the rejection already has a handler when it
  // comes.
  const refused = expect(added).rejects.toThrow('Эта вакансия уже закрыта.')
  await answer('POST', { ok: false, error: 'Эта вакансия уже закрыта.' })
  await refused
  expect(shown()).toEqual([1, 2])

  const removed = expect(feedLikes.unlike(2)).rejects.toThrow()
  expect(shown()).toEqual([1])
  await answer('DELETE', json({ detail: 'Сервис занят.' }, 503))
  await removed
  // The like that is put back goes to the front, so the order is no longer 1, 2.
  expect(shown()).toEqual([2, 1])
})

it('a list that was requested before a change doesn’t undo it', async () => {
  const { answer } = openService()
  void feedLikes.refresh()
  await answer('GET', { items: [like(1)] })

  void feedLikes.refresh()
  void feedLikes.like(candidate(2))
  void feedLikes.unlike(1)
  await answer('POST', { ok: true })
  // This list is older than both changes. The confirmed like of 2 is applied to it again, and 1
  // stays hidden because its removal is still waiting.
  await answer('GET', { items: [like(1)] })
  expect(shown()).toEqual([2])
  await answer('DELETE', { ok: true })
  expect(shown()).toEqual([2])
})

it('requests the list once for all, and forgets it with the account', async () => {
  const { calls, answer } = openService()
  const both = [feedLikes.ensure(), feedLikes.ensure()]
  await answer('GET', { items: [like(1)] })
  await Promise.all(both)
  await feedLikes.ensure()
  // Two calls at once share one request, and the third finds the list still fresh.
  expect(calls).toHaveLength(1)

  void feedLikes.refresh()
  void feedLikes.like(candidate(5))
  // The switch resets the store, so both answers that follow belong to the former account and must
  // leave the list empty.
  notifyServerStateEvent('hh-session-switched')
  await answer('GET', { items: [like(1)] })
  await answer('POST', { ok: true })
  expect(shown()).toEqual([])
})
