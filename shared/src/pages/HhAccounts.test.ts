/*
 * Mounts the page of linked HH accounts and checks loading, sign-in, switching, renaming and
 * unlinking, above all when an answer fails, is lost or comes late. `answer` looks for a function
 * in `special` and otherwise returns `items` for the list and a plain success for the rest. It
 * does not change `items`, so a test sets the list that the server should have before the step
 * that makes the page read it. Most sign-ins are played by emitting the events of LoginForm; one
 * goes through its real form.
 */
import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { createApi, type HhSession } from '@shared/api'
import LoginForm from '@shared/components/account/hh/LoginForm.vue'
import { onServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, HUNG, json, type RecordedCall } from '../../../test/ui/fakeService'
import HhAccounts from './HhAccounts.vue'

/**
 * vi.mock is moved above the imports, and so its factory can use this function only if it is
 * created in vi.hoisted.
 */
const confetti = vi.hoisted(() => vi.fn())
vi.mock('@shared/lib/confettiBurst', () => ({ confettiBurst: confetti }))

const MAIN = { id: 1, label: 'Основной', hh_email: 'anna@example.com', is_active: true, is_valid: true }
/**
 * Without a label the account is shown by its login, formatted as a phone number: +7 (999)
 * 123-45-67. The tests recognise its row by that.
 */
const SPARE = { id: 2, label: '', hh_email: '79991234567', is_active: false, is_valid: true }

let items: HhSession[]
/** Takes the place of an answer. */
let special: Record<string, () => Response | object | Promise<Response | object>>

beforeEach(() => {
  items = [MAIN, SPARE]
  special = {}
  createApi(() => 'Bearer token')
})
afterEach(() => createApi(() => ''))

function answer({ method, path }: RecordedCall) {
  // Keys have the method and the path without /api, as in 'PUT /hh/sessions/2/activate'.
  const own = special[`${method} ${path.replace('/api', '')}`]
  if (own) return own()
  if (path === '/api/hh/sessions') return { items }
  return { ok: true }
}

async function openPage() {
  fakeService(answer)
  const routes = [{ path: '/:page(.*)', component: { render: () => null } }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  const page = mount(HhAccounts, { attachTo: document.body, global: { plugins: [router] } })
  await flushPromises()
  return {
    page,
    router,
    /** Presses the last button of that name: a dialog's comes after the page's. */
    async press(name: string) {
      const found = [...document.querySelectorAll('button')].filter(
        (button) => (button.getAttribute('aria-label') ?? button.textContent.trim()) === name,
      )
      if (!found.length) throw new Error(`no button "${name}" in: ${document.body.textContent}`)
      found.at(-1)?.click()
      await flushPromises()
    },
    async signIn(result: object = {}) {
      // Stands for a finished sign-in without filling in the form; `result` is what the form would
      // pass on.
      page.getComponent(LoginForm).vm.$emit('success', result)
      await flushPromises()
    },
  }
}

it('says that the list did not load, and takes no later account for the first one', async () => {
  special['GET /hh/sessions'] = () => json({ detail: 'Сервис отдыхает' }, 500)
  const { page, press, signIn } = await openPage()
  expect(page.text()).toContain('Сервис отдыхает')
  expect(page.text()).not.toContain('Нет привязанных аккаунтов')

  special = {}
  // The failed load left it unknown whether there were accounts before. The list now has two, so
  // this sign-in must not count as the first.
  await signIn()
  expect(page.text()).toContain('Основной')
  expect(confetti).not.toHaveBeenCalled()
  // The press is itself a check: it throws if the button is not there.
  await press('Подключить аккаунт hh.ru')
})

it('celebrates the first account once, also when its list loads late, and until the last one is unlinked', async () => {
  items = []
  const { page, press, signIn } = await openPage()
  // The server has the account, but the list fails right after the sign-in. The celebration has to
  // wait for the retry and then happen once.
  items = [MAIN]
  special['GET /hh/sessions'] = () => json({ detail: 'Сервис отдыхает' }, 500)
  await signIn()
  expect(page.text()).not.toContain('Нет привязанных аккаунтов')
  special = {}
  await press('Повторить')
  expect(page.text()).toContain('hh.ru подключён!')
  expect(confetti).toHaveBeenCalledTimes(1)
  items = []
  // The first press opens the dialog. The second finds the same name twice and takes the last
  // button, which confirms. `items` is emptied beforehand because the service does not do it.
  await press('Отвязать')
  await press('Отвязать')
  expect(page.text()).toContain('Нет привязанных аккаунтов')
  expect(page.text()).not.toContain('hh.ru подключён!')
})

it('says when another account was signed in than the user meant', async () => {
  const { page, press, signIn } = await openPage()
  await signIn({ reauthMismatch: 'other_account' })
  expect(page.text()).toContain('Вы вошли в другой аккаунт')
  await press('Понятно')
  expect(page.text()).not.toContain('Вы вошли в другой аккаунт')
})

it('lets no other change begin before a switch has ended', async () => {
  special['PUT /hh/sessions/2/activate'] = () => HUNG
  const { page, press } = await openPage()
  await press('Выбрать')
  const others = page.findAll('button').filter((button) => /Выбрать|Отвязать/.test(button.text()))
  // A disabled button gives true, one that is only aria-disabled gives the string 'true'. The
  // latter is blocked too but can keep the focus.
  expect(others.map(({ element }) => element.disabled || element.getAttribute('aria-disabled'))).toEqual([
    true,
    'true',
    true,
  ])
})

const lost = () => Promise.reject<object>(new TypeError('Failed to fetch'))
const close = vi.fn()
it.each<[string, (page: VueWrapper, press: (name: string) => Promise<void>) => Promise<void> | void]>([
  ['a switch', (_, press) => press('Выбрать')],
  ['the last step of a sign-in', (page) => page.getComponent(LoginForm).vm.$emit('unclear', close)],
  ['a cancelled sign-in', (page) => page.getComponent(LoginForm).vm.$emit('cancel')],
])('finds out that %s succeeded although its answer was lost', async (_, act) => {
  const { page, press } = await openPage()
  const announced = vi.fn()
  // Registers the unsubscribe function, so that the listener does not hear the events of later
  // tests.
  onTestFinished(onServerStateEvent(announced))
  special['PUT /hh/sessions/2/activate'] = lost
  // The server's list already shows the switch, whatever the page was told. Each of the three
  // actions has to lead to a new look at it.
  items = [
    { ...MAIN, is_active: false },
    { ...SPARE, is_active: true },
  ]
  await act(page, press)
  await flushPromises()
  expect(page.get('[aria-current]').text()).toContain('+7 (999) 123-45-67')
  // One entry means that the switch is announced to the rest of the app once, not again for each
  // reload.
  expect(announced.mock.calls).toEqual([['hh-session-switched']])
  expect(page.find('[role="alert"]').exists()).toBe(false)
})

it('says in the row of an account why its change failed, until one succeeds', async () => {
  // The status is a success here; the refusal is only in the body.
  special['PUT /hh/sessions/2/activate'] = () => ({ ok: false, message: 'Аккаунт занят' })
  const { page, press } = await openPage()
  await press('Выбрать')
  expect(page.get('[role="alert"]').element.parentElement?.textContent).toContain('+7 (999) 123-45-67')
  special = {}
  await press('Выбрать')
  expect(page.find('[role="alert"]').exists()).toBe(false)
})

it('asks before it gives up a sign-in whose code is on its way', async () => {
  special['POST /hh/login/identifier'] = () => ({ ok: true, step: 'otp' })
  const { page, press, router } = await openPage()
  await press('Подключить аккаунт hh.ru')
  await press('Код на телефон')
  // Gives the page a place of its own to stay at, so that '/before' and '/after' can be told
  // apart. No code has been requested yet, so this navigation asks nothing.
  await router.push('/before')
  await page.get('input').setValue('9161234567')
  await page.get('form').trigger('submit')
  await flushPromises()
  // Not awaited, as it stays open until the dialog is answered.
  void router.push('/after')
  await flushPromises()
  await press('Остаться')
  expect(router.currentRoute.value.path).toBe('/before')
  void router.push('/after')
  await flushPromises()
  await press('Прервать')
  expect(router.currentRoute.value.path).toBe('/after')
})

it('closes a sign-in whose account is in the list', async () => {
  items = [MAIN]
  const { page } = await openPage()
  const report = () => page.getComponent(LoginForm).vm.$emit('unclear', close)
  // The list still has just the account that was there before, which proves nothing about this
  // sign-in, so the form stays open. It may close once the list has gained one.
  report()
  await flushPromises()
  expect(close).not.toHaveBeenCalled()
  items = [MAIN, SPARE]
  report()
  await flushPromises()
  expect(close).toHaveBeenCalledOnce()
})

it('keeps a new name when a list from before it arrives late', async () => {
  const { page, press } = await openPage()
  let arrive: (list: object) => void = () => {}
  // Holds the list that the page requests after the unlinking, so that the renaming takes place
  // while it is on its way.
  special['GET /hh/sessions'] = () => new Promise((resolve) => (arrive = resolve))
  await press('Отвязать')
  await press('Отвязать')

  await press('Переименовать аккаунт')
  await page.get('input').setValue('  Для души  ')
  await page.get('input').trigger('keydown', { key: 'Enter' })
  await flushPromises()
  special = {}
  // This list still has the old label. `items` gets the new one right after it, before the page
  // can handle the late answer, so a further request would return the new name.
  arrive({ items: [MAIN] })
  items = [{ ...MAIN, label: 'Для души' }]
  await flushPromises()
  expect(page.text()).toContain('Для души')
  expect(page.text()).not.toContain('Основной')
})

// The last column is the text that the dialog must contain; null means that it must not mention a
// run. The press takes the last account in the list, which has id 2. A run without an account id
// may belong to it and so brings the same warning.
it.each([
  ['the run of this account', { state: 'running', hh_session_id: 2 }, 'автоотклик будет остановлен'],
  ['a run without an account', { state: 'queued' }, 'автоотклик будет остановлен'],
  ['the run of another account', { state: 'running', hh_session_id: 1 }, null],
  ['a run that is over', { state: 'done', hh_session_id: 2 }, null],
  ['nobody knows what', json({}, 500), 'Не удалось проверить'],
])('asks before it unlinks an account, with %s going on', async (_, answer, warning) => {
  special['GET /apply/status'] = () => answer
  const { press } = await openPage()
  // A single press opens the dialog and leaves it unanswered, so nothing is unlinked here.
  await press('Отвязать')
  const said = document.querySelector('[role="alertdialog"]')?.textContent ?? ''
  expect(said).toContain('Аккаунт +7 (999) 123-45-67 будет отвязан от Zelvora. Это не удалит')
  if (warning) expect(said).toContain(warning)
  else expect(said).not.toContain('автоотклик')
})
