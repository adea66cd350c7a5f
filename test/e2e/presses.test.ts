import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { openGallery } from './harness/openGallery'

/** Controls that do what pages do, and a log of what was done. Only a browser sends all events of a press. */
async function showControls(page: Page) {
  await page.evaluate(() => {
    document.body.innerHTML = `
      <ul><li><label><input type="checkbox"> Первая</label></li><li><label><input type="checkbox"> Вторая</label></li></ul>
      <button id="ask">Удалить</button> <button id="answer">Подтвердить</button>
      <form><input id="query" value="продуктовый аналитик"><button>Найти</button></form>
      <textarea></textarea>`
    const log: string[] = []
    const on = (selector: string, name: string, act: (event: Event) => void) =>
      document.querySelector(selector)?.addEventListener(name, act)
    on('#ask', 'click', () => {
      log.push('ask')
      document.querySelector<HTMLElement>('#answer')?.focus()
    })
    on('#answer', 'click', () => log.push('answer'))
    on('form', 'submit', (event) => {
      event.preventDefault()
      log.push('submit')
    })
    Object.assign(window, { log })
  })
  return () => page.evaluate(() => (window as unknown as { log: string[] }).log.splice(0))
}

it('lets one press do one thing, and loses none that was meant', async () => {
  const page = await openGallery()
  const { keyboard } = page
  const done = await showControls(page)
  const hold = async (key: string) => {
    // Playwright repeats a key that is already down.
    for (let times = 0; times < 4; times++) await keyboard.down(key)
    await keyboard.up(key)
  }

  // A label passes its click on to the check box. Ticks that follow each other quickly all count.
  const [first, second] = [page.getByText('Первая'), page.getByText('Вторая')]
  await first.click()
  await second.click()
  expect(await page.getByRole('checkbox', { checked: true }).count()).toBe(2)
  await first.dblclick()
  expect(await page.getByRole('checkbox', { checked: true }).count()).toBe(1)

  for (const key of ['Enter', 'Space']) {
    await page.locator('#ask').focus()
    await hold(key)
    expect(await done()).toEqual(['ask'])
    await keyboard.press(key)
    expect(await done()).toEqual(['answer'])
  }

  const query = page.locator('#query')
  await query.focus()
  await hold('Enter')
  expect(await done()).toEqual(['submit'])
  await query.dblclick({ position: { x: 10, y: 8 } })
  expect(await page.evaluate(() => getSelection()?.toString().trim())).toBe('продуктовый')
  await query.click({ clickCount: 3 })
  expect(await page.evaluate(() => getSelection()?.toString())).toBe('продуктовый аналитик')

  const text = page.locator('textarea')
  await text.focus()
  await hold('Enter')
  await hold('Space')
  expect(await text.inputValue()).toBe('\n\n\n\n    ')
})
