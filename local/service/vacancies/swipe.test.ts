/*
 * Tests the swipe feed through a running service: first paging and decisions, then applying to
 * liked vacancies in a run. Each test starts its own service, which is closed afterwards. Waiting
 * is replaced by moving the service's clock forward, so the steps depend on the order in which
 * requests and jumps are made.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, expect, it } from 'vitest'
import { startTestService, type TestService } from '../testing/callService'
import type { HhVacancy } from './searchHh'

let service: TestService
/**
 * The offset is absolute and shared by both tests, so it has to keep growing for the clock to move
 * forward.
 */
let ahead = 0
afterEach(() => service.close())

async function search(page: number) {
  // Not awaited yet: the request has to reach its pause before the clock jumps. The jump of 2000
  // ms covers the 1300 ms of a first page.
  const answer = service.call(
    `GET /api/vacancies?query=${encodeURIComponent('аналитик данных')}&page=${page}`,
  )
  await sleep(60)
  await service.control('/set', { clockOffsetMs: (ahead += 2000) })
  return (await answer).body as unknown as { items: HhVacancy[]; has_more: boolean; next_page: number }
}
const liked = async () =>
  (await service.call('GET /api/vacancies/liked')).body.items as { vacancy_id: string }[]

it('repeats a vacancy between pages, and leaves out what the user has decided on', async () => {
  service = await startTestService()
  const first = await search(0)
  const second = await search(first.next_page)
  // Page 1 is cut from index 9, which is the last item of page 0.
  expect(second.items[0]).toEqual(first.items.at(-1))
  for (const { id } of first.items) await service.call(`POST /api/vacancies/${id}/skip`)
  // Decided vacancies are removed after the page is cut, so the page comes back empty while more
  // are still to follow.
  expect(await search(0)).toMatchObject({ items: [], has_more: true })
  // Taking back a like also undoes a skip.
  await service.call(`DELETE /api/vacancies/${first.items[0]?.id}/like`)
  expect((await search(0)).items).toEqual(first.items.slice(0, 1))
})

it('applies to five liked vacancies at a time, and once for each key', async () => {
  service = await startTestService()
  const { items } = await search(0)
  for (const { id, title, url, employer } of items.slice(0, 7))
    await service.call(`POST /api/vacancies/${id}/like`, { title, url, employer, salary: '' })
  const apply = async (key: string) =>
    (await service.call('POST /api/vacancies/apply-liked', undefined, { 'Idempotency-Key': key })).body
  expect(await apply('the-first')).toEqual({ ok: true, count: 5 })
  // The repeated key gets the first answer again and takes no more likes: two of the seven remain
  // below.
  expect(await apply('the-first')).toEqual({ ok: true, count: 5 })
  expect((await liked()).map(({ vacancy_id }) => vacancy_id)).toEqual(items.slice(5, 7).map(({ id }) => id))
  // A new key is a new attempt, which meets the run still under way and leaves the two likes
  // alone.
  expect(await apply('the-second')).toMatchObject({ ok: false, error: 'already_active' })
  expect(await liked()).toHaveLength(2)

  // What a stopped run has not sent is back in the list. The rest is in the history, and no longer in the feed.
  await service.control('/set', { clockOffsetMs: (ahead += 4000 + 3 * 2500) })
  await service.call('POST /api/apply/cancel')
  const sent = items.slice(0, 3).map(({ url }) => url)
  expect((await liked()).map(({ vacancy_id }) => vacancy_id)).toEqual(items.slice(3, 7).map(({ id }) => id))
  const { items: history } = (await service.call('GET /api/applications?limit=3&offset=0')).body as {
    items: { vacancy_url: string }[]
  }
  // Both sides are sorted because the order of the history isn't what is tested.
  expect(history.map(({ vacancy_url: url }) => url).toSorted()).toEqual(sent.toSorted())
  // With the decisions taken back, the applications alone must keep these vacancies out of the
  // feed.
  for (const { id } of items.slice(0, 3)) await service.call(`DELETE /api/vacancies/${id}/like`)
  const offered = (await search(0)).items.map(({ url }) => url)
  expect(offered.filter((url) => sent.includes(url))).toEqual([])
})
