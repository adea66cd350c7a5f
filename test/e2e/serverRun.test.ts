/*
 * Tests runs that the service carries out, as the launch page shows them. The helper opens the
 * page and returns short forms for pressing, waiting for a text and moving the service's clock.
 * One test answers a captcha and waits for the end, the other loses or refuses answers and counts
 * the requests that arrived.
 */
import { expect, it } from 'vitest'
import { callService, openApp } from './harness/openApp'

async function openLaunch(scenario: string) {
  const app = await openApp({ scenario, route: '/platform', env: { ZELVORA_SIDECAR_SPEED: '0' } })
  const { page, service } = app
  return {
    app,
    page,
    service,
    button: (name: string | RegExp) => page.getByRole('button', { name, exact: true }),
    // A text may appear in several places, and waiting for more than one match would fail, so the
    // first is taken.
    says: (text: string | RegExp) => page.getByText(text).first().waitFor(),
    skip: (minutes: number) => service.control('/set', { clockOffsetMs: minutes * 60_000 }),
  }
}

it('takes the answer to a captcha from the keyboard, celebrates the end once, and sums the run up', async () => {
  const { page, service, says, skip } = await openLaunch('server-captcha')
  // Must be in place before the run ends, or the burst would be missed. Only a canvas added
  // directly to the body counts.
  await page.evaluate(`
    window.bursts = 0
    new MutationObserver((changes) => {
      for (const { addedNodes } of changes) for (const node of addedNodes) if (node.nodeName === 'CANVAS') bursts++
    }).observe(document.body, { childList: true })
  `)
  // The field has the focus each time a picture appears.
  const answer = async (text: string) => {
    // Typing goes to whatever has the focus, so the field must both have it and be the right one.
    await page.locator('input:focus').and(page.getByLabel('Символы с картинки')).waitFor()
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
  await answer('wrong')
  await says('HH не принял ответ — введите символы с новой картинки.')
  // The solution is fetched only after the message about a new picture, as the earlier one would
  // no longer fit.
  await answer(((await service.control('/pictures')) as { run: string }).run)
  await says(/^Автоотклик \d+%/)
  await skip(3)
  await says('План откликов выполнен')
  expect(await page.evaluate('bursts')).toBe(1)
})

it('starts a saved query once though the answer is lost, stops it, and follows the next run', async () => {
  const { app, page, service, button, says } = await openLaunch('default')
  await service.control('/faults', { method: 'POST', path: '/api/radars/*', times: 1, loseAnswer: true })
  await button(/^Аналитик удалённо/).click()
  // Two quick clicks and a lost answer must still lead to a single request, which is counted
  // below.
  await button('Запустить').dblclick()
  await says('В очереди')
  expect(
    ((await service.control('/requests?path=/api/radars/3/run')) as { requests: [] }).requests,
  ).toHaveLength(1)

  await service.control('/faults', { method: 'POST', path: '/api/apply/cancel', times: 1, status: 500 })
  // The label depends on how far the run has got, so both are accepted.
  await button(/^(Отменить|Остановить)$/).click()
  await says('Не удалось остановить — попробуй ещё раз.')
  await button(/^(Отменить|Остановить)$/).click()
  await says('Остановлен пользователем')

  await button(/^Продукт, Питер/).click()
  await button('Запустить').click()
  await says('В очереди')
  expect(await callService(app, '/apply/status')).toMatchObject({ state: 'queued' })
  await page.reload()
  // The run may have left the queue during the reload, so its progress counts as well.
  await says(/^(В очереди|Автоотклик \d+%)/)
})
