/*
 * Checks the vacancy endpoints over HTTP against a service that each test starts for itself and
 * `afterEach` closes. Plain reads of the parser API go through `search` and `read`. Calls that
 * make the service think go through `soon`, which moves the service's clock while the call is
 * still pending. The later tests hide a vacancy, choose a resume or upload one, then ask for
 * recommendations again to see the effect.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, expect, it } from 'vitest'
import { startTestService, type TestService } from '../testing/callService'
import type { IndexedVacancy } from './Market'

let service: TestService
afterEach(() => service.close())

/**
 * Trusts the type that the caller names: neither the status nor the shape of the JSON is checked,
 * so a wrong answer shows up in the expectations.
 */
const read = async <T>(path: string) =>
  (await (await fetch(`${service.origin}/parser-api${path}`)).json()) as T
const search = (query: string) =>
  read<{ items: IndexedVacancy[]; total: number }>(`/vacancies?per_page=100&${query}`)

/** Calls the service and ends the time that it takes to think. */
async function soon(address: string, body?: unknown) {
  // Not awaited yet, because the clock has to move while this call is still waiting.
  const answer = service.call(address, body)
  // Gives the request 60 real milliseconds to arrive and begin its pause, so that the jump of the
  // clock falls within it.
  await sleep(60)
  // The offset grows with each call, 10,000 and then 20,000, so a second call in the same test
  // moves the clock forward again instead of setting the value it already has.
  await service.control('/set', { clockOffsetMs: (ahead += 10_000) })
  return answer
}
let ahead = 0

it('counts, pages and filters the same vacancies', async () => {
  service = await startTestService()
  const { total } = await search('page=1')
  const ids = new Set<number>()
  // A total of 250 would give pages 1 to 3. An id that came twice would leave the set smaller than
  // the total.
  for (let page = 1; page <= Math.ceil(total / 100); page++)
    for (const { id } of (await search(`page=${page}`)).items) ids.add(id)
  expect(ids.size).toBe(total)
  expect((await search('page=900')).items).toEqual([])

  const facets = await read<Record<string, { value: string; count: number }[]>>('/vacancies/facets?top_n=3')
  for (const [facet, values] of Object.entries(facets)) {
    // The facet and its filter have different names here; the other facets filter under their own
    // name.
    const key = facet === 'tech_stack' ? 'stack' : facet
    for (const { value, count } of values)
      expect([value, (await search(`${key}=${encodeURIComponent(value)}`)).total]).toEqual([value, count])
  }

  const { items } = await search('work_format=remote,hybrid&salary_min=200000&currency=RUB&sort_by=salary')
  // Takes the upper bound of a salary, or else the lower one, as the amount to compare.
  const amounts = items.map(({ salary_min, salary_max }) => salary_max ?? salary_min ?? 0)
  expect(amounts.length).toBeGreaterThan(10)
  expect(amounts).toEqual(amounts.toSorted((a, b) => b - a))
  // The order is already proven descending, so the last amount is the smallest.
  expect(amounts.at(-1)).toBeGreaterThanOrEqual(200_000)
  expect(new Set(items.map(({ work_format }) => work_format))).toEqual(new Set(['remote', 'hybrid']))
})

it('changes while one pages', async () => {
  service = await startTestService()
  const [before] = (await search('page=1')).items
  await service.control('/set', { clockOffsetMs: 10 * 60_000 })
  const after = (await search('page=1')).items
  // A vacancy that has left the first page gives -1 and fails too: it must still be there, with at
  // least six others before it.
  expect(after.findIndex(({ id }) => id === before?.id)).toBeGreaterThan(5)
})

it('recommends for the chosen resume, without what the user has hidden', async () => {
  service = await startTestService()
  const recommended = async () => (await soon('GET /api/vacancies/for-me?limit=20')).body
  const ids = ({ items }: Record<string, unknown>) => (items as IndexedVacancy[]).map(({ id }) => id)
  const first = await recommended()
  const [hidden] = ids(first)
  await service.call('POST /api/vacancies/feedback', { parser_vacancy_id: hidden, action: 'dismiss' })
  expect(ids(await recommended())).not.toContain(hidden)

  const resume_url = 'https://hh.ru/resume/1b77e09cff0b7e32'
  const choose = (account: unknown) =>
    soon('POST /api/my-resume/hh-refresh', { resume_url, expected_hh_session_id: account })
  // An account other than the one the recommendations were built for is refused; the next call
  // takes the right id from the first answer.
  expect((await choose(1)).status).toBe(409)
  expect((await choose(first.built_for_session_id)).status).toBe(200)
  expect(await recommended()).toMatchObject({ built_for_url: resume_url, resume_source: 'hh' })
})

it('recommends nothing without a resume, and takes one as a file', async () => {
  service = await startTestService('first')
  const recommended = async () => (await soon('GET /api/vacancies/for-me')).body
  expect(await recommended()).toMatchObject({ items: [], resume_required: true })
  const body = new FormData()
  body.append('file', new File(['…'], 'Аналитик данных.pdf'))
  // No Content-Type here: `fetch` sets it for a form together with the boundary between its parts.
  const headers = { Authorization: `Bearer ${service.token}`, 'X-Client-Platform': 'desktop' }
  await fetch(`${service.origin}/api/my-resume/upload`, { method: 'POST', headers, body })
  expect(await recommended()).toMatchObject({
    resume_required: false,
    resume_source: 'uploaded',
    resume_filename: 'Аналитик данных.pdf',
    built_for_url: null,
  })
})

it.each([
  ['"аналитик данных" OR бариста', '"Аналитик данных"'],
  ['Python AND (Go, Kotlin)', '(Python AND Go) OR (Python AND Kotlin)'],
  ['Python NOT Go NOT Kotlin', 'Python NOT (Go OR Kotlin)'],
])('finds the same for “%s” and “%s”', async (query, other) => {
  service = await startTestService()
  const { total } = await search(`q=${encodeURIComponent(query)}`)
  expect(total).toBeGreaterThan(5)
  // Both bounds matter: a search that ignored its query would give equal totals for the two
  // spellings as well.
  expect(total).toBeLessThan((await search('')).total / 2)
  expect((await search(`q=${encodeURIComponent(other)}`)).total).toBe(total)
})
