/*
 * Follows the history from a counter's slice to a vacancy on HH, then to a search and an export.
 * The replaced system browser must be in the environment before the application starts, and its
 * folder is removed after the test.
 */
import { readFileSync } from 'node:fs'
import { afterAll, expect, it } from 'vitest'
import { fakeSystemBrowser } from './harness/fakeSystemBrowser'
import { callService, openApp } from './harness/openApp'

const browser = fakeSystemBrowser()
afterAll(() => browser.remove())

it('the history shows what a counter has counted, and what is left to do on HH', async () => {
  const app = await openApp({ route: '/applications?status=skipped&period=7d', env: browser.env })
  const { page } = app
  await page.getByText(/^За 7 дней на .* · аккаунт из выбранного счётчика/).waitFor()
  expect(page.url()).toMatch(/as_of=.+&session_id=\d+&owner_id=\d+/)
  await page
    .getByRole('link', { name: /на HH$/ })
    .first()
    .click()
  // `opened` waits for the address, as the click returns before the opener has written it.
  const form = await browser.opened()
  expect(form.host + form.pathname).toBe('hh.ru/applicant/vacancy_response')

  // The slice covers skipped vacancies of 7 days, so it is lifted before the search for the new
  // application.
  await page.getByRole('button', { name: 'Сбросить срез' }).click()
  await page.getByRole('button', { name: 'Все', exact: true }).click()
  const arrived = {
    platform: 'hh',
    title: 'Смотритель маяка',
    employer: 'Порт',
    url: 'https://hh.ru/vacancy/1',
  }
  await callService(app, '/agent/applications', { ...arrived, sent_at: new Date().toISOString() })
  await page.getByRole('textbox', { name: 'Найти в истории' }).fill('смотритель')
  await page.keyboard.press('Enter')
  await page.getByText('Смотритель маяка').waitFor()

  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'Экспорт в CSV' }).click(),
  ])
  expect(download.suggestedFilename()).toBe('applications.csv')
  // Counts the rows that begin with a quoted year. The search is still filled in, so over 2000
  // rows show that it doesn't narrow the export.
  expect(readFileSync(await download.path(), 'utf8').match(/^"\d{4}-/gm)?.length).toBeGreaterThan(2000)
})
