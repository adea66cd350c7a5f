/*
 * Takes the whole app through signing in and out, against a service that the tests control. Three
 * parties hold or check a token: the window's host, the sidecar and the service, and the tests
 * compare what each of them says. `launch` opens the app with a fake system browser, whose opened
 * addresses stand for what a user would see there. Faults and clock offsets set through `control`
 * create the failures and the expired tokens.
 */
import { expect, it, onTestFinished } from 'vitest'
import { fakeSystemBrowser } from './harness/fakeSystemBrowser'
import { openApp } from './harness/openApp'

async function launch(options: Parameters<typeof openApp>[0]) {
  const browser = fakeSystemBrowser()
  // Registered before the app opens, so the fake browser is removed even if that fails.
  onTestFinished(browser.remove)
  const app = await openApp({ ...options, env: browser.env })
  const { page } = app
  return {
    app,
    page,
    browser,
    signInButton: page.getByRole('button', { name: 'Войти через Яндекс' }),
    sidebar: page.getByRole('navigation', { name: 'Основная навигация' }),
    says: (text: string) => page.getByRole('status').filter({ hasText: text }).waitFor(),
    address: () => page.evaluate<string>('location.hash'),
    // Asks the sidecar itself, not the window. Null means that it has no token.
    sidecarToken: async () =>
      ((await app.sidecar('/auth/refresh', { method: 'POST' })) as { jwt: string | null }).jwt,
  }
}

it('a signed-out start shows the sign-in page alone; a confirmed code leads home, and signing out back', async () => {
  const { app, page, browser, signInButton, sidebar, says, address } = await launch({
    signedIn: false,
    route: '/run',
  })
  // Marks the root element as soon as a sidebar appears, even for a moment. The mark stays when
  // the sidebar goes, so the later count of 0 covers the whole start. The script takes effect with
  // the next load, hence the reload.
  await page.addInitScript(`
    const look = () => document.querySelector('aside') && document.documentElement.classList.add('saw-sidebar')
    new MutationObserver(look).observe(document, { childList: true, subtree: true })
  `)
  await page.reload()
  await signInButton.waitFor()
  expect(await address()).toBe('#/login')
  expect(await page.locator('.saw-sidebar').count()).toBe(0)

  browser.breakDown()
  await signInButton.click()
  await says('Не удалось открыть окно входа.')
  browser.repair()

  await signInButton.click()
  // The code in the address that was opened must be the one shown in the window.
  await page.getByText((await browser.opened()).searchParams.get('code') ?? 'a code').waitFor()
  await app.service.control('/device', { decision: 'approve' })
  await sidebar.waitFor()
  expect(await address()).toBe('#/')

  const leave = page.getByRole('button', { name: 'Выйти' })
  await page.getByText('выполняется').waitFor()
  await leave.click()
  await says('Сначала заверши или отмени задачи.')
  const { tasks } = (await app.sidecar('/tasks')) as { tasks: { task_id: string; state: string }[] }
  for (const { task_id: id, state } of tasks) {
    // Signing out is refused while tasks are under way, so those running or queued are cancelled
    // first.
    if (['running', 'queued'].includes(state)) await app.sidecar(`/tasks/${id}/cancel`, { method: 'POST' })
  }
  await page.getByText('Очередь свободна').waitFor()
  await leave.click()
  await signInButton.waitFor()
  expect(await page.evaluate('desktop.getToken()')).toBeNull()
})

it('a service without device codes signs in through the sidecar, which is put back when the host refuses', async () => {
  const { app, page, browser, signInButton, sidebar, says, sidecarToken } = await launch({
    signedIn: false,
    scenario: 'empty',
  })
  // With 404 for device codes, the app falls back to the sign-in through a local port.
  await app.service.control('/faults', { path: '/api/auth/device/start', status: 404 })
  const confirm = async () => {
    await signInButton.click()
    const { pathname, searchParams } = await browser.opened()
    await page.getByText('Ждём подтверждения в браузере…').waitFor()
    // Plays the user's part in the browser: approves, and passes on the port named in the opened
    // address.
    await fetch(app.service.origin + pathname, {
      method: 'POST',
      body: new URLSearchParams({
        decision: 'approve',
        desktop_port: searchParams.get('desktop_port') ?? '',
      }),
    })
  }

  // The sidecar checks the token first, then the host.
  await app.service.control('/faults', { path: '/api/auth/me', times: 1 })
  await app.service.control('/faults', { path: '/api/auth/me', times: 1, status: 403 })
  await confirm()
  await says('Не удалось завершить вход.')
  // The sidecar had accepted the token, but gave it up again when the host's check failed.
  expect(await sidecarToken()).toBeNull()

  await confirm()
  await sidebar.waitFor()
  // After the second attempt, both hold the same token.
  expect(await page.evaluate('desktop.getToken()')).toBe(await sidecarToken())
})

it('an expired token makes way for the one that a slow sidecar has renewed', async () => {
  const { app, page, signInButton, address, sidecarToken } = await launch({})
  await expect.poll(sidecarToken).not.toBeNull()

  // Tokens are valid for a day. The sidecar renews its own in time, which the window learns later.
  await app.control('faults', { path: '/auth/refresh', delayMs: 3000 })
  await app.service.control('/set', { clockOffsetMs: 23 * 60 * 60_000 })
  await app.control('session', { renew: true })
  // A first token issued at hour 0 ends at hour 24, the one renewed at hour 23 at hour 47. At hour
  // 25 only the renewed one is valid, and the delay of 3 seconds makes the window wait for it.
  await app.service.control('/set', { clockOffsetMs: 25 * 60 * 60_000 })
  await page.reload()
  // The service tells these figures only to whoever has a valid token.
  await page.getByText('Успешных').waitFor()
  expect([await address(), await signInButton.count()]).toEqual(['#/', 0])
})

it('a token that looks expired opens nothing until the service has confirmed it', async () => {
  const { app, page, browser, signInButton, sidebar, says, sidecarToken } = await launch({})
  // Otherwise the window would give the sidecar its first token after the next one.
  await expect.poll(sidecarToken).not.toBeNull()

  // As if this computer's clock had jumped 30 hours ahead.
  await app.service.control('/set', { clockOffsetMs: -30 * 60 * 60_000 })
  // Issued 30 hours ago by this computer's clock and valid for 24, it seems to have expired 6
  // hours ago. For the service, whose clock is behind, it is new.
  const { token } = (await app.service.control('/token', { life: 24 * 60 * 60 })) as { token: string }
  await page.evaluate((jwt) => window.desktop?.setToken(jwt), token)
  await app.sidecar('/auth/token', { method: 'POST', body: JSON.stringify({ jwt: token }) })
  // With its requests dropped, the service can't confirm the token, so the sign-in page has to
  // appear.
  await app.service.control('/faults', { path: '/api/*', drop: true })
  await page.reload()
  await signInButton.waitFor()
  await says('Сессия истекла.')

  // The service answers again, and the same token now opens the app.
  await fetch(`${app.service.origin}/__control/faults`, { method: 'DELETE' })
  await page.reload()
  await sidebar.waitFor()

  // With both clocks equal, the token has really expired and a new sign-in is needed.
  await app.service.control('/set', { clockOffsetMs: 0 })
  await page.reload()
  await signInButton.click()
  await browser.opened()
  await app.service.control('/device', { decision: 'approve' })
  await sidebar.waitFor()
  // Once the clocks agree, no offset may remain stored.
  expect(await page.evaluate('localStorage.getItem("zv_clock_offset_ms")')).toBeNull()
})
