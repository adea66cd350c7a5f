import { expect, it } from 'vitest'
import { type Draft, EMPTY_DRAFT } from '../../local/sidecar/linkedin/drafts'
import { until } from '../../scripts/lib/app.mjs'
import { openApp } from './harness/openApp'

it('a text is saved while it is typed: a crash, a change elsewhere and an ended session lose nothing', async () => {
  const app = await openApp({ scenario: 'empty', route: '/linkedin-writing' })
  const button = (name: string) => app.page.getByRole('button', { name })
  const isSaved = () => app.page.getByText('Сохранено', { exact: true }).waitFor()
  const drafts = async () =>
    ((await app.sidecar('/linkedin-writing/drafts?limit=50')) as { drafts: Draft[] }).drafts
  const topics = async () => (await drafts()).map(({ topic }) => topic).sort()

  // A new draft is ready for typing.
  await button('Создать первый черновик').click()
  const topic = () => app.page.getByLabel('Тема', { exact: true })
  await until(() => topic().evaluate((field) => field === document.activeElement), 'the focus')
  await app.page.keyboard.type('Отчёты')
  await app.page.getByText('Ожидаем сохранения…').waitFor()
  await isSaved()
  app.host.kill('SIGKILL')
  await app.restart()
  await app.signIn()
  // The browser may not have stored yet that the release notes were read.
  await app.page.evaluate(() => localStorage.setItem('yvo_whats_new_seen', '9999-12-31'))
  await app.page.reload()
  await app.page.getByRole('link', { name: 'LinkedIn', exact: true }).click()
  await app.page.getByRole('link', { name: 'Статьи и посты' }).click()
  await button('Отчёты').click()
  expect(await topic().inputValue()).toBe('Отчёты')

  // Another client changes the draft meanwhile.
  const [stored] = await drafts()
  await app.sidecar(`/linkedin-writing/drafts/${stored?.id}`, {
    method: 'PUT',
    body: JSON.stringify({
      expected_owner_id: stored?.owner_id,
      expected_revision: stored?.revision,
      content: { ...EMPTY_DRAFT, topic: 'Чужая правка' },
      reviewed: false,
    }),
  })
  await topic().press('End')
  await app.page.keyboard.type(' без слайдов')
  await app.page.getByRole('heading', { name: 'Две редакции документа' }).waitFor()
  await app.page.getByRole('link', { name: 'Анкета и ответы' }).click()
  await app.page.getByText('Сравните редакции или сохраните свою копию').waitFor()
  await button('Сохранить мою копию').click()
  await isSaved()
  expect(await topics()).toEqual(['Отчёты без слайдов', 'Чужая правка'])

  // The sidecar doesn't respond. The user isn't locked in, and whoever wants to leave does once the text is saved.
  await app.sidecar('/__control/faults', {
    method: 'POST',
    body: JSON.stringify({ path: '/linkedin-writing/*', drop: true }),
  })
  await topic().press('End')
  await app.page.keyboard.type('?')
  await app.page.getByRole('link', { name: 'Анкета и ответы' }).click()
  await button('Остаться').click()
  await app.page.getByRole('link', { name: 'Анкета и ответы' }).click()
  await button('Уйти без сохранения').waitFor()
  await app.sidecar('/__control/faults', { method: 'DELETE' })
  // The address changes a moment before the page: until then, the former one could still be clicked.
  await app.page.getByRole('heading', { level: 1, name: 'Анкета и ответы' }).waitFor()
  expect(await topics()).toContain('Отчёты без слайдов?')
  await app.page.getByRole('link', { name: 'Статьи и посты' }).click()
  await button('Отчёты без слайдов').click()
  await topic().fill('Отчёты без слайдов')
  await isSaved()

  // The last letters are typed when the service ends the session.
  await topic().press('End')
  await app.page.keyboard.type('!')
  await app.control('session', { lose: true })
  await app.page.getByText('Сессия истекла').waitFor()
  await until(async () => (await topics()).includes('Отчёты без слайдов!'), 'the last letter')
})
