/*
 * Tests the launch page against a sidecar whose runs advance only by commands from the test. The
 * tests act in the page, move the run through control, and compare what the page shows with what
 * the sidecar has stored. They cover a run with a choice of vacancies, a letter kept per account,
 * and a schedule whose saving is cut off. Each test opens its own app through the same helper.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { until } from '../../scripts/lib/app.mjs'
import { openApp } from './harness/openApp'

/** Opens the launch page. Runs stand still until the test moves them. */
async function openLauncher(scenario: string) {
  const app = await openApp({ scenario, env: { ZELVORA_SIDECAR_SPEED: '0' } })
  await app.page.getByRole('link', { name: /^Запуск( |$)/ }).click()
  await app.page.getByText('Вход сохранён').first().waitFor()
  const { control } = app
  // Asks the sidecar directly, so a check made with it doesn't rely on what the page claims.
  const stored = (path: string) => app.sidecar(path) as Promise<Record<string, unknown>>
  return { page: app.page, control, stored }
}

/**
 * The name may be just a part of the button's label, and case doesn't matter.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name })

it('shows vacancies first, applies to those that stay ticked, asks for help, and tells how it ended', async () => {
  const { page, control, stored } = await openLauncher('empty')
  // A pasted text may be longer than the sidecar accepts: the field takes what fits.
  await page.getByLabel('Поисковый запрос').fill('аналитик данных '.repeat(70))
  await page.getByLabel('Сколько вакансий').fill('6')
  await page.getByLabel('Сначала показать вакансии').check()
  await button(page, 'Найти вакансии').click()
  await page.getByText('Собираю вакансии').waitFor()
  // The page shows the run from the click on, before the sidecar has answered.
  await until(async () => (await stored('/review/status')).state === 'collecting', 'the collection')
  await control('run', { steps: 9 })

  await page.getByText('Найдено 6 — выбери, куда откликнуться').waitFor()
  const picks = page.getByRole('checkbox')
  // Six vacancies were found; without the first and the fourth, four remain, the number in the
  // button's name after the reload.
  await picks.nth(0).uncheck()
  await picks.nth(3).uncheck()
  // What the user has typed and chosen survives a reload.
  await page.reload()
  await button(page, 'Откликнуться на выбранные (4)').click()
  await page.getByText('Браузер работает в фоне').waitFor()
  await control('run', { steps: 3 })
  await control('run', { ask: 'captcha' })
  await page.getByText('Реши капчу в окне браузера — отклики продолжатся сами.').waitFor()
  await control('run', { settle: 'done' })
  await control('run', { stop: 'browser_closed' })

  // A section around the one with the heading would match too. The last match is the one that
  // starts latest in the document.
  const result = page
    .locator('section', { has: page.getByRole('heading', { name: 'Запуск завершён' }) })
    .last()
  await result.getByText('Окно браузера было закрыто').waitFor()
  // How many applications went out depends on the run, so the number comes from the sidecar and is
  // then looked for in the page. With 3, the pattern accepts any ending of the word, then
  // whitespace, 3 and whitespace.
  const { applied } = (await stored('/run/status')).result as { applied: number }
  expect(applied).toBeGreaterThan(0)
  expect(await result.locator('dl').innerText()).toMatch(new RegExp(`^отклик\\S*\\s+${applied}\\s`))
  // It is below the form, so the page has scrolled to it.
  const { y, height } = (await result.boundingBox())!
  // The box is measured from the top of the viewport, so y + height is its lower edge: 500 + 200 =
  // 700 would fit a window 720 high.
  expect(y + height).toBeLessThanOrEqual(await page.evaluate<number>('innerHeight'))
  expect(await page.getByLabel('Сколько вакансий').inputValue()).toBe('6')
})

it('stores an edited letter for its own account before another one is chosen', async () => {
  const { page, stored } = await openLauncher('default')
  await button(page, 'Сопроводительное письмо').click()
  await page.getByLabel('Письмо для аккаунта «Основной').selectOption('Всегда моё письмо')
  await page.getByLabel('Текст письма').fill('Пишу с основного аккаунта.')
  // Nothing is pressed to save the letter. Choosing the other account has to store it first, under
  // the account it was written for.
  await page.getByLabel('Аккаунт для откликов').selectOption({ index: 1 })
  await page.getByText('Выбран Анна Соколова').waitFor()

  const accounts = (await stored('/hh-accounts')).accounts as Record<string, unknown>[]
  // Matching arrays must have the same length, so this also checks that there are exactly two
  // accounts. The second one's letter must not have been overwritten by the first one's.
  expect(accounts).toMatchObject([
    { is_active: 0, cover_letter_mode: 'fixed', fixed_cover_letter: 'Пишу с основного аккаунта.' },
    { is_active: 1, fixed_cover_letter: expect.stringContaining('Шесть лет') as string },
  ])
  expect(await page.getByLabel('Текст письма').inputValue()).toContain('Шесть лет')
})

it('stores exactly the schedule that was confirmed, and knows when it doesn’t know', async () => {
  const { page, control, stored } = await openLauncher('empty')
  await page.getByRole('radio', { name: /LinkedIn/ }).check()
  await page.getByLabel('Поисковый запрос').fill('Data Analyst')
  await page.getByLabel('Запускать по расписанию').check()
  const confirmation = page.getByLabel('Подтверждаю расписание')
  await confirmation.check()
  await page.getByLabel('Время (по часам').fill('09:30')
  // A new time withdraws the confirmation given for the old one, and without it the schedule can't
  // be saved.
  expect([await confirmation.isChecked(), await button(page, 'Сохранить расписание').isEnabled()]).toEqual([
    false,
    false,
  ])
  // Adds Saturday to the days already chosen. Days count from Monday as 0, so Monday to Saturday
  // are stored as 0 to 5.
  await button(page, 'Сб').click()
  await confirmation.check()
  await button(page, 'Сохранить расписание').click()
  await page.getByText('Расписание сохранено: 09:30, дни Пн, Вт, Ср, Чт, Пт, Сб.').waitFor()
  const saved = await stored('/linkedin/schedule')
  expect(saved).toMatchObject({
    enabled: true,
    time: '09:30',
    days: [0, 1, 2, 3, 4, 5],
    params: { query: 'Data Analyst', platform: 'linkedin', target_vacancies: 20 },
  })

  // The sidecar ends before it answers, so the window can't know whether the new time is stored.
  await control('faults', { method: 'PUT', path: '/linkedin/schedule', hang: true })
  await page.getByLabel('Время (по часам').fill('11:45')
  await confirmation.check()
  await button(page, 'Сохранить расписание').click()
  // The process is killed while the request hangs. SIGKILL can't be handled, so no late answer
  // gets out.
  const { pid } = (await control('process', {})) as { pid: number }
  process.kill(pid, 'SIGKILL')
  await button(page, 'Требуется проверка').waitFor()
  // As long as the stored state is unknown, the switch stays locked; the check below clears that
  // up.
  await until(() => page.getByLabel('Запускать по расписанию').isDisabled(), 'the lock')
  await button(page, 'Проверить сохранённое расписание').click()
  // It is not, and the edit is still there to be saved.
  await button(page, 'Сохранить расписание').waitFor()
  expect(await page.getByLabel('Время (по часам').inputValue()).toBe('11:45')
  // Back at the stored time, the form equals the saved schedule again, and the button says that
  // there is nothing to save.
  await page.getByLabel('Время (по часам').fill('09:30')
  await button(page, 'Изменений расписания нет').waitFor()
})
