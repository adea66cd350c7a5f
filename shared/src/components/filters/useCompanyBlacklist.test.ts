import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, it } from 'vitest'
import { effectScope, ref } from 'vue'
import { fakeService, json, type RecordedCall } from '../../../../test/ui/fakeService'
import { useCompanyBlacklist } from './useCompanyBlacklist'

let held: Record<string, { id: number; company_name: string }[]>
let isAnswerLost: boolean
let calls: RecordedCall[]

/** A service that carries out every change, even if its answer is lost. */
function answer({ method, path, body }: RecordedCall) {
  const account =
    path.split('hh_session_id=')[1] ?? String((body as { hh_session_id?: number })?.hh_session_id)
  const list = (held[account] ??= [])
  if (method === 'GET') return { items: list }
  if (method === 'POST') list.push({ id: 9, company_name: (body as { company: string }).company })
  if (method === 'DELETE') held[account] = list.filter(({ id }) => !path.includes(`/${id}?`))
  return isAnswerLost ? json({}, 502) : { ok: true }
}

beforeEach(() => {
  held = { 1: [{ id: 1, company_name: 'Рога и Копыта' }], 2: [] }
  isAnswerLost = false
  calls = fakeService(answer)
})

const changes = () => calls.filter(({ method }) => method !== 'GET')

it.each([false, true])('changes the list of the account on screen; answers are lost: %s', async (lost) => {
  const account = ref(1)
  const blacklist = effectScope().run(() => useCompanyBlacklist(() => account.value))!
  await flushPromises()
  expect(blacklist.companies).toEqual(['Рога и Копыта'])

  isAnswerLost = lost
  blacklist.typed = '  рога  и копыта '
  expect(await blacklist.add()).toBe('')
  expect(changes()).toEqual([])

  blacklist.typed = ' Быстрые  Деньги '
  expect(await blacklist.add()).toBe('Быстрые Деньги')
  await blacklist.remove('Рога и Копыта')
  expect(blacklist).toMatchObject({ companies: ['Быстрые Деньги'], typed: '', error: '' })

  account.value = 2
  await flushPromises()
  expect(blacklist.companies).toEqual([])
})

it('takes no success for a failure when another account becomes active meanwhile', async () => {
  const account = ref(1)
  const blacklist = effectScope().run(() => useCompanyBlacklist(() => account.value))!
  await flushPromises()
  blacklist.typed = 'Быстрые Деньги'
  const adding = blacklist.add()
  account.value = 2
  expect(await adding).toBe('Быстрые Деньги')
  expect(blacklist).toMatchObject({ companies: [], error: '', saving: false })
})

it('says that a company couldn’t be removed, and shows it again', async () => {
  const blacklist = effectScope().run(() => useCompanyBlacklist(() => 1))!
  await flushPromises()
  calls = fakeService((call) =>
    call.method === 'GET' ? answer(call) : json({ detail: 'Список занят' }, 409),
  )
  const removal = blacklist.remove('Рога и Копыта')
  expect(blacklist.companies).toEqual([])
  await removal
  expect(blacklist).toMatchObject({ companies: ['Рога и Копыта'], error: 'Список занят', saving: false })
})
