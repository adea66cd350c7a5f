/*
 * Checks the company blacklist against a fake service that keeps a list for each account. The
 * tests compare three things: what the service holds, what the screen shows at once or after an
 * answer, and which error remains. Changes that are under way or were refused outlive the
 * component, so several tests leave and reopen it, switch the account or end the session midway.
 * `storeExclusions` is what a start waits for: its text is empty on success and otherwise says
 * what failed.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { effectScope, ref } from 'vue'
import { useToastState } from '@shared/composables/useToast'
import { announceHhSwitch } from '@shared/lib/activeHhAccount'
import { forgetDrafts } from '@shared/lib/keptDrafts'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, json, type RecordedCall } from '../../../../test/ui/fakeService'
import { storeExclusions, useCompanyBlacklist } from './useCompanyBlacklist'

/**
 * The service's lists, by account id.
 */
let held: Record<string, { id: number; company_name: string }[]>
let isAnswerLost: boolean
let calls: RecordedCall[]
let leave: () => void

/** A service that carries out every change, even if its answer is lost. */
function answer({ method, path, body }: RecordedCall) {
  // Reads and deletions name the account in the address, additions in the body.
  const account =
    path.split('hh_session_id=')[1] ?? String((body as { hh_session_id?: number })?.hh_session_id)
  const list = (held[account] ??= [])
  if (method === 'GET') return { items: list }
  const { company } = (body ?? {}) as { company?: string }
  // A name that is held already isn't doubled, so repeating an addition does no harm. New ids
  // start at 9 or above, clear of the 1 that the first list begins with.
  if (company && !list.some((entry) => entry.company_name === company))
    list.push({ id: 9 + calls.length, company_name: company })
  // The slash and question mark enclose the id, so that 1 doesn't match 11.
  if (method === 'DELETE') held[account] = list.filter(({ id }) => !path.includes(`/${id}?`))
  // By now the change is made, so a 502 here means a lost answer and not a failed change.
  return isAnswerLost ? json({}, 502) : { ok: true }
}

// Stopping the scope isn't enough: refused changes are kept beyond it and would turn up in the
// next test.
afterEach(() => {
  forgetDrafts()
  leave()
})
beforeEach(() => {
  held = { 1: [{ id: 1, company_name: 'Рога и Копыта' }], 2: [] }
  isAnswerLost = false
  calls = fakeService(answer)
  announceHhSwitch(1)
})

async function open(account: () => number | null = () => 1) {
  // The scope plays the component, and stopping it is the unmounting. `leave` belongs to the scope
  // opened last.
  const scope = effectScope()
  const blacklist = scope.run(() => useCompanyBlacklist(account))!
  leave = () => scope.stop()
  await flushPromises()
  return blacklist
}
/**
 * Reads still work while each change gets a 409. The calls made to this service aren't put into
 * `calls`.
 */
const refuse = () =>
  fakeService((call) => (call.method === 'GET' ? answer(call) : json({ detail: 'Список занят' }, 409)))

const changes = () => calls.filter(({ method }) => method !== 'GET')

it.each([false, true])('changes the list of the account on screen; answers are lost: %s', async (lost) => {
  const account = ref(1)
  const blacklist = await open(() => account.value)
  expect(blacklist.companies).toEqual(['Рога и Копыта'])

  isAnswerLost = lost
  // Names are compared without regard to case or extra spaces, so this one counts as listed:
  // nothing is sent and the field's text adds nothing.
  blacklist.typed = '  рога  и копыта '
  expect(await blacklist.add()).toBe('')
  expect(changes()).toEqual([])

  blacklist.typed = ' Быстрые  Деньги '
  // With lost answers the service replies 502 although it has stored the name. The result must
  // still be a success, as the list itself proves it.
  expect(await blacklist.add()).toBe('Быстрые Деньги')
  await blacklist.remove('Рога и Копыта')
  expect(blacklist).toMatchObject({ companies: ['Быстрые Деньги'], typed: '', error: '' })

  account.value = 2
  await flushPromises()
  expect(blacklist.companies).toEqual([])
})

it('finishes what was begun when another account becomes active, and takes no success for a failure', async () => {
  const account = ref(1)
  const blacklist = await open(() => account.value)
  blacklist.typed = 'Быстрые Деньги'
  // Neither change is awaited before the account switches, so both must keep the account they were
  // begun for. Account 1 gets them, while the screen shows the empty list of account 2.
  const adding = blacklist.add()
  const removal = blacklist.remove('Рога и Копыта')
  account.value = 2
  expect(await adding).toBe('Быстрые Деньги')
  await removal
  expect(held[1]!.map((entry) => entry.company_name)).toEqual(['Быстрые Деньги'])
  expect(blacklist).toMatchObject({ companies: [], error: '' })
})

it('adds each of several names once; a comma belongs to a name', async () => {
  const blacklist = await open()
  // Semicolons separate. Of the five pieces one is empty, one is listed already and one is a
  // repetition, which leaves two additions.
  blacklist.typed = 'Вектор; Рога и копыта;;Вектор ; Ромашка, Лютик и Ко'
  await blacklist.add()
  expect(blacklist.companies).toEqual(['Рога и Копыта', 'Вектор', 'Ромашка, Лютик и Ко'])
  expect(changes()).toHaveLength(2)
})

it('takes the next name while the former one is on its way, and loses neither', async () => {
  const blacklist = await open()
  const add = (name: string) => {
    blacklist.typed = name
    return blacklist.add()
  }
  void add('Вектор')
  void add('Меридиан')
  // The addition of this name is still under way. The screen drops it at once, and the service
  // must end up without it too.
  const removal = blacklist.remove('Вектор')
  expect(blacklist).toMatchObject({ companies: ['Рога и Копыта', 'Меридиан'], typed: '' })
  await removal
  expect(held[1]!.map((entry) => entry.company_name)).toEqual(['Рога и Копыта', 'Меридиан'])

  refuse()
  void add('Вектор')
  void add('Кедр')
  const refusals = 'Вектор, Кедр: Список занят'
  // `dispatchEvent` returns false if a listener prevented the event, so the page warns while
  // changes are under way. Once they have been refused, it no longer does.
  expect(window.dispatchEvent(new Event('beforeunload', { cancelable: true }))).toBe(false)
  expect(await storeExclusions()).toContain(refusals)
  expect(window.dispatchEvent(new Event('beforeunload', { cancelable: true }))).toBe(true)
  await add('Полдень')
  // Names refused for the same reason share one message.
  expect(blacklist).toMatchObject({ typed: '', error: 'Вектор, Кедр, Полдень: Список занят' })

  calls = fakeService(answer)
  blacklist.repeat()
  expect(await storeExclusions()).toBe('')
  // The two names from before and the three that were refused.
  expect(held[1]).toHaveLength(5)
})

it('keeps the list, and what failed, when only the id of the active account becomes known', async () => {
  const account = ref<number | null>(null)
  const blacklist = await open(() => account.value)
  refuse()
  blacklist.typed = 'Кедр'
  await blacklist.add()
  // From null to 1 the account is the same and merely gets its id, so unlike a switch from 1 to 2
  // this must not drop the refused name.
  account.value = 1
  expect(blacklist).toMatchObject({ companies: [], error: 'Кедр: Список занят' })
  await flushPromises()
  expect(blacklist.companies).toEqual(['Рога и Копыта'])

  calls = fakeService(answer)
  blacklist.repeat()
  expect(await storeExclusions()).toBe('')
  expect(blacklist).toMatchObject({ companies: ['Рога и Копыта', 'Кедр'], error: '' })
})

it('says that a company couldn’t be removed, and shows it again', async () => {
  const blacklist = await open()
  refuse()
  const removal = blacklist.remove('Рога и Копыта')
  // The company vanishes before the answer and comes back after the refusal.
  expect(blacklist.companies).toEqual([])
  await removal
  expect(blacklist).toMatchObject({
    companies: ['Рога и Копыта'],
    error: 'Удалить Рога и Копыта: Список занят',
  })
})

it('keeps a refusal for the next visit and the next start', async () => {
  const before = await open()
  refuse()
  before.typed = 'Кедр'
  void before.add()
  // The component goes before the answer arrives. With nobody left to show the refusal, it is told
  // in a toast and kept for the next visit.
  leave()
  expect(await storeExclusions()).toBe('Чёрный список компаний. Кедр: Список занят')
  const told = useToastState().toasts.value.map(({ message }) => message)
  expect(told.at(-1)).toBe('Кедр: Список занят')

  const blacklist = await open()
  expect(blacklist.error).toBe('Кедр: Список занят')
  // This removal is refused as well and stays pending. Adding the same name below has to withdraw
  // it, or a repetition would still delete the company.
  await blacklist.remove('Рога и Копыта')
  calls = fakeService(answer)
  // Typed again, it has to stay.
  blacklist.typed = 'Рога и Копыта'
  await blacklist.add()
  expect(await storeExclusions()).toBe('')
  expect(blacklist).toMatchObject({ companies: ['Рога и Копыта', 'Кедр'], error: '' })
})

it.each([
  ['keeps what was on its way when the session expired', () => {}, 'Вектор: Не удалось добавить компанию.'],
  ['drops it when somebody else signs in', forgetDrafts, ''],
])('%s, and sends nothing for the next user', async (_, change, error) => {
  const blacklist = await open()
  blacklist.typed = 'Вектор'
  const adding = blacklist.add()
  // A start is waiting for the addition when the session ends. It has to be told so, and the name
  // must not be sent under whoever signs in next.
  const start = storeExclusions()
  notifyServerStateEvent('session-reset')
  change()
  expect(await adding).toBe('')
  expect(await start).toContain('Сессия закончилась до запуска')
  expect(changes()).toEqual([])
  expect(blacklist.error).toContain(error)
})

it('takes no failure for a fact when the list can’t be read, either', async () => {
  const blacklist = await open()
  // Carries out each change whatever it answers. From the third recorded call on, counting those
  // made on opening, it answers 503, so the list can't be read again to learn the truth.
  fakeService((call) => {
    if (call.method !== 'GET') answer(call)
    return calls.push(call) > 2 ? json({}, 503) : answer(call)
  })
  await blacklist.remove('Рога и Копыта')
  // The company is gone from the service, but without a reading that confirms it the screen goes
  // on showing it, along with an error.
  expect([held[1], blacklist.companies]).toEqual([[], ['Рога и Копыта']])
  expect(blacklist.error).toContain('Рога и Копыта: ')
  calls = fakeService(answer)
  // Dismissing the error also brings the list up to date, now that it can be read.
  blacklist.dismiss()
  await flushPromises()
  expect(blacklist).toMatchObject({ companies: [], error: '' })
})
