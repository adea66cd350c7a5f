import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { onServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, HUNG, type RecordedCall } from '../../../../../test/ui/fakeService'
import LoginForm from './LoginForm.vue'

type Answer = Record<string, unknown>
type Answers = Record<string, Answer | ((call: RecordedCall) => Answer | Promise<Answer>)>

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

/** The wizard before a service that gives these answers, by the last part of the path; "ok" where there is none. */
function openWizard(answers: Answers = {}) {
  const calls = fakeService((call) => {
    const answer = answers[call.path.replace('/api/hh/login/', '')]
    return typeof answer === 'function' ? answer(call) : (answer ?? { ok: true })
  })
  const wizard = mount(LoginForm, { attachTo: document.body })
  const settle = () => vi.advanceTimersByTimeAsync(0).then(flushPromises)
  return {
    wizard,
    answers,
    settle,
    /** What was sent, without the polls and cancels. */
    sent: () =>
      calls
        .filter(({ method, path }) => method === 'POST' && !/cancel|qr-check/.test(path))
        .map(({ path, body }) => [path.replace('/api/hh/login/', ''), body]),
    calls,
    async press(text: string) {
      const button = wizard.findAll('button').find((found) => found.text().includes(text))
      if (!button) throw new Error(`no button "${text}" in: ${wizard.text()}`)
      await button.trigger('click')
      await settle()
    },
    async enter(text: string) {
      await wizard.get('input').setValue(text)
      await wizard.get('form').trigger('submit')
      await settle()
    },
  }
}

async function openPassword(answers: Answers) {
  const open = openWizard(answers)
  await open.press('Подключить аккаунт')
  await open.press('Войти с паролем')
  await open.enter('anna@example.com')
  return open
}

async function openProvider(answers: Answers) {
  const open = openWizard({ 'social/start': { ok: true, qr_image: 'aGg=' }, ...answers })
  await open.press('Подключить аккаунт')
  await open.press('VK ID')
  return open
}

it('sends the password as it was typed, empties its field at once and tells the window of the account', async () => {
  const switched = vi.fn()
  const unsubscribe = onServerStateEvent(switched)
  const { wizard, enter, sent } = await openPassword({ password: () => HUNG })
  const field = wizard.get('input').element
  await enter('  secret ')
  expect(sent().at(-1)).toEqual(['password', { password: '  secret ' }])
  expect(field.value).toBe('')
  wizard.unmount()

  const second = await openPassword({ password: { ok: true, session_id: 7, reauth_target_mismatch: true } })
  await second.enter('secret')
  expect(second.wizard.emitted('success')).toEqual([[{ reauthMismatch: 'unverified' }]])
  expect(switched.mock.calls).toEqual([['hh-session-switched']])
  unsubscribe()
})

it('drops what comes after a cancel, and holds the next start back until the cancel has arrived', async () => {
  let answerLate: (answer: Answer) => void = () => {}
  let cancelled: (answer: Answer) => void = () => {}
  const { wizard, answers, enter, press, settle, sent } = await openPassword({
    password: () => new Promise((resolve) => (answerLate = resolve)),
    cancel: () => new Promise((resolve) => (cancelled = resolve)),
  })
  await enter('secret')
  await press('Отмена')
  const before = sent().length
  void wizard.vm.startLogin('anna@example.com')
  await settle()
  expect(sent()).toHaveLength(before)
  answers.cancel = { ok: true }
  cancelled({ ok: true })
  await settle()
  expect(sent().slice(before)).toEqual([
    ['start', { reauth_email: 'anna@example.com' }],
    ['identifier', { login: 'anna@example.com' }],
  ])

  answerLate({ ok: true, session_id: 7 })
  await settle()
  expect(wizard.emitted('success')).toBeUndefined()
  expect(wizard.vm.loginStep).toBe('otp')
})

it('opens the sign-in again before the next address when the service has given it up', async () => {
  const { wizard, answers, press, enter, sent } = openWizard({
    otp: { ok: false, error: 'session_rejected' },
  })
  await press('Подключить аккаунт')
  await press('Код на почту')
  await enter('anna@example.com')
  await enter('1234')
  expect(wizard.text()).toContain('Код на почту')
  expect(wizard.get('input').element.value).toBe('')

  answers.otp = { ok: true }
  await enter('79001234567@example.com')
  expect(sent().slice(-2)).toEqual([
    ['start', { reauth_email: '79001234567@example.com' }],
    ['identifier', { login: '79001234567@example.com' }],
  ])
})

it('signs a linked account in again: by its own address, or by another way when that led to one account too many', async () => {
  const { wizard, answers, enter, settle, sent } = openWizard({
    identifier: { ok: false, error: 'wrong', message: 'Нет такого адреса' },
  })
  void wizard.vm.startLogin('79001234567@example.com', 12)
  await settle()
  expect(sent()[0]).toEqual(['start', { reauth_email: '79001234567@example.com', reauth_session_id: 12 }])
  expect(wizard.get('[role="alert"]').text()).toBe('Нет такого адреса')
  expect(wizard.get('input').element.value).toBe('79001234567@example.com')

  answers.identifier = { ok: true }
  answers.otp = { ok: false, error: 'max_accounts', message: 'Подключено 5 аккаунтов' }
  await wizard.get('form').trigger('submit')
  await settle()
  await enter('1234')
  expect(sent().at(-1)).toEqual(['start', { reauth_session_id: 12 }])
  expect(wizard.text()).toContain('Выбери способ входа')
  expect(wizard.get('[role="alert"]').text()).toBe('Подключено 5 аккаунтов')

  void wizard.vm.startLogin('vk:id1', 12)
  await settle()
  expect(wizard.vm.loginStep).toBe('choose_method')
})

it('shows a captcha while a request waits, and leaves it to the service once the board has changed it', async () => {
  const { wizard, answers, press, enter, settle, sent } = openWizard({
    captcha: ({ method }) => (method === 'GET' ? { has_captcha: true, image_base64: 'aGg=' } : HUNG),
    identifier: () => HUNG,
  })
  await press('Подключить аккаунт')
  await press('Код на почту')
  await enter('anna@example.com')
  await vi.advanceTimersByTimeAsync(2000)
  await enter('12345')
  expect(sent().at(-1)).toEqual(['captcha', { answer: '12345' }])

  // The answer is on its way: that the picture is gone already says nothing.
  answers.captcha = { has_captcha: false }
  await vi.advanceTimersByTimeAsync(2000)
  expect(wizard.vm.loginStep).toBe('captcha_manual')
  wizard.unmount()

  const other = openWizard({ captcha: { has_captcha: true, image_base64: 'aGg=' }, identifier: () => HUNG })
  await other.press('Подключить аккаунт')
  await other.press('Код на почту')
  await other.enter('anna@example.com')
  await vi.advanceTimersByTimeAsync(2000)
  await other.wizard.get('input').setValue('123')
  other.answers.captcha = { has_captcha: false }
  await vi.advanceTimersByTimeAsync(2000)
  expect(other.wizard.text()).toContain('Твой ответ не понадобился')
  await settle()
})

it('goes on asking about a QR code after a refused login, until it was scanned or has aged', async () => {
  const { wizard, answers, enter, calls } = await openProvider({
    'social/login': { ok: false, error: 'wrong_login', message: 'Такой логин не найден' },
  })
  const checks = () => calls.filter(({ path }) => path.endsWith('qr-check')).length
  await enter('nobody')
  expect(wizard.get('[role="alert"]').text()).toBe('Такой логин не найден')
  await vi.advanceTimersByTimeAsync(3000)
  expect(checks()).toBe(1)
  answers['social/qr-check'] = { ok: true, done: true }
  await vi.advanceTimersByTimeAsync(3000)
  expect(wizard.emitted('success')).toEqual([[{}]])
  await vi.advanceTimersByTimeAsync(9000)
  expect(checks()).toBe(2)

  const old = await openProvider({})
  await vi.advanceTimersByTimeAsync(604_000)
  expect(old.wizard.get('[role="alert"]').text()).toContain('QR не подтверждён')
})

it('a code by text message that was asked for before the password went out leads nowhere any more', async () => {
  let answerSms: (answer: Answer) => void = () => {}
  const { wizard, enter, press, settle } = await openProvider({
    'social/login': { ok: true, step: 'social_password' },
    'social/vk-sms': () => new Promise((resolve) => (answerSms = resolve)),
    'social/password': { ok: false, error: 'session_rejected' },
  })
  await enter('anna')
  await press('Получить SMS-код')
  await enter('secret')
  answerSms({ ok: true })
  await settle()
  expect(wizard.vm.loginStep).toBe('choose_method')
})

it.each([
  ['password', {}, 'password', 'Не удалось войти в hh.ru'],
  ['password', { step: 'otp', code_hint: 'Код из письма' }, 'otp', 'Код из письма'],
])('follows an accepted %s without an account: %o leads to "%s"', async (path, answer, step, said) => {
  const { wizard, enter } = await openPassword({ [path]: { ok: true, ...answer } })
  await enter('secret')
  expect(wizard.vm.loginStep).toBe(step)
  expect(wizard.text()).toContain(said)
})

it('offers to move a Telegram profile as long as its message stands', async () => {
  const { wizard, enter, press } = await openPassword({
    password: { ok: false, error: 'account_already_linked', message: 'Уже подключён', transfer_token: 'abc' },
  })
  await enter('secret')
  await press('Перенести данные из Telegram')
  expect(wizard.emitted('transfer')).toEqual([['abc']])
  await press('Подключить аккаунт')
  expect(wizard.text()).not.toContain('Перенести')
})
