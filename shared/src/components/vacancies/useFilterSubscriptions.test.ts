/*
 * Runs the subscription composable against a fake service, mainly where an answer is lost, refused
 * or replaced by an error. Where the service keeps subscriptions, they are in an array `held`,
 * which the tests compare with the list and the toasts that the user gets. What was subscribed to
 * before is module state that the tests share, so a reset follows each test. The list is loaded
 * before the first subscription, so that ids known beforehand can tell a new one from another with
 * the same label.
 */
import { afterEach, expect, it } from 'vitest'
import { effectScope } from 'vue'
import { useToastState } from '@shared/composables/useToast'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { dismissToasts } from '../../../../test/ui/dismissToasts'
import { fakeService, json } from '../../../../test/ui/fakeService'
import { useFilterSubscriptions } from './useFilterSubscriptions'

afterEach(() => {
  dismissToasts()
  // Clears the remembered attempts. Two tests use the filters { q: 'SQL' }: without the reset the
  // later one would find the attempt of the earlier one and send no POST.
  notifyServerStateEvent('session-reset')
})

it.each([
  ['carries out', true],
  ['never gets', false],
])('tells what became of a change that the server %s before the answer is lost', async (_, isDone) => {
  // The first subscription is to other filters, with the same label as the new one.
  const held = [{ id: 1, label: 'SQL' }]
  fakeService(({ method, path, body }) => {
    if (!path.includes('/subscriptions')) return {}
    if (method === 'GET') return json(held)
    // The change is made before the request fails. The client gets the same TypeError in both
    // cases, so it has to read the list to learn which one it is.
    if (isDone && method === 'POST') held.push({ id: 2, label: (body as { label: string }).label })
    if (isDone && method === 'DELETE') held.shift()
    return Promise.reject(new TypeError())
  })
  const subscriptions = effectScope().run(() => useFilterSubscriptions(() => ({ tech_stack: ['SQL'] })))!
  const errors = () => useToastState().toasts.value.filter(({ type }) => type === 'error').length
  await subscriptions.load()

  await subscriptions.subscribe()
  // If the server did it, id 2 has the right label and wasn't listed before, so it counts as made.
  // Otherwise there is still just id 1, which was there before, and the failure is shown.
  expect([subscriptions.all.length, subscriptions.isListOpen, errors()]).toEqual(
    isDone ? [2, true, 0] : [1, false, 1],
  )
  if (isDone) await subscriptions.subscribe()
  expect(held.length).toBe(isDone ? 2 : 1)
  // The list decides here too: without id 1 the removal counts as done, and with it there is a
  // second error.
  await subscriptions.remove(1)
  expect([subscriptions.all.map(({ id }) => id), errors()]).toEqual(isDone ? [[2], 0] : [[1], 2])
})

it('makes one subscription although nobody could tell at first whether it had arrived', async () => {
  const held: { id: number; label: string }[] = []
  let isAway = false
  fakeService(({ method, path, body }) => {
    if (!path.includes('/subscriptions')) return {}
    if (method === 'POST') {
      held.push({ id: 1, label: (body as { label: string }).label })
      isAway = true
    }
    return isAway ? Promise.reject(new TypeError()) : json(held)
  })
  const subscriptions = effectScope().run(() => useFilterSubscriptions(() => ({ q: 'SQL' })))!
  await subscriptions.load()
  // In the first round the POST arrives, but neither its answer nor the list comes back, so the
  // attempt is kept as unknown. The second round can't read the list and fails without a POST. The
  // third reads it and finds id 1.
  for (const away of [false, true, false]) {
    isAway = away
    await subscriptions.subscribe()
  }
  expect([held.length, subscriptions.all.length, subscriptions.isListOpen]).toEqual([1, 1, true])
})

it('subscribes although an error comes in place of the list', async () => {
  const calls = fakeService(({ method }) => (method === 'GET' ? { error: 'internal_error' } : { ok: true }))
  const subscriptions = effectScope().run(() => useFilterSubscriptions(() => ({ q: 'SQL' })))!
  await subscriptions.load()
  // No list can confirm the first subscription, but its POST was accepted, and that is enough to
  // recognise the second as a repeat.
  for (const told of ['Подписка создана', 'Такая подписка уже есть']) {
    await subscriptions.subscribe()
    expect(useToastState().toasts.value.at(-1)?.message).toBe(told)
  }
  expect(calls.filter(({ method }) => method === 'POST')).toHaveLength(1)
})

it('subscribes although another subscription has the label of one that was refused or deleted', async () => {
  const held: { id: number; label: string }[] = []
  let isFull = true
  fakeService(({ method, path, body }) => {
    if (!path.includes('/subscriptions')) return {}
    if (method === 'DELETE') held.pop()
    if (method === 'POST' && isFull) return json({}, 429)
    // The service gives the number of a deleted subscription to the next one.
    if (method === 'POST') held.push({ id: held.length + 1, label: (body as { label: string }).label })
    return json(held)
  })
  let filters: object = {}
  const subscriptions = effectScope().run(() => useFilterSubscriptions(() => filters))!
  await subscriptions.load()
  const subscribe = (chosen: object) => {
    filters = chosen
    return subscriptions.subscribe()
  }
  await subscribe({ currency: ['USD'] })
  isFull = false
  await subscribe({ currency: ['EUR'] })
  await subscribe({ currency: ['USD'] })
  expect(held).toHaveLength(2)
  // Frees id 2, which USD had and KZT gets next. If the attempt for USD outlived the removal, it
  // would match the subscription for KZT, and USD would be turned down as a repeat.
  await subscriptions.remove(2)
  await subscribe({ currency: ['KZT'] })
  await subscribe({ currency: ['USD'] })
  expect(held).toHaveLength(3)
  // EUR is still tied to id 1, so it is recognised and nothing is added.
  await subscribe({ currency: ['EUR'] })
  expect(held).toHaveLength(3)
})
