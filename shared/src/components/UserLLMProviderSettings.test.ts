/*
 * Runs the settings form for a user's own AI provider against a faked service, with a real router
 * in memory for the question asked on leaving. The open helper mounts the form and returns tools
 * that fill fields, press buttons by name and list the requests sent. The tests follow the key:
 * when it must be typed, when it is kept or cleared, and how the form finds out what happened if
 * the answer to a save or a deletion was lost.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { fakeService, json } from '../../../test/ui/fakeService'
import UserLLMProviderSettings from './UserLLMProviderSettings.vue'

const SAVED = {
  configured: true,
  endpoint: 'https://ai.dev/v1',
  model: 'big',
  scope: 'all_generation',
  key_hint: '…42',
}
const NEW = { configured: false }

type Answers = Record<string, object>

async function open(state: object, answers: Answers = {}) {
  // Answers are looked up by method at each request, so a test can swap an answer or alter the
  // state object after mounting. A method without an answer falls back to the state, except for
  // the models path.
  const calls = fakeService(({ method, path }) => answers[method] ?? (path.endsWith('/models') ? {} : state))
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:page(.*)', component: { render: () => null } }],
  })
  const section = mount(UserLLMProviderSettings, { attachTo: document.body, global: { plugins: [router] } })
  await flushPromises()
  const fields = () => section.findAll('input')
  return {
    section,
    router,
    /** The texts of endpoint, model and key. */
    values: () => fields().map(({ element }) => element.value),
    async fill(...texts: string[]) {
      // Fields are filled by position: endpoint, model, key. A shorter list leaves the remaining
      // fields untouched.
      for (const [index, text] of texts.entries()) await fields()[index]?.setValue(text)
    },
    async press(name: string) {
      // Searches the whole document and takes the last match. When a question repeats the name of
      // the button that opened it, the second press thus hits the button in the question.
      const buttons = [...document.querySelectorAll('button')].filter(
        (button) => button.textContent.trim() === name,
      )
      buttons.at(-1)?.click()
      await flushPromises()
    },
    changes: () => calls.filter(({ method }) => method !== 'GET').map(({ method, body }) => [method, body]),
    reads: () => calls.filter(({ path }) => path === '/api/models').length,
  }
}

// An outcome is either a pair of field index and message, or the changes to the SAVED body that is
// sent. In the fifth row the spaces round the address are trimmed, so it counts as the stored one:
// no key is asked for and none is sent.
it.each([
  ['nothing', NEW, ['', '', ''], [0, 'Укажите URL API endpoint']],
  ['no model', NEW, ['https://ai.dev', ' ', 'key'], [1, 'Укажите ID модели']],
  ['no key at first', NEW, ['https://ai.dev', 'big', '  '], [2, 'Введите API-ключ для первого подключения']],
  [
    'another address',
    SAVED,
    ['https://evil.dev', 'big', ''],
    [2, 'Введите новый API-ключ при смене endpoint'],
  ],
  ['another model', SAVED, [' https://ai.dev/v1 ', 'small', ''], { model: 'small' }],
  ['a new key', SAVED, ['https://new.dev', 'big', ' key '], { endpoint: 'https://new.dev', api_key: 'key' }],
])(
  'sends the stored key to no other address, and a whole form only: %s',
  async (_name, state, texts, outcome) => {
    const { section, fill, press, changes } = await open(state, { POST: { ok: true } })
    await fill(...texts)
    await press('Проверить подключение')
    if (Array.isArray(outcome)) {
      const [field, problem] = outcome
      // The empty list proves that a refused form sent no request; the focus must then be on the
      // field at fault.
      expect([section.get('[role=alert]').text(), changes()]).toEqual([problem, []])
      expect(section.findAll('input').findIndex(({ element }) => element === document.activeElement)).toBe(
        field,
      )
    } else {
      const { endpoint, model, scope } = SAVED
      expect(changes()).toEqual([['POST', { endpoint, model, scope, ...outcome }]])
    }
  },
)

it('keeps the typed key after a failure, forgets it after a save, and reads the models again', async () => {
  // Two kinds of failure: the check is answered normally but says it did not work, the save fails
  // with status 500. Neither may clear the key or read the models again.
  const answers: Answers = { POST: { ok: false, error: 'Ключ не подошёл' }, PUT: json({}, 500) }
  const { section, fill, press, values, reads } = await open(NEW, answers)
  await fill('https://ai.dev/v1', 'big', 'key')
  await press('Проверить подключение')
  expect(section.get('[role=alert]').text()).toBe('Ключ не подошёл')
  await press('Сохранить')
  expect([values()[2], reads()]).toEqual(['key', 0])
  answers.PUT = SAVED
  await press('Сохранить')
  expect([values(), reads()]).toEqual([['https://ai.dev/v1', 'big', ''], 1])
  expect(section.text()).toContain('Ключ: …42')

  answers.DELETE = { ok: true }
  // The first press asks, the second confirms.
  await press('Удалить')
  await press('Удалить')
  expect([values(), reads()]).toEqual([['', '', ''], 2])
  expect(section.get('[role=status]').text()).toBe('Подключение удалено')
})

it('a deletion whose answer was lost is no failure', async () => {
  const state: object = { ...SAVED }
  const { section, press } = await open(state, { DELETE: json({}, 504) })
  // The deletion is answered with 504, but from now on a read says that nothing is configured, and
  // that decides the message.
  Object.assign(state, { configured: false })
  await press('Удалить')
  await press('Удалить')
  expect(section.find('[role=alert]').exists()).toBe(false)
  expect(section.get('[role=status]').text()).toBe('Подключение удалено')
})

// The state read after the lost answer is compared with the one before. A hint changed from 42 to
// 77 shows that the new key arrived; an unchanged state counts as a failure.
it.each([
  ['the first connection', NEW, SAVED, 'Подключение сохранено'],
  ['a new key', SAVED, { ...SAVED, key_hint: '…77' }, 'Подключение сохранено'],
  ['a key that did not arrive', SAVED, SAVED, ''],
])('reads whether a save whose answer was lost has arrived: %s', async (_name, before, after, success) => {
  const state: object = { ...before }
  const { section, fill, press } = await open(state, { PUT: json({}, 504) })
  Object.assign(state, after)
  await fill(SAVED.endpoint, SAVED.model, 'key')
  // Only the first connection picks a scope by hand; the other rows start from SAVED, which
  // already has one.
  if (before === NEW) await press('Весь AI')
  await press('Сохранить')
  expect(section.get('.success').text()).toBe(success)
  expect(section.find('.error').exists()).toBe(!success)
})

it('asks before a connection that is not saved is lost with the page', async () => {
  const { router, fill, press, changes } = await open(NEW, { PUT: SAVED })
  await router.push('/account/ai')
  await fill('https://ai.dev/v1', 'big')
  // Not awaited here, because the navigation stays open until the question is answered; waiting at
  // this point would block the test.
  const leaving = router.push('/replies')
  await flushPromises()
  await press('Сохранить и уйти')
  expect(document.querySelector('[role=alertdialog]')?.textContent).toContain('Введите API-ключ')
  await press('Остаться')
  await leaving
  expect(router.currentRoute.value.path).toBe('/account/ai')

  await fill('https://ai.dev/v1', 'big', 'key')
  void router.push('/replies')
  await flushPromises()
  await press('Сохранить и уйти')
  await flushPromises()
  // One change in all: the earlier attempt without a key was refused before anything was sent.
  expect([router.currentRoute.value.path, changes().length]).toEqual(['/replies', 1])
})
