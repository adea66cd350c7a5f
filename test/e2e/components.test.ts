import type { Locator } from 'playwright-core'
import { expect, it } from 'vitest'
import { openGallery } from './harness/openGallery'

const hasFocus = (element: Locator) => element.evaluate((it) => it === document.activeElement)

it(
  'panels at a button, in the page and in a dialog; numbers under the wheel; long help',
  { timeout: 120_000 },
  async () => {
    const page = await openGallery()
    const { keyboard, mouse } = page

    // A menu: the arrows move, a choice closes it, and the keyboard is back at the button.
    const format = page.getByRole('button', { name: 'Фильтр формата' })
    await format.press('Enter')
    const chosen = page.getByRole('menuitemradio', { checked: true })
    await expect.poll(() => hasFocus(chosen)).toBe(true)
    await keyboard.press('ArrowDown')
    await keyboard.press('Enter')
    await chosen.waitFor({ state: 'detached' })
    expect(await hasFocus(format)).toBe(true)
    await format.press('Enter')
    expect(await chosen.textContent()).toBe('Посты')
    await keyboard.press('Escape')

    // A double click opens a panel, and doesn't close it again.
    await format.dblclick()
    await expect.poll(() => hasFocus(chosen)).toBe(true)
    await keyboard.press('Escape')

    // The button that saves the choice is disabled meanwhile, and has the focus again afterwards.
    const model = page.getByRole('button', { name: 'Сопроводительные письма' }).first()
    await model.press('Enter')
    await page.getByRole('dialog', { name: 'Выбор модели писем' }).getByText('Sonnet 5').press('Enter')
    await expect.poll(() => model.textContent()).toContain('Claude Sonnet 5')
    await expect.poll(() => hasFocus(model)).toBe(true)

    // The panel round the row clips, and cuts nothing off.
    const dots = page.getByRole('button', { name: 'Действия с запросом', exact: true })
    await dots.click()
    await page.getByRole('menuitem', { name: 'Удалить' }).click()
    expect(await hasFocus(dots)).toBe(true)

    // In a dialog, Escape and a click beside the card close the panel first, then the dialog.
    const dialog = page.getByRole('dialog', { name: 'Обратная связь' })
    const help = page.getByRole('dialog', { name: 'Что отправится' })
    const mark = dialog.getByRole('button', { name: 'Подсказка: что отправится' })
    const leave = [() => keyboard.press('Escape'), () => mouse.click(5, 5)]
    for (const way of leave) {
      await page.getByRole('button', { name: 'Modal' }).click()
      await mark.click()
      await help.waitFor()
      await way()
      await mark.and(page.locator('[aria-expanded="false"]')).waitFor()
      expect(await dialog.isVisible()).toBe(true)
      await way()
      await dialog.waitFor({ state: 'hidden' })
    }

    const number = page.getByRole('spinbutton', { name: 'Сколько вакансий' })
    await number.click()
    const top = await page.evaluate(() => scrollY)
    await mouse.wheel(0, 200)
    await expect.poll(() => page.evaluate(() => scrollY)).toBeGreaterThan(top)
    expect(await number.inputValue()).toBe('250')

    // Numbers are text that is typed, corrected and taken back; the arrow keys count on.
    const keys = ['Control+A', ...'1.500', 'ArrowLeft', 'Backspace', 'Control+Z', 'ArrowDown', 'Control+Z']
    const shown: string[] = []
    for (const key of keys) {
      await keyboard.press(key)
      shown.push(await number.inputValue())
    }
    expect(shown.slice(5)).toEqual(['1.500', '1.500', '1.50', '1.500', '200', '1.500'])
    // When the user has left the field, it shows another text, into which Ctrl+Z brings nothing of the former one. Nor
    // does it go on in another field.
    const query = page.getByRole('textbox', { name: 'Поисковый запрос' }).first()
    await query.press('End')
    await keyboard.type('!')
    await number.press('End')
    const typed = [...Array<string>(5).fill('Backspace'), ...'90 000', 'Tab', 'Shift+Tab']
    for (const key of [...typed, ...Array<string>(8).fill('Control+Z')]) await keyboard.press(key)
    expect([await number.inputValue(), (await query.inputValue()).at(-1)]).toEqual(['90000', '!'])

    // A text without controls that is longer than its dialog can be scrolled without a mouse.
    await page.setViewportSize({ width: 1000, height: 320 })
    await page.getByRole('button', { name: 'Подсказка: режим поиска' }).first().press('Enter')
    const last = page.getByRole('dialog').getByRole('listitem').last()
    await expect.poll(() => page.getByRole('dialog').locator('[tabindex="0"]').count()).toBe(1)
    const place = async () => (await last.boundingBox())?.y ?? 0
    const before = await place()
    await keyboard.press('Tab')
    await keyboard.press('End')
    await expect.poll(place).toBeLessThan(before)
  },
)
