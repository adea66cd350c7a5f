/*
 * Runs `useSavedQueries` in a mounted component against a fake service that keeps its own list of
 * queries, and compares what the composable shows with what that list holds. `open` builds both. A
 * test decides separately whether a change reaches the list, what the server answers to it, and
 * whether the list can be read, so that a lost answer can be told from a change that was never
 * made.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { defineComponent, h } from 'vue'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, json } from '../../../test/ui/fakeService'
import { type SavedQueries, useSavedQueries } from './useSavedQueries'

const query = (id: number, name = `Запрос ${id}`) => ({ id, name, search_query: name, target_vacancies: 10 })
const NEW = { name: 'Новый', search_query: 'аналитик', target_vacancies: 10 }
/**
 * `fetch` reports a failed connection as a `TypeError`, so this is a request without any answer.
 */
const lost = () => Promise.reject(new TypeError())

/** `change` says what becomes of a change: whether the server makes it, and what it answers. */
async function open(change: { isDone?: boolean; answer: () => object | Promise<object> }) {
  const server = { held: [query(1), query(2)], isDown: false, ...change }
  const calls = fakeService(({ method, path, body }) => {
    if (path === '/api/settings') return { hh_session_id: 1, filters: {} }
    if (method === 'GET') return server.isDown ? lost() : { items: [...server.held] }
    // The list changes before the answer is given, so a lost answer can still leave the change
    // done.
    if (server.isDone && method === 'POST') server.held.push({ ...(body as typeof NEW), id: 3 })
    if (server.isDone && method === 'DELETE')
      server.held = server.held.filter(({ id }) => !path.endsWith(`/${id}`))
    return server.answer()
  })
  let queries!: SavedQueries
  mount(defineComponent({ setup: () => ((queries = useSavedQueries()), () => h('i')) }))
  await flushPromises()
  return {
    server,
    queries,
    names: () => queries.items.map(({ name }) => name),
    changes: () => calls.filter(({ method }) => method !== 'GET').length,
  }
}

it.each([
  ['carried out', { isDone: true, answer: () => ({ ok: true }) }, true],
  ['carried out, with a lost answer', { isDone: true, answer: lost }, true],
  ['never carried out', { answer: lost }, false],
  ['refused', { answer: () => ({ ok: false, error: 'limit_reached' }) }, false],
])('a change that is %s shows as what the server holds', async (_, change, isHeld) => {
  const { queries, names } = await open(change)
  const outcome = (call: Promise<void>) => call.then(() => 'done').catch(() => 'failed')
  expect(await outcome(queries.create(NEW))).toBe(isHeld ? 'done' : 'failed')
  expect(await outcome(queries.remove(1))).toBe(isHeld ? 'done' : 'failed')
  expect(names()).toEqual(isHeld ? ['Запрос 2', 'Новый'] : ['Запрос 1', 'Запрос 2'])
})

it('saves a query once when the connection fails right after it was sent, and the user tries again', async () => {
  const { server, queries, names, changes } = await open({ isDone: true, answer: lost })
  // The POST arrives, but reading the list to check it fails too, so `create` rejects without
  // knowing the outcome. The second call reads the list first, finds the same name and search
  // text, and sends nothing: one change in all.
  server.isDown = true
  await expect(queries.create(NEW)).rejects.toThrow()
  server.isDown = false
  await queries.create(NEW)
  expect([names().at(-1), changes()]).toEqual(['Новый', 1])
})

it('drops a query that was already deleted elsewhere', async () => {
  // `remove` takes a 404 as done. The fake list still holds query 2, so it disappears here through
  // `list.update`, not through a new read.
  const { queries, names } = await open({ answer: () => json({ detail: 'not_found' }, 404) })
  await queries.remove(2)
  expect(names()).toEqual(['Запрос 1'])
})

it('shows the queries of the HH account that becomes active, and can be asked again after a failure', async () => {
  const { server, queries, names } = await open({ answer: lost })
  server.isDown = true
  notifyServerStateEvent('hh-session-switched')
  await flushPromises()
  expect([names(), queries.error]).toEqual([[], 'Не удалось загрузить сохранённые запросы'])
  server.isDown = false
  server.held = [query(7)]
  await queries.load()
  expect([names(), queries.error]).toEqual([['Запрос 7'], ''])
})
