import { it } from 'vitest'
import { openApp } from './harness/openApp'

it('one rewritten section betters the audit; a write that LinkedIn cuts short names both parts', async () => {
  const app = await openApp({ route: '/linkedin-audit', scenario: 'empty' })
  const { page } = app
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  async function rewrite(...sections: string[]) {
    await press('Исправить автоматически')
    for (let question = 1; question < 5; question++) await press('Пропустить')
    await press('Собрать улучшения')
    for (const section of sections)
      await page.getByRole('article', { name: section }).getByRole('checkbox').check()
    await press('Применить подтверждённые поля')
  }

  await press('Собрать с моего профиля')
  await press('Проанализировать')
  await rewrite('Хедлайн')
  await page.getByText('Повторный аудит: 62 → 71 (+9)').waitFor()

  await app.control('user', { linkedinRefuses: ['skills'] })
  await rewrite('О себе', 'Навыки')
  await page.getByText('Записали в LinkedIn: О себе. Не записали: Навыки.').waitFor()
  await page.getByRole('article', { name: 'О себе' }).getByText('Уже записано в LinkedIn.').waitFor()
})
