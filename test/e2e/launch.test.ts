/*
 * Takes the launch page through a whole run and through its settings, and checks what the window
 * wrote to the service as well as what it shows. `openLaunch` opens the page with the sidecar's
 * pace at 0 and returns short helpers. Its `written` reads the service's log of requests, so the
 * tests can prove that a double click or a lost answer caused no extra write.
 */
import { expect, it } from 'vitest'
import { callService, openApp } from './harness/openApp'

async function openLaunch(options: Parameters<typeof openApp>[0] = {}) {
  // The caller's options come last: a route given there replaces `/platform`, and an `env` would
  // replace the whole object.
  const app = await openApp({ route: '/platform', env: { ZELVORA_SIDECAR_SPEED: '0' }, ...options })
  const { page, service } = app
  return {
    app,
    page,
    service,
    button: (name: string) => page.getByRole('button', { name, exact: true }),
    says: (text: string) => page.getByText(text).first().waitFor(),
    /** What the window wrote, in its order. */
    written: async () => {
      const { requests } = (await service.control('/requests')) as {
        requests: { method: string; path: string; body: object; headers: Record<string, string> }[]
      }
      // Reads are left out, and so is every write whose path does not end in `/settings` or
      // `/apply`.
      return requests.filter(({ method, path }) => method !== 'GET' && /\/(settings|apply)$/.test(path))
    },
  }
}

it('leads from the question over its review to a run and back, by keyboard and with a double click', async () => {
  const { page, service, button, says, written } = await openLaunch()
  const query = page.getByLabel('Поисковый запрос')
  await query.fill('  аналитик ')
  // A reload loses nothing.
  await page.reload()
  await button('Выбери резюме для откликов').click()
  await button('Продуктовый аналитик').click()
  await query.press('Enter')
  await says('Проверь перед отправкой')
  // The same press of Enter must not open the review again.
  await button('Назад к настройке').press('Enter')
  await button('Запустить автоотклик').dblclick()
  await says('Проверь перед отправкой')
  // The second click of the double click must not reach the review's own start button: nothing has
  // been sent yet.
  expect(await written()).toEqual([])

  // The service gets the request, but the window never hears so. It has to find the run without
  // sending `/apply` again, hence exactly two writes below.
  await service.control('/faults', { path: '/api/apply', times: 1, loseAnswer: true })
  await button('Начать отправку откликов').dblclick()
  await button('Отменить').or(button('Остановить')).waitFor()
  expect((await written()).map(({ path }) => path)).toEqual(['/api/settings', '/api/apply'])

  await service.control('/set', { clockOffsetMs: 60 * 60_000 })
  await button('Запустить автоотклик').waitFor()
  // The spaces typed around the word are gone.
  expect(await query.inputValue()).toBe('аналитик')
})

it('opens the setting that a link names, asks before it is left unsaved, and saves all of it at once', async () => {
  const { app, page, button, says, written } = await openLaunch({ route: '/platform?setting=match_score' })
  const threshold = page.getByLabel('Минимальный % соответствия резюме')
  // Focus arrives some time after the page has opened, so it is polled.
  await expect.poll(() => threshold.evaluate((box) => box === document.activeElement)).toBe(true)
  expect(page.url()).toMatch(/#\/platform$/)
  await page.keyboard.press('Space')
  await page.getByRole('link', { name: 'На компьютере' }).click()
  await button('Остаться').click()
  await button('Сохранить настройки').click()
  await says('Сохранено')
  // A single write that holds the changed setting alone, not the whole form.
  expect((await written()).map(({ body }) => body)).toEqual([{ min_match_score: 70 }])
  const { filters } = await callService(app, '/settings')
  expect(filters).toMatchObject({ min_match_score: 70 })
})
