/*
 * Checks linking of accounts, the profile form and a run on the server in one application that all
 * tests share. The tests therefore build on each other: Telegram has to be linked again, and the
 * language has to be Russian again, before the later ones begin. Two clocks are moved separately:
 * the service's by an offset, which decides what has expired or progressed, and the window's,
 * which decides when it asks. Pages meant for the system's browser are caught by
 * `fakeSystemBrowser` and answered with plain form posts.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { launchApp, until } from '../../scripts/lib/app.mjs'
import { openStoreInWindow } from '../../scripts/lib/storeInWindow.mjs'
import { fakeSystemBrowser } from './harness/fakeSystemBrowser'
import { type App, callService } from './harness/openApp'

const browser = fakeSystemBrowser()
let app: App

beforeAll(async () => {
  app = await launchApp({ env: browser.env })
  app.page.setDefaultTimeout(10_000)
  // Moving the window's clock makes it poll at once.
  await app.page.clock.install()
}, 120_000)
// The application goes first, since it was started with the environment of the fake browser.
afterAll(async () => {
  await app.close()
  browser.remove()
})
// Sets the service's clock back, because tests leave it minutes ahead. The window's clock is not
// reset.
beforeEach(() => app.service.control('/set', { clockOffsetMs: 0 }))

const MINUTE_MS = 60_000
const press = (name: string) => app.page.getByRole('button', { name, exact: true }).click()
/**
 * Goes straight to the service and past the window, which has to learn of the change by itself.
 */
const call = (path: string, body?: object) => callService(app, path, body)
const open = (route: string) => app.page.evaluate((hash) => void (location.hash = hash), route)

/** Submits the form of the page that the application has opened in the system's browser. */
async function answerPage(page: URL, answer: object): Promise<void> {
  const body = new URLSearchParams({ ...Object.fromEntries(page.searchParams), ...answer })
  await fetch(app.service.origin + page.pathname, { method: 'POST', body })
}

/** Opens the bot from the window, and clicks buttons in it. */
async function answerBot(...buttons: string[]): Promise<void> {
  // Each call presses the button anew and takes the page opened by that press. The buttons are
  // posted one after another, since a later one answers what the earlier one led to. The jump of 3
  // s at the end lets the window's poll see the result.
  await press('Открыть в Telegram')
  const bot = await browser.opened()
  for (const button of buttons) await answerPage(bot, { button })
  await app.page.clock.fastForward(3000)
}

it('unlinks Telegram and links it again, after an expired link and the bot’s question', async () => {
  const { page, service } = app
  await open('/account/profile')
  await page.getByRole('button', { name: 'Telegram привязан' }).click()
  await press('Отвязать')
  await page.getByRole('button', { name: 'Telegram-бот' }).click()
  await press('Привязать Telegram')
  await page.getByText('Ожидание привязки…').waitFor()
  // Both clocks are needed: the offset makes the link too old for the service, and the jump in the
  // window makes it ask and find that out.
  await service.control('/set', { clockOffsetMs: 16 * MINUTE_MS })
  await page.clock.fastForward(3000)
  await page.getByRole('alert').filter({ hasText: 'Ссылка истекла' }).waitFor()

  await press('Попробовать снова')
  await answerBot('start_taken')
  await page.getByText('ждёт твоего решения').waitFor()
  await answerBot('merge')
  await page.getByText('Telegram успешно привязан!').waitFor()
  await page.getByRole('link', { name: 'Перейти в аккаунт' }).press('Enter')
  await until(async () => (await page.evaluate('location.hash')) === '#/account', 'the account')
})

it('moves the profile of an HH conflict here and forgets its token', async () => {
  const { page } = app
  // Brings about the conflict directly at the service. The answer to the password holds the
  // transfer token, which the window would otherwise have got.
  await call('/hh/login/start', {})
  await call('/hh/login/password/identifier', { login: 'telegram@example.com' })
  const { transfer_token } = await call('/hh/login/password', { password: 'secret' })
  const stored = () => page.evaluate<string | null>("sessionStorage.getItem('zv_hh_account_transfer_token')")
  // Since the login went past the window, the token is put where the page looks for it.
  await page.evaluate(
    (token) => sessionStorage.setItem('zv_hh_account_transfer_token', token),
    String(transfer_token),
  )

  await open('/link-telegram?from=hh-conflict')
  await press('Начать перенос')
  await answerBot('start', 'cancel')
  await page.getByRole('alert').filter({ hasText: 'Объединение отменено' }).waitFor()
  // A cancelled merge must keep the token, because the second attempt below needs it. Success
  // removes it.
  expect(await stored()).toBe(transfer_token)
  await press('Попробовать снова')
  await answerBot('start', 'merge')
  await page.getByText('Профили объединены!').waitFor()
  expect(await stored()).toBeNull()
})

it('asks before an unsaved name is left, but not about the language, which returns when it is not saved', async () => {
  const { page, service } = app
  const follow = (tab: string) => page.getByRole('link', { name: tab, exact: true }).click()
  // The heading disappears only if no question holds the page, so this also shows that leaving was
  // allowed.
  const profileIsLeft = () => page.getByRole('heading', { name: 'Profile' }).waitFor({ state: 'detached' })
  await follow('Профиль')
  const language = page.getByRole('combobox')
  const refusal = { status: 200, body: { ok: false } }
  // The refusal comes with status 200 and `ok: false`, so a page that looks at the status alone
  // would take it for success. With `times: 1` it meets the first choice of English, and the
  // second goes through.
  await service.control('/faults', { path: '/api/settings', method: 'PUT', times: 1, ...refusal })
  await language.selectOption('English')
  await page.getByRole('alert').filter({ hasText: 'Не удалось сохранить язык' }).waitFor()
  // After the refusal the list shows the language that is really in force.
  expect(await language.locator(':checked').textContent()).toContain('Русский')
  await language.selectOption('English')
  await page.getByRole('heading', { name: 'Profile' }).waitFor()
  await follow('Overview')
  await profileIsLeft()

  await follow('Profile')
  await page.getByLabel('Name').fill('Аня')
  await follow('Overview')
  await press('Stay')
  // Staying must keep what was typed, not reload the saved name.
  expect(await page.getByLabel('Name').inputValue()).toBe('Аня')
  await follow('Overview')
  await press('Save and leave')
  await profileIsLeft()
  await follow('Profile')
  expect(await page.getByLabel('Name').inputValue()).toBe('Аня')
  // The next tests look for Russian labels.
  await language.selectOption('Русский')
  await page.getByRole('heading', { name: 'Профиль' }).waitFor()
})

it('links a sign-in provider in the system’s browser, and shows it when the user is back', async () => {
  const { page } = app
  await open('/account/profile')
  await press('Привязать VK ID')
  await answerPage(await browser.opened(), { decision: 'approve' })
  // Plays the user's return to the window, after which the page has to show the new link.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await page.getByText('VK ID привязан').first().waitFor()
})

it('follows a run on the server: queue, work, captcha and end; a window that comes back is current at once', async () => {
  const { page, service } = app
  const inWindow = await openStoreInWindow(page)
  /** Moves the service's clock. */
  const stateAfter = async (clockOffsetMs: number): Promise<unknown> => {
    await service.control('/set', { clockOffsetMs })
    expect(await inWindow('serverRun.refreshApplyStatusNow()')).toBe(true)
    return inWindow('serverRun.applyStatus.value.state')
  }
  expect(await call('/apply', { query: 'аналитик, капча', target_vacancies: 8 })).toMatchObject({ ok: true })
  expect(await stateAfter(0)).toBe('queued')
  expect(await stateAfter(6000)).toBe('running')

  await open('/account/profile')
  await page.getByRole('button', { name: 'Telegram привязан' }).click()
  await page.getByText('Идущий сейчас автоотклик будет остановлен.').waitFor()
  // Cancelling keeps Telegram linked and the run alive, which the next state depends on.
  await press('Отмена')

  expect(await stateAfter(MINUTE_MS)).toBe('captcha')
  const { frame_id } = await call('/captcha')
  const { run: answer } = (await service.control('/pictures')) as { run: string }
  // The answer goes back with the id of the frame it was read from.
  await call('/captcha', { answer, frame_id })
  expect(await inWindow('serverRun.applyActive.value')).toBe(true)
  await service.control('/set', { clockOffsetMs: 2 * MINUTE_MS })
  // No refresh is called for here: the event alone must bring the store up to date, within the 3 s
  // given below.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await until(async () => (await inWindow('serverRun.applyStatus.value.state')) === 'done', 'the end', 3000)
  expect(await inWindow('serverRun.applyActive.value')).toBe(false)
})
