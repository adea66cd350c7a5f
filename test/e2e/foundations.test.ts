/*
 * Checks how the frame of the application copes with lost connections, missing or broken scripts,
 * unsaved changes and small windows. All tests share one application and one page, so each has to
 * undo its faults, replaced files, window size and unsaved input before the next begins. `files`
 * is consulted at every script request, so a test changes it and then loads the page or retries.
 * `open` gives most tests a fresh load at a known address.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { launchApp } from '../../scripts/lib/app.mjs'
import type { App } from './harness/openApp'

let app: App
let page: Page
/** Script files that are missing or replaced, by the beginning of their name. */
const files = new Map<string, 'missing' | { code: string }>()

beforeAll(async () => {
  app = await launchApp({ env: { ZELVORA_SIDECAR_SPEED: '0' } })
  page = app.page
  // Takes effect when the page loads next.
  await page.route(/\.js$/, async (route) => {
    const name = route.request().url().split('/').at(-1) ?? ''
    // A request for "LocalRunPage-x.js" matches the key "LocalRunPage". Without a match `fate` is
    // undefined, and the request goes on as usual.
    const [, fate] = [...files].find(([start]) => name.startsWith(start)) ?? []
    if (fate === 'missing') await route.abort()
    else if (fate) await route.fulfill({ contentType: 'text/javascript', body: fate.code })
    else await route.fallback()
  })
}, 120_000)
afterAll(() => app.close())

const open = async (address: string) => {
  // `replaceState` fires no `hashchange`, so the running page doesn't navigate by itself. The
  // reload then starts it at the new address.
  await page.evaluate((hash) => history.replaceState(null, '', hash), `#${address}`)
  await page.reload()
}
const address = () => page.evaluate<string>('location.hash')
/**
 * The match is exact because "Сохранить" would otherwise also find "Сохранить и уйти". `link`
 * matches parts of names, too.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const link = (name: string) => page.getByRole('link', { name })
const says = (text: string) => page.getByText(text).first().waitFor()
/**
 * Also succeeds at once if the text isn't there at all, so it only means something after the text
 * has been seen.
 */
const gone = (text: string) => page.getByText(text).first().waitFor({ state: 'hidden' })
/**
 * A rule stays in force until it is deleted, unless its `times` limits it.
 */
const fault = (rule: object) => app.service.control('/faults', rule)

it('says once that the network, or the service, is away, and goes on when it is back', async () => {
  await open('/account/profile')
  await link('Аккаунты HH').waitFor()
  await page.context().setOffline(true)
  await link('Аккаунты HH').click()
  await says('Нет соединения с интернетом. Проверь подключение')
  await page.getByRole('alert').first().waitFor()
  // `count` doesn't wait, hence the wait for the first alert before it. A second alert would
  // announce the same failure twice.
  expect(await page.getByRole('alert').count()).toBe(1)
  // The banner slides in between the tabs and the title, whose line is higher than its letters.
  const parts = [
    page.getByRole('navigation', { name: 'Разделы: Кабинет' }),
    page.locator('.banner'),
    page.getByRole('heading', { level: 1 }),
  ]
  await expect
    .poll(async () => {
      const [tabs, banner, title] = await Promise.all(parts.map((part) => part.boundingBox()))
      // The 4 pixels allow for the title's line height: a banner that ends at 120 passes if the
      // title's box begins at 116 or below.
      return banner!.y >= tabs!.y + tabs!.height && banner!.y + banner!.height <= title!.y + 4
    })
    .toBe(true)
  await page.context().setOffline(false)
  await says('Соединение восстановлено')
  await gone('Не удалось загрузить аккаунты')

  await fault({ path: '/api/*', status: 503 })
  await link('Автоматизация').click()
  await says('Обновляем ядро Zelvora.')
  // This request comes from the test's own process, so the page's offline state doesn't affect it.
  await fetch(`${app.service.origin}/__control/faults`, { method: 'DELETE' })
  // The window checks the service again as soon as the network returns.
  await page.context().setOffline(true)
  await page.context().setOffline(false)
  await gone('Обновляем ядро Zelvora.')
  await button('Всегда').waitFor()
})

it.each([
  ['a proxy that asks for a sign-in of its own', { status: 401, path: '/api/*' }, 'Нет связи с сервером'],
  ['a server that restarts', { status: 502, path: '/api/notifications' }, 'Ошибка сервера (502)'],
])('a page loads again by itself after the HTML of %s', async (_, rule, message) => {
  await open('/account/profile')
  await link('Автоматизация').waitFor()
  // Set only after the first page has loaded, so that just the next one meets the HTML.
  await fault({ ...rule, page: '<h1>Proxy</h1>' })
  await link('Автоматизация').click()
  await says(message)
  await fetch(`${app.service.origin}/__control/faults`, { method: 'DELETE' })
  // Nothing is clicked after the fault is gone, so the page has to recover on its own.
  await button('Всегда').waitFor()
})

it('keeps unsaved settings through a refusal, a page that does not load, and the way back', async () => {
  await open('/account/profile')
  const name = page.getByLabel('Имя')
  const before = await name.inputValue()
  await name.fill('Анна')
  await button('Сохранить').waitFor()
  // Typing the old value back counts as no change, so the button has to disappear again.
  await name.fill(before)
  await button('Сохранить').waitFor({ state: 'hidden' })

  await name.fill('Анна')
  // Only the first attempt is refused. "Сохранить и уйти" further down has to get through.
  await fault({ path: '/api/settings', method: 'PUT', status: 400, times: 1, body: { detail: 'Не то имя' } })
  await button('Сохранить').press('Enter')
  await says('Не то имя')

  await button('Выйти').press('Enter')
  await button('Остаться').press('Enter')
  // Closing the dialog has to return the focus to the button that opened it. This is polled
  // because the focus may move a moment later.
  const hasKeyboard = () => button('Выйти').evaluate((element) => element === document.activeElement)
  await expect.poll(hasKeyboard).toBe(true)

  files.set('LocalRunPage', 'missing')
  await link('Запуск').press('Enter')
  await button('Остаться').press('Enter')
  expect(await address()).toBe('#/account/profile')
  await link('Запуск').press('Enter')
  await button('Уйти без сохранения').press('Enter')
  await says('Не удалось открыть раздел')
  // Leaving was confirmed, but the new page never came. Escape leads back to the form, which must
  // still hold the typed name.
  await page.keyboard.press('Escape')
  expect(await name.inputValue()).toBe('Анна')

  await link('Запуск').press('Enter')
  await button('Сохранить и уйти').press('Enter')
  await button('Повторить загрузку').press('Enter')
  // The button is enabled again once the second attempt has failed. Without this wait, `files`
  // could be cleared while that attempt is still running, and it might succeed.
  await button('Повторить загрузку').and(page.locator(':enabled')).waitFor()
  expect(await address()).toBe('#/account/profile')
  files.clear()
  await button('Повторить загрузку').press('Enter')
  await says('Выбери площадку')
  await link('Кабинет').click()
  await page.getByRole('link', { name: 'Профиль', exact: true }).click()
  // This value comes from the save before leaving, as the form has been left in the meantime.
  expect(await name.inputValue()).toBe('Анна')
})

it('a small window keeps the whole sidebar within reach, and Tab in it does not scroll the page', async () => {
  const size = page.viewportSize() ?? { width: 1280, height: 840 }
  await page.setViewportSize({ width: 768, height: 600 })
  await open('/account/profile')
  const name = page.getByLabel('Имя')
  const before = await name.inputValue()
  // An unsaved change brings up the save button, whose place is measured next.
  await name.fill('Ася')
  const save = await button('Сохранить').boundingBox()
  const leave = await button('Выйти').boundingBox()
  // 600 is the height of the window, so the last button of the sidebar must end within it.
  expect(leave!.y + leave!.height).toBeLessThanOrEqual(600)
  expect(save!.x).toBeGreaterThan(leave!.x + leave!.width)

  const pressTab = async () => {
    // `preventScroll` keeps the focus call itself from scrolling, so a position other than 150 is
    // the work of Tab.
    await page.evaluate("scrollTo(0, 150); document.querySelector('aside a').focus({ preventScroll: true })")
    for (let i = 0; i < 5; i++) await page.keyboard.press('Tab')
    return page.evaluate('scrollY')
  }
  // Shortly after it has opened, a page scrolls to its top.
  await expect.poll(pressTab).toBe(150)
  // Leaves no unsaved change behind that could hold up the following tests.
  await name.fill(before)
  await page.setViewportSize(size)
})

it('takes keyboard users past the sidebar, and keeps the current tab in sight in a narrow window', async () => {
  const size = page.viewportSize() ?? { width: 1280, height: 840 }
  await page.setViewportSize({ width: 640, height: 420 })
  await open('/achievements')
  const tab = link('Достижения')
  await tab.waitFor()
  // The tab has to begin at least 100 pixels before the right edge, so that more than a sliver of
  // it shows.
  expect((await tab.boundingBox())!.x).toBeLessThan(640 - 100)

  await open('/account/profile')
  await page.getByLabel('Имя').waitFor()
  // The first Tab reaches the control that skips the sidebar, Enter uses it, and the next Tab must
  // land in the first field.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Tab')
  expect(await page.getByLabel('Имя').evaluate((field) => field === document.activeElement)).toBe(true)
  await page.setViewportSize(size)
})

it('squeezes no text into a column of letters when a small window is enlarged', async () => {
  const size = page.viewportSize() ?? { width: 1280, height: 840 }
  // A window of 800 pixels at 150 %.
  await page.setViewportSize({ width: 533, height: 400 })
  // Each text shows that the page has drawn its content. Measuring earlier could find nothing to
  // complain about.
  const filled = {
    '/': 'Сессия активна',
    '/applications': 'Отклик',
    '/funnel': 'Интервью',
    '/networking': 'К отправке',
  }
  for (const [path, text] of Object.entries(filled)) {
    await open(path)
    await page.getByText(text, { exact: true }).first().waitFor()
    const squeezed = await page.locator('main :is(a, p, span, h1, h2, h3, label)').evaluateAll((parts) =>
      parts
        .filter((part) => part.children.length === 0 && part.textContent.trim().length > 8)
        .filter((part) => !part.closest('.unseen'))
        .filter((part) => {
          const { width, height } = part.getBoundingClientRect()
          // A text 10 wide and 60 high is reported, as 60 > 40, but one 100 wide is not. Elements
          // without a box measure 0 by 0 and pass.
          return height > 4 * width
        })
        .map((part) => part.textContent),
    )
    // The path stands on both sides so that a failure names the page.
    expect({ path, squeezed }).toEqual({ path, squeezed: [] })
  }
  await page.setViewportSize(size)
})

it('a page that breaks while it is drawn leaves the frame alive', async () => {
  // The bundler has chosen the name of the page's export, so export it under every possible one.
  const names = ['default', ...'abcdefghijklmnopqrstuvwxyz'].map((name) => `page as ${name}`)
  // The module loads without trouble and throws only when it is drawn, unlike a missing file.
  files.set('LocalRunPage', {
    code: `const page = { render() { throw new Error('broken') } }; export { ${names.join()} }`,
  })
  await open('/run')
  await says('Не удалось показать раздел')
  files.clear()
  await link('Главная').click()
  await says('Готов откликаться')
})

// Has to stay the last test: the hanging settings request and the stored language are never reset.
it('starts in English once all of it is there, or in Russian until the window closes', async () => {
  // Without this, the service's answer would set the language, too.
  await fault({ path: '/api/settings', hang: true })
  await page.evaluate('localStorage.setItem("zelvora_interface_language", "en")')
  files.set('part-3', 'missing')
  await page.reload()
  await says('English could not be loaded.')
  await button('Продолжить на русском').click()
  await says('Готов откликаться')
  // Russian was chosen for that window only. The stored language is still English, so the reload
  // tries it again.
  await page.reload()
  await says('English could not be loaded.')
  files.clear()
  await button('Retry').click()
  await says('Ready to apply')
})
