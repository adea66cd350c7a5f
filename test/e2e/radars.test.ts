/*
 * Creates a scheduled search through the form, moves the service's clock past its minute and waits
 * for the result; a second test moves a search between accounts. The schedule is worked out from
 * real time in a zone far from UTC, so a mix-up of the zones would show as a wrong hour or day.
 */
import { expect, it } from 'vitest'
import { until } from '../../scripts/lib/app.mjs'
import { openApp } from './harness/openApp'
import { pasteInto } from './harness/pasteInto'

it('runs a saved search at its minute, by the computer’s clock, and reports what came of it', async () => {
  // The sign in `Etc` names is reversed: `Etc/GMT-14` is 14 hours ahead of UTC.
  const { page, service } = await openApp({ scenario: 'empty', route: '/radars', env: { TZ: 'Etc/GMT-14' } })
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const radar = page.getByRole('article', { name: 'бухгалтер' })
  // A whole minute, 90 to 91 minutes ahead. At 10:00:20 UTC the sum is 690.33 minutes, which
  // rounds up to 691, or 11:31. The lead leaves time to fill in the form.
  const slot = Math.ceil(Date.now() / 60_000 + 90) * 60_000
  // Shifted by the zone's 14 hours, so that the UTC getters give local time: 11:31 UTC reads as
  // 01:31 on the next day.
  const local = new Date(slot + 14 * 60 * 60_000)
  const day = ['Вс', 'Пн', 'Вт', 'Ср', 'Чт', 'Пт', 'Сб'][local.getUTCDay()] ?? ''

  await page.getByLabel('Поисковый запрос').fill('бухгалтер')
  await button('Автоотклик').click()
  await page.getByLabel('Час').fill(String(local.getUTCHours()))
  await page.getByLabel('Минута').fill(String(local.getUTCMinutes()))
  await button(day).click()
  const filters = page.getByRole('button', { name: /^Фильтры запуска/ })
  await filters.click()
  // A range is not a valid salary. It is entered and then hidden by closing the section.
  await page.getByLabel('Зарплата от').fill('80000-90000')
  await filters.click()
  // What is wrong in a closed section opens it. Enter, since a click would make Playwright scroll: the form then grows,
  // and its button moves away from under the pointer.
  await button('Создать запуск').press('Enter')
  // Between two steps of the arrows.
  await page.getByLabel('Зарплата от').fill('87 500')
  const words = Array.from({ length: 60 }, (_, number) => `стажёр${number}`)
  await pasteInto(page, 'Исключить слова', words.join('\n'))
  await page.getByText('здесь не больше 500 символов').waitFor()
  // The field keeps whole words up to its limit. Ten words of 7 letters, 41 of 8 and 50 separators
  // of 2 make 498 characters; the next word would make 508.
  expect(await page.getByLabel('Исключить слова').inputValue()).toBe(words.slice(0, 51).join(', '))
  await filters.click()
  await button('Создать запуск').press('Enter')
  await radar.getByText(local.toISOString().slice(11, 16)).waitFor()
  await radar.getByRole('button', { name: 'Изменить' }).click()
  expect(await button(day).getAttribute('aria-pressed')).toBe('true')

  // The offset is worked out anew from the real time at each call, so the time already spent in
  // the test does not add up.
  const setClock = (time: number) => service.control('/set', { clockOffsetMs: time - Date.now() })
  // One minute early the search must still be waiting; one second after its slot it must be in the
  // queue. Each reload makes the page ask again.
  await setClock(slot - 60_000)
  await page.reload()
  await radar.getByText('Запустить сейчас').waitFor()
  await setClock(slot + 1000)
  await page.reload()
  await page.getByText('Запуск аккаунта в очереди').waitFor()
  await setClock(slot + 10 * 60_000)
  await radar.getByText(/Принёс \d+/).waitFor()
})

it('moves a saved search over from another HH account', async () => {
  const { page } = await openApp({ scenario: 'accounts', route: '/radars' })
  await page.getByRole('button', { name: 'Показать запуски' }).last().click()
  await page.getByRole('button', { name: 'Перенести сюда' }).first().click()
  const moved = page.getByRole('article', { name: 'Системный аналитик' })
  await moved.getByText('Без расписания — запускай вручную').waitFor()
  // The move takes the search off the other account's list, which leaves one button.
  await until(async () => (await page.getByText('Перенести сюда').count()) === 1, 'the shorter list')
})
