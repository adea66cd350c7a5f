import { expect, it } from 'vitest'
import { until } from '../../scripts/lib/app.mjs'
import { openApp, sentToSidecar } from './harness/openApp'

it('writes to people what the user confirmed, and asks about a message that may not have arrived', async () => {
  const app = await openApp({
    scenario: 'empty',
    route: '/networking',
    env: { ZELVORA_SIDECAR_SPEED: '50' },
  })
  const { page } = app
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const statuses = async () => {
    const { contacts } = (await app.sidecar('/networking/queue')) as { contacts: { status: string }[] }
    return contacts.map(({ status }) => status)
  }
  /** Waits until the run is over and the page has read the queue again. */
  const run = async (name: string, text: string) => {
    await button(name).click()
    await page.getByText(text).first().waitFor()
  }

  await page.getByLabel('Компания', { exact: true }).fill('Маяк Маркет')
  await page.getByLabel('Сколько людей').fill('2')
  await button('Найти людей').click()
  await page.getByText('Ожидают подтверждения').waitFor()
  expect(await statuses()).toEqual(['pending', 'pending'])

  // The second click of a double click hits the next person, who has moved under the pointer.
  await button('Пропустить').first().hover()
  await page.mouse.down()
  await page.mouse.up()
  const note = page.getByRole('textbox', { name: /^Записка к инвайту/ })
  await until(async () => (await note.count()) === 1, 'the first person to go')
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  await note.fill('Здравствуйте! Давайте познакомимся.')
  await button('Подтвердить').click()
  await run('Проверить (dry-run)', 'dry-run')
  expect(await statuses()).toEqual(['skipped', 'confirmed'])

  await page.getByRole('switch').uncheck()
  await run('Отправить (1)', 'Инвайт отправлен')
  await run('Проверить цепочки', 'Приняли инвайт')
  await button('Подтвердить follow-up').click()
  await run('Отправить (1)', 'Отправка не подтверждена')

  // The user found no message in LinkedIn: the draft comes back, and goes out again.
  await button('Проверено: не отправлено — вернуть черновик').click()
  await button('Подтвердить follow-up').click()
  await run('Отправить (1)', 'Ждём ответа')
  expect(await sentToSidecar(app, 'POST', '/networking/contacts/update')).toContainEqual({
    id: 2,
    status: 'confirmed',
    note: 'Здравствуйте! Давайте познакомимся.',
  })
})
