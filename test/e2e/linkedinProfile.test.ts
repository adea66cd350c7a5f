/*
 * Follows a LinkedIn profile through its audit and through an import from a resume, up to the
 * write into LinkedIn. The first test repeats one round of rewriting, once with success and once
 * with a section that is refused; the second switches languages, applies the texts and takes them
 * back. Besides the page, the logs of the service and the sidecar show what was really sent.
 */
import { expect, it } from 'vitest'
import { openApp, sentToSidecar } from './harness/openApp'

/** The sidecar reads and writes profiles at once. */
const FAST = { ZELVORA_SIDECAR_SPEED: '100' }

it('one rewritten section betters the audit; a write that LinkedIn cuts short names both parts', async () => {
  const app = await openApp({ route: '/linkedin-audit', scenario: 'empty', env: FAST })
  const { page } = app
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  async function rewrite(...sections: string[]) {
    await press('Исправить автоматически')
    // Skips four questions, 1 to 4, before the improvements can be gathered.
    for (let question = 1; question < 5; question++) await press('Пропустить')
    await press('Собрать улучшения')
    // Ticks every wanted section first, so that one press below writes them together.
    for (const section of sections)
      await page.getByRole('article', { name: section }).getByRole('checkbox').check()
    await press('Применить подтверждённые поля')
  }

  await press('Собрать с моего профиля')
  await press('Проанализировать')
  await rewrite('Хедлайн')
  await page.getByText('Повторный аудит: 62 → 71 (+9)').waitFor()

  // Makes a partial failure: skills are refused while the other section is written, and the page
  // must name each on its own side.
  await app.control('user', { linkedinRefuses: ['skills'] })
  await rewrite('О себе', 'Навыки')
  await page.getByText('Записали в LinkedIn: О себе. Не записали: Навыки.').waitFor()
  await page.getByRole('article', { name: 'О себе' }).getByText('Уже записано в LinkedIn.').waitFor()
})

it('a resume becomes a profile in two languages, and the old texts come back', async () => {
  const app = await openApp({ route: '/linkedin-import', scenario: 'empty', env: FAST })
  const { page, service } = app
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

  await press('Собрать черновик профиля')
  const headline = page.getByRole('article', { name: 'Headline' })
  await headline.getByText('Senior Data Analyst').waitFor()
  await press('Русский')
  await headline.getByText('Старший аналитик данных').waitFor()
  await press('English')
  await headline.getByText('Senior Data Analyst').waitFor()
  const { requests } = (await service.control('/requests?path=/api/linkedin-import/extract')) as {
    requests: unknown[]
  }
  // Three views but two requests: the return to English shows the text that was already fetched.
  expect(requests).toHaveLength(2)

  await press('Применить в LinkedIn')
  await page.getByText('Применено: Хедлайн, О себе, Последняя позиция, Навыки.').waitFor()
  await press('Вернуть как было')
  await page.getByText('Вернули прежние хедлайн и «О себе».').waitFor()
  // The first request applied the new texts and is skipped; the second is the one that brings the
  // old headline back.
  const [, restored] = await sentToSidecar(app, 'POST', '/linkedin/profile-apply')
  expect(restored).toMatchObject({ headline: 'Аналитик данных' })
  await press('Дописать в LinkedIn')
  await page.getByText('Уже было в профиле, пропустили: Russian').waitFor()
})
