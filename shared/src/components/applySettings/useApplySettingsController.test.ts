/*
 * Runs the controller in an effect scope against a fake service and checks what is sent and what
 * the screen shows afterwards. Most cases hold an answer back or lose it, so that a change, a
 * reload or another account can come in between. Timers are fake: `settle` lets pending promises
 * run, and longer waits are advanced by hand. Each test sets its own answers by method and path,
 * and `calls` records the requests.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type EffectScope, effectScope } from 'vue'
import { resetServerQueries } from '@shared/lib/serverQuery'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, json, type RecordedCall } from '../../../../test/ui/fakeService'
import { useApplySettingsController } from './useApplySettingsController'

let calls: RecordedCall[]
let answers: Record<string, () => Response | object | Promise<object>>
let scope: EffectScope
const reportError = vi.fn()
/**
 * Stands for the page's load; raising it makes earlier requests belong to an old page.
 */
let version: number

/**
 * The bodies sent to one address, in order, so a test can check both the number of saves and their
 * values.
 */
const sent = (address: string) =>
  calls.filter(({ method, path }) => `${method} ${path}` === address).map(({ body }) => body)
const start = () => scope.run(() => useApplySettingsController(reportError, () => version))!
const settle = () => vi.advanceTimersByTimeAsync(0)
/**
 * A failed answer says nothing about whether the server carried out the change, so the code has to
 * ask for the state.
 */
const lost = () => json({ detail: 'down' }, 500)
const SETTINGS = { filters: {}, hh_session_id: 7 }

beforeEach(() => {
  vi.useFakeTimers()
  resetServerQueries()
  version = 1
  answers = { 'GET /api/settings': () => SETTINGS }
  // An address without an answer of its own gets a plain success.
  calls = fakeService(({ method, path }) => answers[`${method} ${path}`]?.() ?? { ok: true })
  scope = effectScope()
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

it('saves the replies per chat once they rest, one save at a time, the latest value last', async () => {
  const address = 'PUT /api/robot-reply/max-messages'
  const { replies } = start()
  // No session is known yet: the number shows, but nothing is saved.
  replies.setMax(2)
  await vi.advanceTimersByTimeAsync(1000)
  expect([replies.maxMessages, sent(address)]).toEqual([2, []])

  replies.hydrate({ has_session: true, max_messages: 3 })
  let finish: (answer: object) => void = () => {}
  // Keeps the request open until the test calls `finish`.
  answers[address] = () => new Promise((resolve) => (finish = resolve))
  for (const value of [4, 5, 6]) replies.setMax(value)
  await vi.advanceTimersByTimeAsync(350)
  expect(sent(address)).toEqual([{ max_messages: 6 }])

  // Null is ignored, 0 becomes 1 and 44 is cut to 10. The pause ends while the first save is still
  // running, so 10 has to wait for it.
  for (const value of [null, 0, 44]) replies.setMax(value)
  await vi.advanceTimersByTimeAsync(1000)
  expect(sent(address)).toHaveLength(1)
  finish({ ok: true })
  await settle()
  expect(sent(address)).toEqual([{ max_messages: 6 }, { max_messages: 10 }])
  finish({ ok: true })
  await settle()

  replies.setMax(9)
  // Ending the scope sends the waiting 9 at once, without the typing pause.
  scope.stop()
  await settle()
  expect(sent(address).at(-1)).toEqual({ max_messages: 9 })
})

// Columns: title, the answer to the save, what the server holds afterwards, the expected message.
// In the last row the server does hold the change, so the lost answer is no failure.
it.each([
  ['refused in words', () => ({ ok: false, error: 'Анкеты заняты' }), true, 'Анкеты заняты'],
  ['refused without', () => ({ ok: false }), true, 'Не удалось сохранить настройку анкет'],
  ['carried out, with its answer lost', lost, false, ''],
])('shows the questionnaire switch as the server holds it: %s', async (_title, answer, held, message) => {
  const { state, hydrateSettings, toggleEmployerQuestions } = start()
  hydrateSettings(SETTINGS)
  answers['PUT /api/settings'] = answer
  answers['GET /api/settings'] = () => ({ ...SETTINGS, answer_employer_questions: held })
  const saving = toggleEmployerQuestions(false)
  // The switch moves before the server answers, and the saving flag locks it meanwhile.
  expect(state).toMatchObject({ answerEmployerQuestions: false, questionnaireSaving: true })
  await saving
  expect(state).toMatchObject({ answerEmployerQuestions: held, questionnaireSaving: false })
  expect(reportError).toHaveBeenLastCalledWith(message)
})

it.each([true, false])(
  'asks for the chat replies when the answer to a switch is lost: %s',
  async (enabled) => {
    const { replies } = start()
    // Without a session the switch does nothing.
    await replies.toggle()
    expect(sent('PUT /api/robot-reply')).toEqual([])
    replies.hydrate({ has_session: true, enabled: false })
    answers['PUT /api/robot-reply'] = lost
    answers['GET /api/robot-reply'] = () => ({ enabled, has_session: true })
    await replies.toggle()
    expect(replies).toMatchObject({ enabled, toggling: false })
    // An error is due only if the server turns out not to hold the wanted position.
    expect(Boolean(reportError.mock.lastCall?.[0])).toBe(!enabled)
  },
)

it('turns the chat replies off, although they have been turned off elsewhere meanwhile', async () => {
  const { replies } = start()
  replies.hydrate({ has_session: true, enabled: true })
  let held = false
  // The address flips the state instead of setting it. The first request turns the replies on, so
  // a second is needed to reach the wanted "off".
  answers['PUT /api/robot-reply'] = () => ({ enabled: (held = !held) })
  await replies.toggle()
  expect([held, replies.enabled]).toEqual([false, false])
})

it('shows the switch of the chat replies as the account holds it that became active meanwhile', async () => {
  const { replies } = start()
  answers['GET /api/robot-reply'] = () => ({ enabled: false, has_session: true })
  await replies.load()
  let finish: (answer: object) => void = () => {}
  answers['PUT /api/robot-reply'] = () => new Promise((resolve) => (finish = resolve))
  const switching = replies.toggle()
  // The request leaves only after the account check, so the test waits for it before moving the
  // page on.
  await vi.waitFor(() => expect(sent('PUT /api/robot-reply')).toHaveLength(1))
  version++
  // This load arrives while the switch is toggling and leaves it alone. Afterwards its `false`
  // must win over the `true` that answers the old page's request.
  await replies.load()
  finish({ enabled: true })
  await switching
  expect(replies.enabled).toBe(false)
})

it('keeps wishes for the replies that are being edited, until they are saved', async () => {
  const { replies } = start()
  replies.hydrate({ has_session: true, prompt: 'Кратко' })
  replies.prompt = 'Кратко и вежливо'
  // The server's text equals the stored one, but the edited text on screen differs, so it stays.
  replies.hydrate({ has_session: true, prompt: 'Кратко' })
  expect([replies.prompt, replies.promptDirty]).toEqual(['Кратко и вежливо', true])
  await replies.savePrompt()
  expect(replies.promptDirty).toBe(false)
})

it('drops a letter that was written for another account', async () => {
  const address = 'POST /api/cover-letter-prompt/fixed'
  const { state, letter, hydrateSettings } = start()
  hydrateSettings(SETTINGS)
  state.coverLetterMode = 'fixed'
  answers[address] = () => ({ ok: false, error: 'ai_failed' })
  await letter.generate()
  // The server's code "ai_failed" is not shown; a readable message replaces it.
  expect(letter.error).toBe('Ошибка генерации')

  let finish: (answer: object) => void = () => {}
  answers[address] = () => new Promise((resolve) => (finish = resolve))
  const writing = letter.generate()
  await vi.waitFor(() => expect(sent(address)).toHaveLength(2))
  expect(letter).toMatchObject({ generating: true, error: '' })
  // The switch of accounts frees the button at once, without waiting for the old answer.
  notifyServerStateEvent('hh-session-switched')
  expect(letter.generating).toBe(false)
  finish({ ok: true, letter: 'Здравствуйте!' })
  await writing
  expect(state.fixedCoverLetter).toBe('')
})
