/*
 * Runs the vacancy browser against a fake index and checks which page, filters and error it shows.
 * Each test gets its own browser from `open`, and steers later answers by changing `index`: its
 * size, whether it fails, and promises that hold requests back. `calls` records the requests, for
 * tests that care about what was asked rather than what was shown.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { effectScope } from 'vue'
import { fakeService, json } from '../../../../test/ui/fakeService'
import { reconnect } from '../../../../test/ui/reconnect'
import { useVacancyBrowser } from './useVacancyBrowser'

/** An index with 45 vacancies, unless `total` says otherwise. Each page has one vacancy, whose id is the page. */
function open() {
  const index = { total: 45, isDown: false, delays: [] as Promise<unknown>[] }
  const calls = fakeService(async ({ path }) => {
    if (path.endsWith('/health')) return { status: 'ok' }
    const query = new URL(path, 'http://x').searchParams
    const page = Number(query.get('page'))
    const { total, isDown } = index
    // `total` and `isDown` were read before this wait, so a held request answers with the size and
    // state from when it was asked. Each queued promise holds back one request; with none queued
    // the answer isn't delayed.
    await index.delays.shift()
    if (isDown) return json({}, 502)
    // 45 vacancies make 3 pages and 21 make 2. A page past the end gets an empty list along with
    // the current total, which is what makes the browser step back.
    const items = page <= Math.ceil(total / 20) ? [{ id: page, title: query.get('work_format') ?? '' }] : []
    return { items, total }
  })
  const browser = effectScope().run(useVacancyBrowser)
  if (!browser) throw new Error('no scope')
  return { browser, index, calls, shown: () => [browser.items[0]?.id, browser.page, browser.pages] }
}

it('shows the answer to the last filter only', async () => {
  const { browser, index } = open()
  let answerFirst = () => {}
  index.delays.push(new Promise<void>((resolve) => (answerFirst = resolve)))
  browser.toggle('format', 'office')
  browser.toggle('format', 'remote')
  // The three toggles ask for "office", then "office,remote", then "remote". The first answer
  // arrives last and must be dropped.
  browser.toggle('format', 'office')
  await flushPromises()
  answerFirst()
  await flushPromises()
  expect([browser.items[0]?.title, browser.loading]).toEqual(['remote', false])
  expect(browser.items[0]?.tech_stack).toEqual([])
})

it('a page that is gone gives way to the last one', async () => {
  const { browser, index, shown } = open()
  await browser.load(3)
  expect(shown()).toEqual([3, 3, 3])
  index.total = 21
  // Page 3 is now empty, so the browser reads page min(3 - 1, 2) = 2 instead.
  await browser.load(3)
  expect(shown()).toEqual([2, 2, 2])
  index.total = 0
  // With a total of 0 it falls back to page 1, which is accepted even when empty; the page count
  // never drops below 1.
  await browser.load(2)
  expect(shown()).toEqual([undefined, 1, 1])
})

it('keeps the page and the filters when a load fails, and tries the same page again', async () => {
  const { browser, index, shown } = open()
  await browser.load(1)
  index.isDown = true
  await browser.load(2)
  // The results of page 1 stay on show, while the browser remembers that page 2 was requested.
  // `retry` uses the latter.
  expect([browser.error, shown()]).toEqual(['Ошибка (502)', [1, 1, 3]])
  index.isDown = false
  await browser.retry()
  expect([browser.error, shown()]).toEqual(['', [2, 2, 3]])

  index.isDown = true
  await browser.load(3)
  index.isDown = false
  await reconnect()
  await flushPromises()
  expect([browser.error, shown()]).toEqual(['', [3, 3, 3]])
})

it('searches for an employer once for each change', async () => {
  const { browser, calls } = open()
  browser.edit({ employer: 'Маяк' })
  browser.applyEmployer()
  // The employer equals the one last requested, so this sends nothing. The toggle below then
  // clears it, which gives the request without an employer.
  browser.applyEmployer()
  browser.toggleEmployer('Маяк')
  await flushPromises()
  expect(calls.map(({ path }) => new URL(path, 'http://x').searchParams.get('employer'))).toEqual([
    'Маяк',
    null,
  ])
})

it('bounds of a salary that were typed the wrong way round change places', () => {
  const { browser, calls } = open()
  browser.edit({ salaryMin: 300, salaryMax: 200 })
  browser.checkSalary()
  expect(calls[0]?.path).toContain('salary_min=200000&salary_max=300000')
  // The user may be about to change the other field, too.
  expect([browser.filters.salaryMin, browser.filters.salaryMax]).toEqual([300, 200])
  browser.orderSalary()
  expect([browser.filters.salaryMin, browser.filters.salaryMax]).toEqual([200, 300])
})
