/*
 * Checks the funnel through the HTTP interface of a test service that each test starts for itself.
 * The tests change applications both as the user, with PATCH, and as the sidecar, with POST, and
 * then compare the counts and pages that come back. They rely on the sample applications the
 * service starts with.
 */
import { afterEach, expect, it } from 'vitest'
import { startTestService, type TestService } from '../testing/callService'

let service: TestService
afterEach(() => service.close())

interface Card {
  id: number
  outcome: string | null
  platform: string
}
interface Page {
  items: Card[]
  total: number
  has_more: boolean
  as_of: string
  session_id: number
}
interface Funnel {
  stages: Record<string, number>
  cards: Record<string, Card[]>
}

/**
 * Later parameters are appended to the query, while the page size stays at 50.
 */
const pageOf = async (query: string) =>
  (await service.call(`GET /api/funnel/stage?limit=50&${query}`)).body as unknown as Page
const funnel = async () => (await service.call('GET /api/funnel')).body as unknown as Funnel

it('pages through a stage without a gap while cards leave it and new applications arrive', async () => {
  service = await startTestService()
  const { stages, cards } = await funnel()
  const first = await pageOf('stage=sent')
  // Needs more than 50 sent applications among the samples, or there would be no second page to
  // test.
  expect([first.total, first.has_more]).toEqual([stages.sent, true])
  expect(cards.sent?.length).toBeLessThan(first.total)

  // The moved card leaves the stage, so it must not count towards the offset: after a full first
  // page the next one starts at 49, not 50.
  const [moved, ...seen] = first.items
  await service.call(`PATCH /api/applications/${moved?.id}/outcome`, { outcome: 'interview' })
  // The sending time is a second ahead, which puts it after as_of, so the pages below should leave
  // this application out.
  await service.call('POST /api/agent/applications', {
    platform: 'hh',
    title: 'Аналитик',
    employer: 'Полдень',
    url: 'https://hh.ru/vacancy/1',
    sent_at: new Date(Date.now() + 1000).toISOString(),
  })
  const asOf = encodeURIComponent(first.as_of)
  for (let more = true; more;) {
    const next = await pageOf(`stage=sent&as_of=${asOf}&session_id=${first.session_id}&offset=${seen.length}`)
    seen.push(...next.items)
    more = next.has_more
  }
  // A set ignores repeats, so a card skipped between two pages would make it too small.
  expect(new Set(seen.map(({ id }) => id)).size).toBe(first.total - 1)
  // One has left, one has come.
  expect((await funnel()).stages).toEqual({ ...stages, interview: (stages.interview ?? 0) + 1 })
})

it('shows the same numbers in the funnel and on the dashboard, and refuses an unknown stage', async () => {
  service = await startTestService()
  const dashboard = (await service.call('GET /api/dashboard')).body as unknown as { funnel: object }
  expect(dashboard.funnel).toEqual((await funnel()).stages)
  const avito = await pageOf('stage=declined&platform=avito')
  expect(new Set(avito.items.map(({ platform }) => platform))).toEqual(new Set(['avito']))
  const [card] = avito.items
  // 'sent' is a stage but not an outcome; going back to it is done with null.
  expect(
    (await service.call(`PATCH /api/applications/${card?.id}/outcome`, { outcome: 'sent' })).status,
  ).toBe(422)
})

it('the report of the day keeps an invitation whose card the user has moved on', async () => {
  service = await startTestService()
  const id = (await pageOf('stage=sent&platform=hh')).items[0]?.id
  // Takes the date three hours ahead of UTC: at 22:00 UTC it is already the next day.
  const day = new Date(Date.now() + 3 * 60 * 60 * 1000).toISOString().slice(0, 10)
  const summary = async () => {
    const { body } = await service.call(`GET /api/robot-reply/report?day=${day}&offset=0&limit=50`)
    return (body as unknown as { summary: { invited: number; interview: number } }).summary
  }
  const before = await summary()
  // The order matters: the invitation has to be recorded first, so that the user's move pushes it
  // into the earlier answers.
  await service.call('POST /api/agent/outcomes', { outcomes: [{ id, outcome: 'invited' }] })
  await service.call(`PATCH /api/applications/${id}/outcome`, { outcome: 'interview' })
  expect(await summary()).toMatchObject({ invited: before.invited + 1, interview: before.interview + 1 })
})
