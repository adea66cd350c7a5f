/*
 * Tests how hh.ru accounts are connected, switched, renamed and unlinked, mostly as a user with a
 * keyboard would do it. Each test opens an app through openAccounts, which returns helpers bound
 * to its page and service. The service is told through control() to delay or fail a request, and
 * reports the requests it got. A fault has to be set before the action whose request it should
 * meet.
 */
import { expect, it } from 'vitest'
import { until } from '../../scripts/lib/app.mjs'
import { callService, openApp } from './harness/openApp'

async function openAccounts(scenario: string) {
  const app = await openApp({ scenario, route: '/hh-accounts', env: { ZELVORA_SIDECAR_SPEED: '0' } })
  const { page, service } = app
  // A string matches a part of the name, in any case, so a short name can fit several buttons.
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  return {
    app,
    page,
    service,
    button,
    // Finds the row by any text in it, so an address works as well as a given name.
    account: (name: string) => page.getByRole('listitem').filter({ hasText: name }),
    says: (text: string) => page.getByText(text).first().waitFor(),
    /** Starts signing in with a code to this address, by keyboard. */
    async askForCode(address: string) {
      await button('Подключить аккаунт hh.ru').click()
      await button('Код на почту').waitFor()
      // Enter goes to whatever has the focus. The step passes only if the window has put it on the
      // code by mail, and then on the address field, since nothing is clicked here.
      await page.keyboard.press('Enter')
      await page.getByLabel('Электронная почта').waitFor()
      await page.keyboard.type(address)
      await page.keyboard.press('Enter')
    },
    // The path may end in *, to get the requests of several steps together.
    requests: async (path: string) =>
      (await service.control(`/requests?path=${path}`)).requests as { method: string; body: unknown }[],
  }
}

it('connects the first account through a captcha and a wrong code, and celebrates once', async () => {
  const { page, service, button, account, says, askForCode } = await openAccounts('first')
  await page.getByRole('button', { name: 'Пропустить' }).click()
  // Counts canvases added directly to the body, which is how a celebration shows here. Without
  // `subtree`, those deeper in the page don't count. It must be in place before the first account
  // is connected.
  await page.evaluate(`
    window.bursts = 0
    new MutationObserver((changes) => {
      for (const { addedNodes } of changes) for (const node of addedNodes) if (node.nodeName === 'CANVAS') bursts++
    }).observe(document.body, { childList: true })
  `)
  await says('Нет привязанных аккаунтов')
  await askForCode('captcha@example.com')
  await page.getByAltText('captcha').waitFor()
  // The service knows the text of the captcha picture, so the test can type the right answer.
  const { hhLogin: picture } = await service.control('/pictures')
  await page.keyboard.type(picture as string)
  await page.keyboard.press('Enter')

  await page.getByRole('textbox', { name: 'Код подтверждения' }).waitFor()
  await page.keyboard.type('0000')
  await page.keyboard.press('Enter')
  await says('Неверный код.')
  // Typed without clearing the field: after '0000' was refused, the new code has to replace it,
  // not follow it.
  await page.keyboard.type('1234')
  await page.keyboard.press('Enter')
  await says('hh.ru подключён!')
  await account('captcha@example.com').waitFor()

  await button('Подключить ещё один').click()
  await button('Войти с паролем').click()
  await page.keyboard.type('second@example.com')
  await page.keyboard.press('Enter')
  await page.getByPlaceholder('Пароль').waitFor()
  await page.keyboard.type(' secret ')
  await page.keyboard.press('Enter')
  await account('second@example.com').waitFor()
  // Two accounts are connected by now, but only the first one was celebrated.
  expect(await page.evaluate('bursts')).toBe(1)
})

it('a cancelled sign-in stays cancelled, whatever comes late, and the next one gets its own answers', async () => {
  const { page, service, button, account, says, askForCode, requests } = await openAccounts('first')
  await page.getByRole('button', { name: 'Пропустить' }).click()
  // The answer to the first address. Its hint has a word of its own, by which the test would
  // notice it in the second sign-in.
  const late = { ok: true, otp_hint: 'Код отправлен первому' }
  await service.control('/faults', {
    path: '/api/hh/login/identifier',
    times: 1,
    delayMs: 2500,
    status: 200,
    body: late,
  })
  // The cancelling is slow too, so the second sign-in can begin before it is finished.
  await service.control('/faults', { path: '/api/hh/login/cancel', times: 1, delayMs: 400 })

  await askForCode('slow@example.com')
  await says('обычно до минуты')
  await button('Отмена').click()
  await askForCode('second@example.com')
  await says('Отправили письмо на second@example.com')
  // The late answer was due 2.5 seconds after the first address was sent, which is earlier than
  // the end of this wait. Checked sooner, its absence would prove nothing.
  await page.waitForTimeout(2500)
  expect(await page.getByText('первому').count()).toBe(0)
  await page.keyboard.type('1234')
  await page.keyboard.press('Enter')
  await account('second@example.com').waitFor()

  // Counts the steps of both sign-ins and the cancelling together; a step sent twice would make
  // more than six.
  const steps = (await requests('/api/hh/login/*')).filter(({ method }) => method === 'POST')
  expect(steps).toHaveLength(6)
})

it('warns before a switch that ends a run, shows a failed one as it is, and drops what belonged to the account', async () => {
  const { app, page, service, button, account, says } = await openAccounts('accounts')
  // Started at the sidecar directly, so that switching has a run to end and must warn about it.
  const started = await callService(app, '/apply', { query: 'аналитик', target_vacancies: 50 })
  expect(started).toEqual({ ok: true })
  // Gives 1 for the active account and 0 for another. It doesn't wait, so a change has to be
  // polled with until().
  const isActive = (name: string) => account(name).locator('[aria-current="true"]').count()
  const switchTo = async (name: string) => {
    await account(name).getByRole('button', { name: 'Выбрать' }).click()
    await says('Сейчас идёт автоотклик.')
    await button('Переключить').click()
  }
  /** Looks at the resumes on another page, and comes back. */
  const seesResumes = async (text: string) => {
    await page.getByRole('link', { name: 'AI и письма' }).click()
    await page.getByText(text).first().waitFor()
    await page.getByRole('link', { name: 'Аккаунты HH' }).click()
  }
  await seesResumes('Продуктовый аналитик')

  // Limited to PUT, so that requests which only read the sessions don't use up the single fault.
  await service.control('/faults', { path: '/api/hh/sessions/*', method: 'PUT', times: 1, status: 500 })
  await switchTo('vk:id48210377')
  await page.getByRole('alert').waitFor()
  expect(await isActive('Основной')).toBe(1)
  // After the failed switch the former account is still active, and its resumes are still there.
  await seesResumes('Продуктовый аналитик')

  await switchTo('vk:id48210377')
  await until(async () => (await isActive('vk:id48210377')) === 1, 'the other account')
  // This account has no resumes. Those of the former account would still show if the switch had
  // not dropped them.
  await seesResumes('На HH.RU не найдено резюме')

  // Switching accounts has ended the run, so the user can switch back.
  await account('Основной').getByRole('button', { name: 'Выбрать' }).click()
  await until(async () => (await isActive('Основной')) === 1, 'the first account')
})

it('bears mistypes, Enter and double clicks', async () => {
  const { page, button, account } = await openAccounts('accounts')
  const isActive = (name: string) => account(name).locator('[aria-current="true"]').count()
  // The second click of the pair must not close the window again or choose something in it.
  await button('Подключить аккаунт hh.ru').dblclick()
  await button('Код на телефон').click()
  // Backspace takes back the x and not the 3 before it, so the digits are 9161234567.
  for (const key of [...'916123x', 'Backspace', ...'4567']) await page.keyboard.press(key)
  expect(await page.getByLabel('Номер телефона').inputValue()).toBe('(916) 123-45-67')
  // Two steps left from the end put the cursor before 67, behind a hyphen. Backspace has to reach
  // over the hyphen and remove the 5, and the 0 takes its place: 45-67 becomes 40-67.
  for (const key of ['ArrowLeft', 'ArrowLeft', 'Backspace', '0']) await page.keyboard.press(key)
  expect(await page.getByLabel('Номер телефона').inputValue()).toBe('(916) 123-40-67')

  await account('Основной').getByRole('button', { name: 'Переименовать аккаунт' }).click()
  // Typed straight away, so the field must have the focus and the old name must give way to the
  // new one.
  await page.keyboard.type('Первый')
  await page.keyboard.press('Enter')
  await page.getByText('Первый', { exact: true }).waitFor()
  expect(await page.getByLabel('Название аккаунта').count()).toBe(0)

  await account('Аналитика').getByRole('button', { name: 'Переименовать аккаунт' }).click()
  await button('Сохранить').dblclick()
  // The second click may land on the dialog that the first one opens, and must neither confirm nor
  // close it.
  await account('Первый').getByRole('button', { name: 'Отвязать' }).dblclick()
  await page.getByRole('alertdialog').waitFor()
  // Gives a second dialog or an unlinking the time to appear, as the next check is for their
  // absence.
  await page.waitForTimeout(300)
  expect([await page.getByRole('alertdialog').count(), await isActive('Первый')]).toEqual([1, 1])
})
