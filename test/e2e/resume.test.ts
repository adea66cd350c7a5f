/*
 * Browser tests of the pages around the resume: the letter's settings, the checklist, the history
 * of edits and the review. They change something in the page, then reload it or ask the service,
 * so that a value held only in the page's memory can't pass. Faults set on the service stand for
 * refused requests and lost answers. Each test opens its own app.
 */
import { expect, it } from 'vitest'
import { until } from '../../scripts/lib/app.mjs'
import { callService, openApp } from './harness/openApp'

it('wishes and language of letters survive “Остаться”, and are the same after a reload', async () => {
  const { page } = await openApp({ route: '/cover-letter' })
  const wishes = page.getByLabel('Твои пожелания')
  const language = page.getByLabel('Язык сопроводительного письма')
  const contact = page.getByText('@anna_sokolova_data')
  await contact.waitFor()
  await wishes.press('Control+End')
  await wishes.pressSequentially('\nЗвоните: +7 912 345-67-89')
  await language.selectOption({ label: 'Казахский' })
  await page.getByText('Из твоих пожеланий:').waitFor()
  // The line typed above names another contact, so the one shown at the start must be gone once
  // the letter quotes the wishes.
  expect(await contact.count()).toBe(0)

  // Ctrl+Z takes back a phrase. Playwright only types Latin letters; others it inserts one by one.
  const before = await wishes.inputValue()
  await wishes.press('Control+End')
  await page.keyboard.type(' or by mail')
  // One press must take back the whole phrase of eleven characters, not just its last letter.
  await page.keyboard.press('Control+Z')
  expect(await wishes.inputValue()).toBe(before)

  await page.getByRole('link', { name: 'Чеклист' }).click()
  // The link leads to a question because the wishes aren't saved yet. Staying must leave the typed
  // text in place for the save that follows.
  await page.getByRole('button', { name: 'Остаться' }).click()
  await page.getByRole('button', { name: 'Сохранить' }).click()
  await page.getByRole('button', { name: 'Сохранено' }).waitFor()
  const typed = await wishes.inputValue()
  await page.reload()
  await wishes.waitFor()
  expect(await wishes.inputValue()).toBe(typed)
  expect(typed).toContain('Звоните')
  // Reads the label of the chosen option; inputValue would give its value attribute instead.
  expect(await language.locator('option:checked').textContent()).toBe('Казахский')
})

it('ticks in the resume checklist outlast a refusal, and reach the server later', async () => {
  const app = await openApp({ route: '/checklist' })
  const { page, service } = app
  const box = page.getByRole('checkbox', { name: 'Результаты можно подтвердить' })
  await page.getByText('9 / 28 (32%)').waitFor()

  // After a lost connection the page would send them by itself, perhaps before the click below.
  await service.control('/faults', { path: '/api/resume-checklist', status: 400 })
  await box.check()
  // One more tick of 28: 9 / 28 is 32.1 percent and 10 / 28 is 35.7, shown as 32 and 36.
  await page.getByText('10 / 28 (36%)').waitFor()
  await page.getByText('Твои изменения сохранены на этом устройстве').waitFor()
  // The fault is still set during this reload, so the tick can't have come back by way of a
  // successful save on the server.
  await page.reload()
  await page.getByText('10 / 28 (36%)').waitFor()
  expect(await box.isChecked()).toBe(true)

  // The fault has no limit on its number of uses, so it has to be removed before the retry, which
  // would be refused as well.
  await fetch(`${service.origin}/__control/faults`, { method: 'DELETE' })
  await page.getByRole('button', { name: 'Повторить синхронизацию' }).click()
  await until(async () => {
    const { checked } = await callService(app, '/resume-checklist')
    return (checked as string[]).includes('v2_achievements')
  }, 'the tick on the server')
})

it('a past review opens, and an edit of the resume is rolled back for good', async () => {
  const { page } = await openApp({ route: '/resume/history' })
  await page
    .getByRole('button', { name: /^Разбор от/ })
    .first()
    .click()
  await page.getByRole('heading', { name: 'Заголовок никого не ищет' }).waitFor()

  const edits = page.getByRole('region', { name: 'Применённые правки' })
  // Matches each rollback, also the longer text awaited below. Waiting needs a single match, which
  // holds only before the second rollback; afterwards this locator is just counted.
  const done = edits.getByText('откачено')
  await done.waitFor()
  expect(await done.count()).toBe(1)
  await edits.getByRole('button', { name: 'Откатить' }).first().click()
  // The first click only opens a confirmation; this one carries out the rollback.
  await edits.getByRole('button', { name: 'Подтвердить откат' }).click()
  await edits.getByText('откачено сегодня').waitFor()
  await page.reload()
  await edits.getByText('откачено сегодня').waitFor()
  expect(await done.count()).toBe(2)
})

it('takes some edits of a review over to HH, and gets the old text back although the answer is lost', async () => {
  const app = await openApp({ route: '/roast' })
  const { page, service } = app
  const resume_url = 'https://hh.ru/resume/8f2ac1d4ff0b7e31'
  // Asks the service for the texts instead of reading them from the page. It runs before the edit,
  // after it and after the undo, so the three answers can be compared.
  const onHh = () => callService(app, '/rewrite/preview/previous', { section_keys: null, resume_url })
  const { previous } = await onHh()

  await page.getByRole('button', { name: 'Ведущий аналитик данных' }).click()
  await page.getByRole('button', { name: 'Прожарить резюме' }).click()
  await page.getByRole('button', { name: 'Скопировать текст' }).waitFor()
  // The edits are being prepared.
  await page.getByRole('link', { name: 'Чеклист' }).click()
  // Waiting for the other page's heading makes sure that the review was really left before the
  // test returns to it.
  await page.getByRole('heading', { name: 'Чеклист резюме' }).waitFor()
  await page.getByRole('link', { name: 'Прожарка' }).click()
  await page.getByRole('tab', { name: 'Применить' }).click()
  await page.getByRole('textbox', { name: 'Новый заголовок' }).fill('Аналитик в банк')
  // Clearing these four leaves only the title ticked, which the (1) in the button's name below
  // confirms.
  for (const left of ['навыки', 'раздел О себе', 'место работы №1', 'место работы №3']) {
    await page.getByRole('checkbox', { name: `Применить ${left}` }).uncheck()
  }
  await page.getByRole('button', { name: 'Применить выбранное (1)' }).click()
  await page.getByText('Правки применены').waitFor()
  // Everything but the title must equal the texts from the start, so an edit that was unticked but
  // applied anyway would show here.
  expect((await onHh()).previous).toEqual({ ...(previous as object), title: 'Аналитик в банк' })
  // Leaving the page and returning while the edits were prepared must not have requested them a
  // second time.
  const { requests } = (await service.control('/requests?path=/api/rewrite/preview')) as { requests: [] }
  expect(requests).toHaveLength(1)

  // Only the answer of the first undo gets lost. The page can therefore just say that it seems to
  // have worked, and the service's texts prove that it did.
  await service.control('/faults', { path: '/api/resume/undo', times: 1, loseAnswer: true })
  await page.getByRole('button', { name: 'Откатить последнее изменение' }).click()
  await page.getByText('откат, похоже, прошёл').waitFor()
  expect((await onHh()).previous).toEqual(previous)
})
