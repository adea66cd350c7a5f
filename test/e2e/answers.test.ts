/*
 * Follows one user from a LinkedIn check that sends nothing to a single real application. The
 * check collects questions of employers, the user answers them, and the vacancy is then started
 * alone as a second task. The test sets the pace itself: control('run') moves the run on by a
 * number of steps, and the page's clock is moved separately. What was started is read from the
 * requests to the sidecar, so the parts build on each other and can't be reordered.
 */
import { expect, it } from 'vitest'
import { until } from '../../scripts/lib/app.mjs'
import { openApp, sentToSidecar } from './harness/openApp'

it('a check finds an employer’s questions; their answers survive reloads, and send that one application', async () => {
  const app = await openApp({ scenario: 'empty', route: '/run', env: { ZELVORA_SIDECAR_SPEED: '0' } })
  const { page, control } = app
  // Has to be installed before the page's time can be moved forward below.
  await page.clock.install()
  // Grows with each start: entry 0 is the check, entry 1 the application.
  const startedWith = async () => (await sentToSidecar(app, 'POST', '/tasks')).map(({ params }) => params)
  const button = (name: string) => page.getByRole('button', { name })

  // Start a check that includes forms on employers' sites.
  await page.getByRole('radio', { name: /LinkedIn/ }).check()
  await page.getByLabel('Поисковый запрос').fill('Data Analyst')
  await page.getByLabel('Сколько вакансий').fill('20')
  await page.getByLabel('Проверить без отправки').check()
  await button('Внешние сайты (ATS)').click()
  await page.getByLabel('Откликаться и на сайтах работодателей').check()
  await button('Проверить без отправки').click()
  // The click doesn't wait for the request, so its arrival is polled.
  await until(async () => (await startedWith()).length === 1, 'the start')
  // One box for checking without sending sets both dry-run flags, for LinkedIn's own forms and for
  // employers' sites.
  expect(await startedWith()).toMatchObject([
    { easy_apply_dry_run: true, external_apply: true, external_dry_run: true },
  ])

  // Questions appear during the run. Typed text survives their reloads, and a visit to another page.
  await control('run', { steps: 5 })
  // Jumps five seconds ahead, so that what the page does on a timer happens now.
  await page.clock.fastForward(5000)
  const vacancy = page.getByRole('region', { name: 'Data Analyst — Growth Team' }).first()
  const years = vacancy.getByLabel('How many years of work experience')
  // Only typed, not saved with Enter, so the remaining steps of the run test whether a reload
  // overwrites it.
  await years.fill('7')
  await control('run', { steps: 60 })
  await page.getByText('Очередь свободна').waitFor()
  await page.getByRole('link', { name: 'LinkedIn', exact: true }).click()
  await page.getByRole('link', { name: 'Анкета и ответы' }).click()
  await page.getByText('Вопросы работодателей').waitFor()
  await vacancy.waitFor()
  expect(await years.inputValue()).toBe('7')

  // Enter saves an answer and moves the focus to the next question.
  const send = vacancy.getByRole('button', { name: 'Продолжить и отправить' })
  // There are unsaved and open questions, so nothing can be sent yet.
  expect(await send.isDisabled()).toBe(true)
  await years.press('Enter')
  const notice = vacancy.getByLabel('What is your notice period?')
  await until(() => notice.evaluate((field) => field === document.activeElement), 'the next question')
  await notice.selectOption('1 month')
  await notice.press('Enter')
  await vacancy.getByText('Ответы сохранены').waitFor()
  // Saving the questionnaire disables its fields, which costs them the focus for a moment.
  const city = page.getByLabel('Город')
  await city.fill('Казань')
  await city.press('Enter')
  await page.getByText('Анкета сохранена.').waitFor()
  await until(() => city.evaluate((field) => field === document.activeElement), 'the focus')
  // Taken before sending, so that afterwards exactly one region less shows that only this vacancy
  // has gone.
  const waiting = await page.getByRole('region', { name: 'Data Analyst' }).count()
  await send.click()
  await until(async () => (await startedWith()).length === 2, 'the second start')
  // The query of this start is the address of the vacancy instead of search words, and is compared
  // with the task's result below.
  const { query } = (await startedWith())[1] as { query: string }
  expect((await startedWith())[1]).toMatchObject({
    query: expect.stringContaining('/jobs/view/') as string,
    target_vacancies: 1,
  })
  // This time the application is really sent, so the flag of the check must not be carried over.
  expect((await startedWith())[1]).not.toMatchObject({ easy_apply_dry_run: true })
  await control('run', { steps: 9 })
  await until(
    async () => (await page.getByRole('region', { name: 'Data Analyst' }).count()) === waiting - 1,
    'the sent application to go',
  )
  const { tasks } = (await app.sidecar('/tasks')) as { tasks: { result: object }[] }
  // Finds the result by the same address, among the results of all tasks.
  expect(tasks.map(({ result }) => result)).toContainEqual(
    expect.objectContaining({
      vacancy_results: [expect.objectContaining({ url: query, reason: 'success' })],
    }),
  )

  // Send the screenshot of a form that could not be read to support.
  await page.getByRole('link', { name: /^Запуск( |$)/ }).click()
  await button('Отправить отчёт').first().click()
  await page.getByText('Отчёт отправлен, № 1').first().waitFor()
  const { requests } = (await app.service.control('/requests?path=/api/feedback')) as {
    requests: { body: { screenshot: string } }[]
  }
  // The first 22 characters are just the prefix of a PNG data URL. The list has one entry, so a
  // single report was sent.
  expect(requests.map(({ body }) => body.screenshot.slice(0, 22))).toEqual(['data:image/png;base64,'])
})
