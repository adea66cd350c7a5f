/*
 * Checks that a LinkedIn text is published once even if the connection fails at the worst moment.
 * The test writes a draft, breaks the answers to writes and all reads below one path, publishes
 * with a double click, and then restores the connection. What the sidecar received is compared at
 * the end.
 */
import { expect, it } from 'vitest'
import { openApp, sentToSidecar } from './harness/openApp'

it('publishes a text once although the answer is lost, and holds the page until that is known', async () => {
  const app = await openApp({ route: '/linkedin-writing' })
  const button = (name: string) => app.page.getByRole('button', { name, exact: true })
  const fault = (rule: object) =>
    app.sidecar('/__control/faults', { method: 'POST', body: JSON.stringify(rule) })
  // Until the list of drafts has loaded, the empty page offers one, too.
  await button('Новый черновик').first().click()
  await app.page.getByText('3. Текст').click()
  await app.page.getByLabel('Заголовок', { exact: true }).fill('Отчёты')
  await app.page.getByLabel('Текст', { exact: true }).fill('Мы отменили **еженедельный** отчёт.')
  await button('Опубликовать в LinkedIn').click()
  const dialog = app.page.getByRole('dialog')
  // The preview shows the text as it will appear, without the asterisks of the draft.
  await dialog.getByText('Мы отменили еженедельный отчёт.').waitFor()
  await dialog.getByText('Именно этот текст').waitFor()

  await fault({ method: 'POST', path: '/linkedin-writing/*', loseAnswer: true })
  // With reads dropped as well, the page cannot look up whether the lost publication went through.
  await fault({ method: 'GET', path: '/linkedin-writing/*', drop: true })
  await button('Опубликовать').dblclick()
  await dialog.getByText('Состояние пока недоступно').waitFor()
  await button('Закрыть').click()
  await app.page.getByRole('link', { name: 'Анкета и ответы' }).click()
  // While the result is unknown, the link must not lead away from the page.
  await app.page.getByText('Дождитесь результата публикации').waitFor()

  await app.sidecar('/__control/faults', { method: 'DELETE' })
  await button('Открыть публикацию').waitFor()
  const submitted = (await sentToSidecar(app, 'POST', '/linkedin-writing/*')).filter(
    ({ request_id: id, content }) => id && !content,
  )
  // The request was sent twice with equal bodies, the same `request_id` included, so the repeat
  // can be recognised as the same publication.
  expect(submitted).toHaveLength(2)
  expect(submitted[0]).toEqual(submitted[1])
  await app.page.getByRole('link', { name: 'Анкета и ответы' }).click()
  await app.page.waitForURL(/linkedin-answers/)
})
