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
      <textarea></textarea>
      <div id="list"><button id="option">Сочи</button></div>
      <button id="remove">Убрать</button> <button id="next" data-repeats="clicks">Дальше</button>`
    const log: string[] = []
    const on = (selector: string, name: string, act: (event: Event) => void) =>
      document.querySelector(selector)?.addEventListener(name, act)
    on('#ask', 'click', () => {
      log.push('ask')
      document.querySelector<HTMLElement>('#answer')?.focus()
    })
    on('#answer', 'click', () => log.push('answer'))
    on('#list', 'pointerdown', (event) => event.preventDefault())
    on('#option', 'click', () => log.push('pick'))
    on('#next', 'click', () => log.push('next'))
    const remove = document.querySelector<HTMLButtonElement>('#remove')!
    let inVain = 0
    on('#remove', 'click', () => {
      log.push('remove')
      remove.disabled = true
    })
    // Works until it has been pressed twice more.
    on('body', 'pointerup', () => {
      if (remove.disabled && ++inVain === 2) remove.disabled = false
    })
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

  // No `mousedown` tells of a press on the list, so that the field keeps the focus.
  await query.dblclick()
  await page.locator('#option').click()
  expect(await done()).toEqual(['pick'])

  const pressFourTimes = async (selector: string) => {
    await page.locator(selector).hover()
    // The browser counts up to three, and then begins anew.
    for (const clickCount of [1, 2, 3, 1]) {
      await page.mouse.down({ clickCount })
      await page.mouse.up({ clickCount })
    }
  }
  await pressFourTimes('#remove')
  expect(await done()).toEqual(['remove'])
  await pressFourTimes('#next')
  expect(await done()).toEqual(['next', 'next', 'next', 'next'])
  await page.locator('#next').focus()
  await hold('Enter')
  expect(await done()).toEqual(['next'])

  // Slow clicks, which aren't counted, on a button that is off during the second one.
  const ask = page.locator('#ask')
  await ask.hover()
  for (const isOff of [false, true, false]) {
    await ask.evaluate((button, off) => (button.ariaDisabled = String(off)), isOff)
    await page.mouse.down()
    await page.mouse.up()
  }
  expect(await done()).toEqual(['ask', 'ask'])

  const text = page.locator('textarea')
  await text.focus()
  await hold('Enter')
  await hold('Space')
  expect(await text.inputValue()).toBe('\n\n\n\n    ')
})
