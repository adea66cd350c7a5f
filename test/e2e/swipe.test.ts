/*
 * Drives the swipe page through one session in a real browser: the first vacancies are decided by
 * button and arrow keys, one decision is undone, then touch events and more keys go on past the
 * first page. The addresses of the decided cards gather in `seen`, which proves that none comes
 * twice. The likes add up to the number on the apply button at the end.
 */
import { expect, it } from 'vitest'
import { openApp } from './harness/openApp'

it('swipes by button, key and finger, takes a decision back, and applies to what was liked', async () => {
  const { page, service } = await openApp({
    route: '/swipe',
    env: { ZELVORA_SIDECAR_SPEED: '0' },
    width: 1280,
  })
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  const card = page.locator('.vacancy-card:not([inert])')
  const link = () => card.getByRole('link').getAttribute('href')
  /** Decides on the current card, and returns its address once the next one is there. */
  async function decide(how: () => Promise<unknown>) {
    const before = await link()
    await how()
    await expect.poll(link).not.toBe(before)
    return before
  }

  await page.getByRole('searchbox', { name: 'Поиск вакансий' }).fill('Аналитик данных')
  await page.keyboard.press('Enter')
  await button('Нравится').waitFor()
  const place = await button('Нравится').boundingBox()
  const seen = [
    await decide(() => button('Нравится').click()),
    await decide(() => page.keyboard.press('ArrowRight')),
    await decide(() => page.keyboard.press('ArrowLeft')),
  ]
  await service.control('/faults', {
    method: 'DELETE',
    path: '/api/vacancies/*',
    times: 1,
    loseAnswer: true,
  })
  await button('Вернуть предыдущую вакансию').click()
  // The argument is evaluated once, before polling. Popping also drops the card from `seen`, so
  // deciding on it again doesn't count as a repeat.
  await expect.poll(link).toBe(seen.pop())

  const touch = (type: string, x: number) =>
    card.dispatchEvent(type, { touches: [{ identifier: 0, clientX: x, clientY: 300 }] })
  const swipe = async () => {
    await touch('touchstart', 300)
    await touch('touchmove', 400)
    await touch('touchend', 400)
  }
  // More than a page, so that others have to come by themselves.
  for (let count = 0; count < 4; count++) seen.push(await decide(swipe))
  for (let count = 0; count < 8; count++) seen.push(await decide(() => page.keyboard.press('ArrowLeft')))
  expect(new Set(seen).size).toBe(seen.length)
  expect(await button('Нравится').boundingBox()).toEqual(place)

  // Six likes: one click, one ArrowRight and four swipes to the right. The one that isn't sent
  // stays on the button.
  await button('Откликнуться на 6 вакансий').click()
  await page.getByText('Отправлено откликов: 5 из 6.').waitFor()
  await button('Откликнуться на 1 вакансию').waitFor()
  await page.getByText('Место в очереди').waitFor()
})
