/*
 * Checks the vacancies page against the service: what it shows at once and takes back on a
 * refusal, and what it keeps while the user pages, switches tabs and moves through the history.
 * Both tests begin with `openVacancies`, which waits for the first title and returns locators.
 * These look the page up anew at each use, so they stay valid while the list changes.
 */
import { expect, it } from 'vitest'
import { openApp } from './harness/openApp'

async function openVacancies() {
  const app = await openApp({ route: '/vacancies', env: { ZELVORA_SIDECAR_SPEED: '0' }, width: 1280 })
  const { page, service } = app
  const titles = page.getByRole('list', { name: 'Вакансии' }).getByRole('heading', { level: 3 })
  await titles.first().waitFor()
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  return {
    page,
    button,
    titles,
    opened: page.getByRole('region', { name: 'Вакансия', exact: true }),
    says: (text: string) => page.getByText(text).first().waitFor(),
    // Refuses one request only, after `delayMs`; the next one to the same path goes through.
    fail: (path: string, delayMs = 0) =>
      service.control('/faults', { path, times: 1, status: 400, body: { detail: 'Сервис занят.' }, delayMs }),
  }
}

it('takes back a hidden vacancy and a new resume when the server refuses them', async () => {
  const { page, button, titles, opened, says, fail } = await openVacancies()
  const before = await titles.allTextContents()
  // Long enough to see the list without the vacancy, also on a busy machine.
  await fail('/api/vacancies/feedback', 3000)
  await titles.nth(4).getByRole('button').click()
  await opened.getByRole('button', { name: 'Не показывать' }).click()
  // The list is read once, without polling, while the refusal is still held back. The fifth title
  // is gone and the sixth has moved to index 4, which is why the same index is checked below.
  expect(await titles.allTextContents()).toEqual(before.toSpliced(4, 1))
  // The next one opens, rather than the first, which may be out of sight.
  expect(await titles.nth(4).getByRole('button').getAttribute('aria-current')).toBe('true')
  await says('Не удалось скрыть вакансию')
  expect(await titles.allTextContents()).toEqual(before)
  // Another attempt is for the same vacancy.
  expect(await titles.nth(4).getByRole('button').getAttribute('aria-current')).toBe('true')

  const chosen = page.getByRole('group', { name: 'Резюме для подбора' }).locator('[aria-pressed=true]')
  await fail('/api/my-resume/hh-refresh')
  await page.getByRole('group', { name: 'Резюме для подбора' }).getByText('Продуктовый аналитик').click()
  await says('Сервис занят.')
  expect(await chosen.textContent()).toBe('Ведущий аналитик данных')
  expect(await titles.allTextContents()).toEqual(before)
  // The single fault is used up, so this attempt succeeds.
  await button('Повторить').click()
  await titles.first().waitFor()
})

it('filters, scores a chosen vacancy, likes it and opens the launch page with its title', async () => {
  const { page, button, titles, opened, says } = await openVacancies()
  await page.getByRole('tab', { name: 'Все вакансии' }).click()
  await page.getByRole('searchbox', { name: 'Поиск вакансий' }).fill('аналитик')
  await page.keyboard.press('Enter')
  await button('Формат').click()
  await button(/^Удалённо/).click()
  await page.keyboard.press('Escape')
  await says('Результаты по «аналитик»:')
  await button('Убрать фильтр: Удалённо').waitFor()
  await button('Оценить совпадение').waitFor()

  await button('Следующая страница').click()
  await says('2 / ')
  // Turning the page moves the focus to its first title.
  await titles.first().locator(':focus').waitFor()
  await button('Убрать фильтр: Удалённо').waitFor()
  const title = (await titles.nth(2).textContent())?.trim() ?? ''
  // By keyboard: the title is the way into a vacancy, and Escape leads back to it.
  await titles.nth(2).getByRole('button').focus()
  await page.keyboard.press('Enter')
  await opened.getByRole('img', { name: /Совпадение вашего резюме/ }).waitFor()
  await page.keyboard.press('Escape')
  // Escape has put the focus back on the title, so one Tab reaches the control after it, and Enter
  // likes the vacancy.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await says('В понравившихся:')

  await page.getByRole('tab', { name: 'Для меня' }).click()
  await page.getByRole('tab', { name: 'Все вакансии' }).click()
  await says('2 / ')
  await titles.last().getByRole('button').click()
  // Beside the end of the list, the vacancy scrolls into sight.
  const top = async () => Math.round((await opened.boundingBox())?.y ?? 0)
  // Measured from the top of the window, not of the document, so the value changes until scrolling
  // has ended.
  await expect.poll(top).toBe(16)
  const scrolled = await page.evaluate(() => window.scrollY)
  // A real click would scroll up to the button.
  await button('Откликнуться').first().dispatchEvent('click')
  await page.waitForURL(/#\/platform/)
  const query = page.getByLabel('Поисковый запрос')
  // This is the title of the third entry, read before, although the last entry has been clicked
  // since.
  await expect.poll(() => query.inputValue()).toBe(title)

  // "Back" and "forward" find both pages as they were left.
  await query.fill('Другой запрос')
  await page.goBack()
  await says('2 / ')
  await button('Убрать фильтр: Удалённо').waitFor()
  expect(await titles.last().getByRole('button').getAttribute('aria-current')).toBe('true')
  await expect.poll(() => page.evaluate(() => window.scrollY)).toBe(scrolled)
  await page.goForward()
  // The edited text has to come back, not the title that the page was opened with.
  await expect.poll(() => query.inputValue()).toBe('Другой запрос')
})
