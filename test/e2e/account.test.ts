/*
 * Drives the settings in one running app, with the data of the scenario 'accounts'. The app is
 * launched once for all tests, so they share its window and what they save, and their order
 * matters: the first test expects the resume to be moved up every 4 hours, which the last one
 * changes to chosen hours. Tests move between pages by the hash, and reload the page where a value
 * must prove to be stored. Faults set in the service make an answer late or let it fail.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { launchApp } from '../../scripts/lib/app.mjs'
import type { App } from './harness/openApp'

/**
 * Assigned in beforeAll, so the helpers below may use it only while a test runs.
 */
let app: App

beforeAll(async () => {
  app = await launchApp({ scenario: 'accounts' })
  // Limits each action and wait on the page; the launch has its own limit of two minutes.
  app.page.setDefaultTimeout(10_000)
}, 120_000)
afterAll(() => app.close())

/**
 * Without `exact`, 'AI' would also match 'Своя AI-модель'. Of several buttons with the same name,
 * the last in the document is pressed.
 */
const press = (name: string) => app.page.getByRole('button', { name, exact: true }).last().click()
/**
 * Changes only the hash, so the document isn't loaded again and the app keeps its memory, unlike
 * after page.reload().
 */
const open = (route: string) => app.page.evaluate((hash) => void (location.hash = hash), route)
/**
 * Waits for the pressed state, and fails by the timeout if it doesn't come.
 */
const isChosen = (name: string) =>
  app.page.getByRole('button', { name, exact: true, pressed: true }).first().waitFor()

it('leads from the overview to each page of the settings', async () => {
  const { page } = app
  // The key is the name of a card, made of its title and a summary of the current settings; the
  // value is the heading of the page behind it.
  const pages = {
    'Аккаунты HH 5 аккаунтов · 2 требуют входа': 'Аккаунты HH',
    'AI и письма AI-письма · умный фильтр': 'AI и письма',
    'Автоматизация Автоподъём каждые 4 ч': 'Автоматизация',
    'Профиль Анна Соколова · Яндекс, Telegram': 'Профиль',
  }
  for (const [card, title] of Object.entries(pages)) {
    await open('/account')
    // The greeting proves that the overview is back before the next card is looked for.
    await page.getByRole('heading', { name: 'Привет, Анна Соколова' }).waitFor()
    await page.getByRole('link', { name: card }).press('Enter')
    await page.getByRole('heading', { name: title, level: 1 }).waitFor()
  }
})

it('a list that saves its choice has the focus again afterwards', async () => {
  const { page } = app
  await open('/account/profile')
  const list = page.getByRole('main').getByRole('combobox')
  // The second round brings the Russian titles back, by which the later tests find their elements.
  for (const [arrow, title] of [
    ['ArrowDown', 'Profile'],
    ['ArrowUp', 'Профиль'],
  ] as const) {
    await list.focus()
    // Enter opens the list, the arrow moves by one entry, and the second Enter takes it.
    for (const key of ['Enter', arrow, 'Enter']) await page.keyboard.press(key)
    await page.getByRole('heading', { name: title, level: 1 }).waitFor()
    // Matches only when the same list is both enabled and focused, so it waits until saving is
    // over.
    await list.and(page.locator(':enabled:focus')).waitFor()
  }
})

it('keeps the letter that the AI has written, and then the choice of AI letters', async () => {
  const { page } = app
  const letter = page.getByRole('textbox', { name: 'Текст сопроводительного письма' })
  await open('/account/ai')
  await press('Своё')
  // There is no text yet, so saving must be refused with an alert.
  await press('Сохранить')
  await page.getByRole('alert').filter({ hasText: 'Введи текст' }).waitFor()
  await press('Сгенерировать из резюме')
  // The label changes while the letter is being written and then comes back. Waiting for both in
  // this order ensures that the text is complete when it is read.
  for (const label of ['Генерация…', 'Сгенерировать из резюме']) await page.getByText(label).waitFor()
  const written = await letter.inputValue()
  expect(written).toContain('Здравствуйте')
  await press('Сохранить')
  await page.getByRole('button', { name: 'Сохранено' }).waitFor()
  // After a reload the text can't come from the memory of the page, only from where it was saved.
  await page.reload()
  expect(await letter.inputValue()).toBe(written)

  await press('AI')
  await press('Сохранить')
  await page.getByRole('button', { name: 'Сохранено' }).waitFor()
  await page.reload()
  await isChosen('AI')
})

it('an own AI provider takes the place of the models, until it is deleted', async () => {
  const { page, service } = app
  const key = page.getByLabel('API-ключ')
  await open('/account/ai')
  await page.getByRole('button', { name: 'Своя AI-модель' }).click()
  await page.getByLabel('API endpoint').fill('https://llm.example.com/v1')
  await page.getByLabel('ID модели').fill('my-model')
  await key.fill('wrong')
  await press('Проверить подключение')
  await page.getByRole('alert').filter({ hasText: 'Провайдер не принял ключ' }).waitFor()

  // A busy button has other words and the same width.
  const check = page.getByRole('button', { name: /^Провер/ })
  const width = async () => Math.round((await check.boundingBox())?.width ?? 0)
  const before = await width()
  // Holds back one answer for 1.5 seconds, so that the busy button stays long enough to be
  // measured.
  await service.control('/faults', { path: '/api/settings/llm-provider/test', times: 1, delayMs: 1500 })
  await check.click()
  await page.getByText('Проверяем…').waitFor()
  expect(await width()).toBe(before)
  await page.getByRole('alert').filter({ hasText: 'Провайдер не принял ключ' }).waitFor()

  await key.fill('right')
  await key.press('Enter')
  await page.getByText('Своя модель: my-model').waitFor()
  // Once saved, the key is no longer shown in its field.
  expect(await key.inputValue()).toBe('')
  await page.reload()
  await press('Настроить свою модель')
  await press('Удалить')
  await press('Удалить')
  await isChosen('Баланс 4')
})

it('keeps the hours at which the resume is moved up, also when the page is left before they are saved', async () => {
  const { page, service } = app
  const chosen = () => page.locator('.hours [aria-pressed=true]').allTextContents()
  await open('/account/automation')
  await press('По часам')
  await press('09:00')
  await press('14:00')
  // The next save fails once. The one that 'Повторить сохранение' starts gets through, and only
  // then does the profile open.
  await service.control('/faults', { path: '/api/resume-boost/hours', times: 1, status: 500, body: {} })
  await page.getByRole('link', { name: 'Профиль', exact: true }).click()
  await press('Повторить сохранение')
  await page.getByRole('heading', { name: 'Профиль', level: 1 }).waitFor()
  await open('/account/automation')
  await isChosen('По часам')
  // Both hours are there although their first save failed.
  expect(await chosen()).toEqual(['09', '14'])
})
