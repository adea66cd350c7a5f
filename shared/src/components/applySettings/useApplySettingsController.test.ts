import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type EffectScope, effectScope } from 'vue'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, json, type RecordedCall } from '../../../../test/ui/fakeService'
import { useApplySettingsController } from './useApplySettingsController'

let calls: RecordedCall[]
let answers: Record<string, () => Response | object | Promise<object>>
let scope: EffectScope
const reportError = vi.fn()
let version: number

const sent = (address: string) =>
  calls.filter(({ method, path }) => `${method} ${path}` === address).map(({ body }) => body)
const start = () => scope.run(() => useApplySettingsController(reportError, () => version))!
const settle = () => vi.advanceTimersByTimeAsync(0)
const refused = () => json({ detail: 'down' }, 500)

beforeEach(() => {
  vi.useFakeTimers()
  version = 1
  answers = {}
  calls = fakeService(({ method, path }) => answers[`${method} ${path}`]?.() ?? { ok: true })
  scope = effectScope()
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

it('saves the replies per chat once they rest, one save at a time, the latest value last', async () => {
  const address = 'PUT /api/robot-reply/max-messages'
  const { state, hydrateRobotReply, bumpRobotReplyMax, onRobotReplyMaxInputEvent } = start()
  bumpRobotReplyMax(1)
  await vi.advanceTimersByTimeAsync(1000)
  expect([state.robotReplyMaxMessages, sent(address)]).toEqual([2, []])

  hydrateRobotReply({ has_session: true, max_messages: 3 })
  let finish: (answer: object) => void = () => {}
  answers[address] = () => new Promise((resolve) => (finish = resolve))
  for (let press = 0; press < 3; press++) bumpRobotReplyMax(1)
  await vi.advanceTimersByTimeAsync(350)
  expect(sent(address)).toEqual([{ max_messages: 6 }])

  onRobotReplyMaxInputEvent(null)
  onRobotReplyMaxInputEvent(0)
  onRobotReplyMaxInputEvent(44)
  await vi.advanceTimersByTimeAsync(1000)
  expect(sent(address)).toHaveLength(1)
  finish({ ok: true })
  await settle()
  expect(sent(address)).toEqual([{ max_messages: 6 }, { max_messages: 10 }])
  finish({ ok: true })
  await settle()

  bumpRobotReplyMax(-1)
  scope.stop()
  await settle()
  expect(sent(address).at(-1)).toEqual({ max_messages: 9 })
})

it.each([
  [{ ok: false, error: 'Анкеты заняты' }, 'Анкеты заняты'],
  [{ ok: false }, 'Не удалось сохранить настройку анкет'],
])('puts a refused questionnaire switch back: %j', async (answer, message) => {
  const { state, hydrateSettings, toggleEmployerQuestions } = start()
  hydrateSettings({ filters: {} })
  answers['PUT /api/settings'] = () => answer
  const saving = toggleEmployerQuestions(false)
  expect(state).toMatchObject({ answerEmployerQuestions: false, questionnaireSaving: true })
  await saving
  expect(state).toMatchObject({ answerEmployerQuestions: true, questionnaireSaving: false })
  expect(reportError.mock.calls).toEqual([[''], [message]])
})

it('reads the chat replies again when the answer to their switch is lost', async () => {
  const { state, hydrateRobotReply, toggleRobotReply } = start()
  await toggleRobotReply()
  expect(calls).toEqual([])
  hydrateRobotReply({ has_session: true, enabled: false })
  answers['PUT /api/robot-reply'] = refused
  answers['GET /api/robot-reply'] = () => ({ enabled: true, has_session: true })
  await toggleRobotReply()
  expect(state).toMatchObject({ robotReplyEnabled: true, robotReplyToggling: false })
  expect(reportError.mock.lastCall).not.toEqual([''])
})

it('brings a company back whose removal failed, even when the list can’t be read', async () => {
  const { state, loadBlacklist, removeBlacklist } = start()
  const items = [
    { id: 1, company_name: 'Рога' },
    { id: 2, company_name: 'Копыта' },
  ]
  answers['GET /api/blacklist'] = () => ({ items })
  await loadBlacklist()
  answers['GET /api/blacklist'] = refused
  answers['DELETE /api/blacklist/1'] = refused
  const removal = removeBlacklist(1)
  expect(state.blacklist).toEqual([items[1]])
  await removal
  expect(state).toMatchObject({ blacklist: items, blacklistLoadError: true, blacklistSaving: false })

  // The page has moved on to another account meanwhile.
  const late = removeBlacklist(1)
  version++
  state.blacklist = []
  await late
  expect(state.blacklist).toEqual([])
})

it('words a failed letter, and drops one that was written for another account', async () => {
  const address = 'POST /api/cover-letter-prompt/fixed'
  const { state, generateFixedLetter } = start()
  answers[address] = () => ({ ok: false, error: 'ai_failed' })
  await generateFixedLetter()
  expect(reportError).toHaveBeenLastCalledWith('Ошибка генерации')

  let finish: (answer: object) => void = () => {}
  answers[address] = () => new Promise((resolve) => (finish = resolve))
  const writing = generateFixedLetter()
  await vi.waitFor(() => expect(sent(address)).toHaveLength(2))
  expect(state.generatingFixed).toBe(true)
  expect(reportError).toHaveBeenLastCalledWith('')
  notifyServerStateEvent('hh-session-switched')
  expect(state.generatingFixed).toBe(false)
  finish({ ok: true, letter: 'Здравствуйте!' })
  await writing
  expect(state.fixedCoverLetter).toBe('')
})
