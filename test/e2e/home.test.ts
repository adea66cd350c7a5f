/*
 * Drives the application's home page with Playwright, from the first sign-ins to a started run,
 * and then again while the service does not answer. `openHome` gives both tests the same helpers.
 * A sign-in takes two steps in a fixed order: `openSignIn` presses the board's button and waits
 * until the sidecar lists the window, then `endSignIn` sets the outcome and moves the page's clock
 * so that the page notices it. The pace of the sidecar starts at 0, and the first test raises it
 * when the download has to move.
 */
import { expect, it } from 'vitest'
import { until } from '../../scripts/lib/app.mjs'
import { openApp } from './harness/openApp'

async function openHome(scenario: string) {
  const app = await openApp({ scenario, env: { ZELVORA_SIDECAR_SPEED: '0' } })
  const { page, control } = app
  await page.clock.install()
  const board = (name: string) => page.getByRole('listitem').filter({ hasText: name })
  const says = (text: string | RegExp) => page.getByText(text).first().waitFor()

  /** Starts signing in to a board, and waits for the sign-in window. */
  async function openSignIn(name: string) {
    await board(name).getByRole('button').click()
    await until(async () => {
      const { windows } = (await app.sidecar('/__control/windows')) as { windows: { title: string }[] }
      return windows.some(({ title }) => title === `Вход в ${name}`)
    }, 'the sign-in window')
  }
  /** Finishes the sign-in. The application checks its state every 1.5 s. */
  async function endSignIn(outcome: object) {
    await control('login', outcome)
    // Makes the next check due at once, with no real wait. The outcome has to be set before this,
    // or the check would still find the sign-in open.
    await page.clock.fastForward(1500)
  }
  return { app, page, control, board, says, openSignIn, endSignIn }
}

it('the first minute: browser, boards, first run', async () => {
  const { app, page, control, board, says, openSignIn, endSignIn } = await openHome('first')
  await page.getByRole('button', { name: 'Пропустить' }).click()
  await page.getByRole('button', { name: 'Скачать Chromium' }).click()
  await says('0% из 170 МБ')

  await openSignIn('hh.ru')
  // One sign-in at a time: while the window for hh.ru is open, the other board's button is off.
  expect(await board('Avito').getByRole('button').isDisabled()).toBe(true)
  await endSignIn({ outcome: 'ok', login: 'novichok@example.com' })
  await says('Вход в hh.ru выполнен.')
  const pressed = board('hh.ru').getByRole('button')
  expect(await pressed.evaluate((button) => button === document.activeElement)).toBe(true)
  await openSignIn('Avito')
  // The window goes away with no outcome set, and the page has to report that as an unfinished
  // sign-in.
  await app.sidecar('/__control/windows', { method: 'DELETE' })
  await page.clock.fastForward(1500)
  await says('Вход в Avito не завершён — попробуй ещё раз.')

  // The download continues while another page is open.
  await page.getByRole('link', { name: 'Воронка' }).click()
  await control('pace', { speed: 4 })
  await until(async () => {
    const { progress } = (await app.sidecar('/browser/status')) as { progress: { percent: number } }
    return progress.percent > 30
  }, 'the download')
  // Stops the download somewhere above 30%. The exact value depends on timing, so the pattern
  // below takes anything from 30% to 99%.
  await control('pace', { speed: 0 })
  await page.getByRole('link', { name: 'Главная' }).click()
  await says(/[3-9]\d% из 170 МБ/)
  await openSignIn('LinkedIn')
  await endSignIn({ outcome: 'ok' })
  await says('Вход в LinkedIn выполнен.')
  await control('pace', { speed: 30 })
  await says('Chromium установлен — можно запускать отклики.')
  await control('pace', { speed: 0 })

  await page.getByRole('link', { name: 'Запустить отклики' }).click()
  const query = page.getByLabel('Поисковый запрос')
  await query.fill('аналитик')
  const widthOf = async () => (await query.boundingBox())?.width
  const width = await widthOf()
  await page.getByRole('button', { name: 'Запустить на hh.ru' }).click()
  await page.getByRole('article', { name: 'аналитик' }).waitFor()
  // The field must not change its width when the run appears on the page.
  expect(await widthOf()).toBe(width)
})

it('a silent service takes away the numbers and nothing else', async () => {
  const { app, page, board, says, openSignIn, endSignIn } = await openHome('empty')
  await app.service.control('/faults', { path: '/api/*', hang: true })
  // Real time from Node, which the installed clock of the page does not touch.
  const since = Date.now()
  await page.reload()
  await board('hh.ru').getByText('Анна Соколова').waitFor()
  expect(Date.now() - since).toBeLessThan(8000)
  // `count()` does not wait, so this look makes sense after the account's name has appeared.
  expect(await page.getByText('за сегодня').count()).toBe(0)

  await openSignIn('LinkedIn')
  await endSignIn({ outcome: 'ok' })
  await says('Вход в LinkedIn выполнен.')

  await page.getByRole('link', { name: 'Запустить отклики' }).click()
  await page.getByLabel('Поисковый запрос').fill('аналитик')
  await page.getByRole('button', { name: 'Запустить на hh.ru' }).click()
  await says('Сервер Zelvora сейчас недоступен — запуск не начат.')
})
