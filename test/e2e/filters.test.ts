/*
 * Drives the run page by its visible labels and keys, then compares what reached the sidecar with
 * what was entered. Each test opens an application of its own, so stored filters and recorded
 * requests don't mix. `store` seeds filters through the sidecar, `start` submits a query, and
 * `sentToSidecar` reads back the bodies that prove the result.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { type App, openApp, sentToSidecar } from './harness/openApp'
import { pasteInto } from './harness/pasteInto'

/** Filters that an earlier version of the application may have stored. */
async function store(app: App, board: string, filters: unknown) {
  // The write waits for this text, so it comes after that part of the window's start.
  await app.page.getByText('Вход сохранён').first().waitFor()
  await app.sidecar(`/filters?platform=${board}`, { method: 'PUT', body: JSON.stringify(filters) })
}

/**
 * Enter submits the form without touching the button. Nothing here waits for the task, so callers
 * poll for it or check that none came.
 */
async function start(page: Page, query: string) {
  await page.getByLabel('Поисковый запрос').fill(query)
  await page.getByLabel('Поисковый запрос').press('Enter')
}

it('sends the filters that were chosen, by keyboard too, with what it does not know of them', async () => {
  const app = await openApp({ route: '/run' })
  const { page } = app
  // `from_elsewhere` stands for a key that the form has no control for. It has to come back
  // unchanged in the task.
  await store(app, 'hh', { work_format: 'HYBRID', salary_min: 155_555, from_elsewhere: 7 })
  await page.reload()

  const section = page.getByRole('button', { name: /^Фильтры/ })
  // The button sums up the stored filters, so this match proves that the reloaded page has read
  // them before anything is changed. The text stops after 155, so the separator of the thousands
  // doesn't matter.
  await section.filter({ hasText: 'Гибрид · от 155' }).press('Enter')
  await page.getByRole('button', { name: 'Удалённо', exact: true }).press('Space')
  await page.getByLabel('Поиск отрасли').fill('банк')
  await page.getByRole('button', { name: 'Банк · Финансовый сектор' }).press('Enter')
  const area = page.getByRole('combobox', { name: 'Своя страна или город' })
  await area.pressSequentially('соч')
  await page.getByRole('option', { name: 'Сочи' }).waitFor()
  await area.press('ArrowDown')
  await area.press('Enter')
  await page.getByRole('button', { name: 'Убрать Сочи' }).waitFor()
  await section.press('Enter')
  // Enter and Space in the filters must not submit the form around them.
  expect(await sentToSidecar(app, 'POST', '/tasks')).toEqual([])

  // A refusal to save the settings holds up no run, not even as an HTML page.
  await app.control('faults', { method: 'PUT', path: '/run/settings', status: 500, page: '<h1>500</h1>' })
  await start(page, 'аналитик')
  await expect.poll(() => sentToSidecar(app, 'POST', '/tasks')).toHaveLength(1)
  const [task] = await sentToSidecar(app, 'POST', '/tasks')
  const { filters } = task!.params as { filters: unknown }
  // REMOTE joins the stored HYBRID instead of replacing it, and the two values that nobody touched
  // survive.
  expect(filters).toMatchObject({
    work_format: 'HYBRID,REMOTE',
    industries: '43.647',
    area_codes: '237',
    salary_min: 155_555,
    from_elsewhere: 7,
  })
  // The sidecar may have recorded several PUTs, so only the last one counts.
  expect((await sentToSidecar(app, 'PUT', '/filters')).at(-1)).toEqual(filters)
})

it('starts nothing and overwrites nothing while the stored filters cannot be read', async () => {
  const app = await openApp({ route: '/run' })
  const { page } = app
  const stored = { location: 'Serbia', experience: '4', from_elsewhere: 7 }
  await store(app, 'linkedin', stored)
  // The status is 200, so only the shape of the body, a list instead of a record, tells the page
  // that something is wrong.
  const unreadable = { method: 'GET', path: '/filters', status: 200, body: ['not', 'a', 'record'] }
  await app.control('faults', unreadable)

  await page.getByRole('radio', { name: 'LinkedIn' }).check()
  const alert = page.getByRole('alert').filter({ hasText: 'Не удалось загрузить сохранённые фильтры' })
  await alert.waitFor()
  // Enter in the field could start a run even though the button is disabled, so both ways are
  // tried.
  await start(page, 'analyst')
  expect(await page.getByRole('button', { name: 'Добавить задачу' }).isDisabled()).toBe(true)

  // The rule has no `times`, so it has to be deleted before the retry can succeed.
  await app.sidecar('/__control/faults', { method: 'DELETE' })
  await alert.getByRole('button', { name: 'Повторить загрузку' }).click()
  await page.getByRole('button', { name: /^Фильтры.*Serbia · уровень: Senior/ }).waitFor()
  expect(await app.sidecar('/filters?platform=linkedin')).toEqual(stored)
  expect(await sentToSidecar(app, 'POST', '/tasks')).toEqual([])
})

it('reads pasted columns as lists, and a range as no number', async () => {
  const app = await openApp({ route: '/run', scenario: 'empty' })
  const { page } = app
  const paste = (label: string, text: string) => pasteInto(page, label, text)
  await page.getByRole('button', { name: /^Фильтры/ }).click()
  // Each name contains a comma, so splitting the pasted column at commas would tear it in two.
  const companies = Array.from({ length: 20 }, (_, number) => `Компания «Ромашка, ${number}»`)
  // The first line is "1. Компания «Ромашка, 0»" with a Windows line ending. Both the number and
  // the ending have to go.
  await paste('Название компании', companies.map((name, at) => `${at + 1}. ${name}\r\n`).join(''))
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Удалить Компания «Ромашка, 19»' }).waitFor()
  // Four kinds of list marker: a symbol with a variation selector, a keycap digit, a private-use
  // character and a plain letter "o", the last two followed by tabs.
  await paste('Исключить слова', '▪\ufe0e стажёр\n1️⃣ senior\n\uf0b7\tlead\no\tjunior')
  // Ctrl+Z takes back only what was typed after the list; the started run shows it.
  await page.keyboard.type('x')
  await page.keyboard.press('Control+Z')
  await paste('От, ₽', '150 000 ₽')
  // Together the two pastes would read "150 000 ₽ – 200 000 ₽". The second one must leave 150 000
  // as it is, not join the digits of both.
  await paste('От, ₽', ' – 200 000 ₽')
  // That is 9 × 200 = 1800 characters, more than the field takes. `start` later replaces what is
  // left of them.
  await paste('Поисковый запрос', 'аналитик '.repeat(200))
  await page.getByText('Поместилось не всё').waitFor()

  await start(page, 'аналитик')
  await expect.poll(() => sentToSidecar(app, 'POST', '/tasks')).toHaveLength(1)
  const [task] = await sentToSidecar(app, 'POST', '/tasks')
  expect(task).toMatchObject({
    params: { filters: { exclude_keywords: 'стажёр, senior, lead, junior', salary_min: 150_000 } },
  })
  expect(await app.sidecar('/hh-accounts')).toMatchObject({
    accounts: [{ blacklisted_companies: companies }],
  })
})
