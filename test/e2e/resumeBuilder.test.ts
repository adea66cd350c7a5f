/*
 * Follows one resume from the first question to its use for applications: answers fill a sheet,
 * the form reports what is wrong, the draft survives a visit to another page, and publishing
 * survives a reload. The steps build on each other within a single app, so an early failure stops
 * all that come after it. At the end the service is asked which resume is selected.
 */
import { expect, it } from 'vitest'
import { until } from '../../scripts/lib/app.mjs'
import { callService, openApp } from './harness/openApp'

it('a conversation becomes a resume on HH, with which applications go out', async () => {
  const app = await openApp({ route: '/resume-builder' })
  const { page } = app
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const answer = page.getByLabel('Твой ответ')
  const sheet = page.getByRole('article', { name: 'Резюме' })

  await page.getByLabel('Какую роль ищешь?').fill('QA-инженер')
  await page.keyboard.press('Enter')
  await page.getByText('01 / 10').waitFor()
  await page.getByRole('button', { name: 'Додумать за меня' }).click()
  // The suggestion arrives as the value of a field, which a search by text wouldn't find, so the
  // value is polled.
  await until(async () => (await answer.inputValue()).includes('«Северный банк»'), 'the suggested answer')
  await answer.press('Control+Enter')
  await sheet.getByText('«Северный банк»').waitFor()
  await button('Пропустить').click()
  await page.getByText('03 / 10').waitFor()
  await answer.fill('Регресс был 3 дня, стал 4 часа')
  await button('Хватит, собери черновик').click()
  // The sheet ends the answer with a full stop that wasn't typed.
  await sheet.getByText('Регресс был 3 дня, стал 4 часа.').waitFor()

  // What has to be corrected gets the focus.
  const level = page.getByLabel('Уровень образования')
  await button('Добавить образование').click()
  await page.getByLabel('Учебное заведение').fill('УрГЭУ')
  await button('Опубликовать на hh.ru').click()
  // The comparison runs inside the page, and is repeated because the focus may move only after the
  // click has returned.
  await until(() => level.evaluate((field) => field === document.activeElement), 'the focus')
  await level.selectOption('Высшее')
  await page.getByLabel('Уровень указан верно').check()

  const year = page.getByLabel('Начало: год')
  // Counting from the current year keeps the date in the future whenever the test runs.
  await year.fill(String(new Date().getFullYear() + 1))
  await button('Опубликовать на hh.ru').click()
  await page.getByText('Место работы 1: дата начала в будущем.').first().waitFor()
  expect(await year.getAttribute('aria-invalid')).toBe('true')
  await year.fill('2020–2024')
  await button('Опубликовать на hh.ru').click()
  await page.getByText('Здесь нужно число.').waitFor()
  await year.fill('2020')
  // Leaving saves the draft.
  await page.getByRole('link', { name: 'Чеклист' }).click()
  await page.getByRole('heading', { name: 'Чеклист резюме' }).waitFor()
  await page.getByRole('link', { name: 'Резюме с нуля' }).click()
  // The year 2020 was typed just before leaving, so finding it here shows that the last edit was
  // stored.
  await sheet.getByText('мар 2020 — сейчас').waitFor()

  await button('Опубликовать на hh.ru').click()
  await page.getByRole('heading', { name: 'Публикуем на hh.ru' }).waitFor()
  await page.reload()
  await page.getByText('Профиль на HH').waitFor()
  await app.service.control('/set', { clockOffsetMs: 60_000 })
  await button('Откликаться этим резюме').click()
  await page.getByText('Резюме выбрано для откликов').waitFor()
  const [settings, resumes] = await Promise.all(
    ['/settings', '/resumes'].map((path) => callService(app, path)),
  )
  // The selected address must belong to a resume whose title is the role typed in the first step.
  expect(resumes?.items).toContainEqual({ url: settings?.selected_resume_url, title: 'QA-инженер' })
})
