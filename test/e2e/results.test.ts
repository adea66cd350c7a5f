/*
 * Two browser tests, each with an app of its own, so neither depends on what the other leaves
 * behind. The first sends an application straight to the service while the page is open and waits
 * for a counter to go up by one. The second takes a skill test in the page and moves the service's
 * clock to get from one stage to the next.
 */
import { expect, it } from 'vitest'
import { until } from '../../scripts/lib/app.mjs'
import { callService, openApp } from './harness/openApp'

it('a day’s application brings the next achievement nearer', async () => {
  const app = await openApp({ route: '/achievements', env: { ZELVORA_SIDECAR_SPEED: '0' } })
  const { page } = app
  const row = page.getByRole('listitem').filter({ hasText: 'Две тысячи' })
  // Whitespace goes first, then parseInt stops at the slash: "1 234/2 000" becomes "1234/2000" and
  // gives 1234.
  const count = async () =>
    Number.parseInt((await row.getByText(/^[\d\s]+\/2\s000$/).innerText()).replace(/\s/g, ''))
  const before = await count()
  await callService(app, '/agent/applications', {
    platform: 'linkedin',
    title: 'Data Analyst',
    employer: 'Синий Кит',
    url: 'https://example.com/1',
    sent_at: new Date().toISOString(),
  })
  await page.getByRole('link', { name: 'Профиль', exact: true }).click()
  await page.getByRole('link', { name: 'Достижения', exact: true }).click()
  await until(async () => (await count()) === before + 1, 'the new application')
  expect(await page.getByLabel('4 из 7 дней').locator('.is-on').count()).toBe(4)
})

it('the AI passes a skill test, whose result is there again later', async () => {
  const { page, service } = await openApp({ route: '/skill-tests' })
  const press = (name: string | RegExp) => page.getByRole('button', { name }).press('Enter')
  await press(/^SQL/)
  await press('Средний Теория')
  await page.getByText('В очереди…').waitFor()
  // The clock moves only once the queue has been seen, or that stage could pass unnoticed.
  await service.control('/set', { clockOffsetMs: 12_000 })
  await page.getByRole('progressbar', { name: 'Прогресс' }).waitFor()
  await service.control('/set', { clockOffsetMs: 60_000 })
  await page.getByText('Тест пройден').waitFor()
  await page.reload()
  await page.getByRole('img', { name: 'Результат' }).waitFor()
  await press('Назад к списку')
  await press('SQL 1 из 3 вариантов')
  // Without exact, the search would ignore case and accept parts of a text, so "Тест пройден"
  // would count too.
  expect(await page.getByText('Пройден', { exact: true }).count()).toBe(2)
})
