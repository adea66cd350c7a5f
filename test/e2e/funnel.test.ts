/*
 * Follows one card through the funnel, mostly by keyboard: out of the full list of a stage, into
 * the interviews, and on to its preparation. The counts and the title are read before the move,
 * because later steps find the card and check the new totals by them. The steps build on each
 * other and can't be reordered.
 */
import { expect, it } from 'vitest'
import { openApp } from './harness/openApp'

it('from a full list to an interview: a card moves, and its preparation is kept until it may go', async () => {
  const { page } = await openApp({ route: '/funnel', env: { ZELVORA_SIDECAR_SPEED: '0' } })
  // Matches labels such as "Интервью: 12, …", from which `countOf` takes the 12. The name and
  // colon at the start keep other buttons out.
  const stage = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}: \\d+, `) })
  const countOf = async (name: string) =>
    Number(/\d+/.exec((await stage(name).getAttribute('aria-label')) ?? '')?.[0])
  await stage('Просмотрено').waitFor()
  const [viewed, interviews] = [await countOf('Просмотрено'), await countOf('Интервью')]

  await stage('Просмотрено').press('Enter')
  const list = page.getByRole('dialog', { name: 'Просмотрено — полный список' })
  const rows = list.getByRole('listitem')
  await list.getByText(`Всего в срезе: ${viewed}`).waitFor()
  // Remembered because the row at this index shows another card after the move.
  const title = await rows.nth(1).getByRole('link').innerText()
  await rows.nth(1).getByRole('combobox').focus()
  // Escape closes the list of stages, not the dialog, and doesn't move the card to the stage that had the focus.
  for (const key of ['ArrowDown', 'ArrowDown', 'Escape']) await page.keyboard.press(key)
  await rows.nth(1).getByRole('combobox').selectOption('Интервью')
  await list.getByText(`Всего в срезе: ${viewed - 1}`).waitFor()
  // The keyboard goes on with the card that took the place.
  expect(
    await rows
      .nth(1)
      .getByRole('link')
      .evaluate((name) => name === document.activeElement),
  ).toBe(true)
  const more = list.getByRole('button', { name: 'Показать ещё' })
  // The focus is on the button before Enter, so the test can follow where it goes when more rows
  // arrive.
  await more.focus()
  await list.getByText('49', { exact: true }).waitFor()
  await more.press('Enter')
  await list.getByText('51', { exact: true }).waitFor()
  // One of the first 50 has left.
  const focused = rows.filter({ has: page.locator(':focus') })
  // Of the first 50 rows 49 are left, so the first new one is number 50, and the focus has to be
  // there.
  await focused.getByText('50', { exact: true }).waitFor()
  await page.keyboard.press('Escape')
  await stage('Интервью')
    .and(page.getByRole('button', { name: `Интервью: ${interviews + 1},` }))
    .waitFor()

  // The title alone could match elsewhere, so the card must also offer the preparation.
  const card = page
    .getByRole('listitem')
    .filter({ hasText: title })
    .filter({ hasText: 'Подготовиться' })
    .first()
  await card.getByRole('button', { name: 'Подготовиться к собеседованию' }).press('Enter')
  const answer = page.getByPlaceholder('Мой ответ…')
  await answer.fill('Подняла продление подписки на 9 % за полгода')
  await page.getByRole('button', { name: 'Разобрать ответ' }).press('Enter')
  await page.getByText('Как можно ответить').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Продолжить' }).press('Enter')
  // The first Escape closed the preparation without a question, and the answer must still be
  // there.
  expect(await answer.inputValue()).toContain('Подняла')
  await page.keyboard.press('Escape')
  // Closing for good needs a confirmation, and only then may the field disappear.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Закрыть' }).press('Enter')
  await answer.waitFor({ state: 'detached' })
})
