/*
 * Sends expressions as text into the app's window, where they run against the store, and moves the
 * sidecar with control commands. All tests share one app and one store and must run in this order:
 * the second needs the task that the first leaves waiting, and the last one signs out. Before each
 * test the pace goes back to zero, so runs stay where they are unless a test moves them or raises
 * the pace.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { launchApp, until } from '../../scripts/lib/app.mjs'
import { openStoreInWindow } from '../../scripts/lib/storeInWindow.mjs'
import type { App } from './harness/openApp'

/** Tests the run store and the sign-in session in the real window, with the real host. */
let app: App
let inWindow: Awaited<ReturnType<typeof openStoreInWindow>>

/**
 * Looks up app at each call, because it is assigned only in beforeAll.
 */
const control: App['control'] = (what, command) => app.control(what, command)
/**
 * An expression may throw while its task doesn't exist yet, as with store.tasks[0].progress on an
 * empty list. That counts as false, and the waiting goes on. The condition also serves as the
 * description of what is awaited.
 */
const waitFor = (condition: string) =>
  until(async () => Boolean(await inWindow(condition).catch(() => false)), condition)
/**
 * Sets only these two fields, so the platform stays as an earlier test left it. The comma makes
 * startApply the result. The query is put between single quotes and must not contain one.
 */
const start = (query: string) =>
  inWindow(`(Object.assign(store.form, { query: '${query}', targetVacancies: 3 }), store.startApply())`)
const states = () => inWindow('store.tasks.map((task) => task.state)')

beforeAll(async () => {
  app = await launchApp({ scenario: 'empty' })
  // Otherwise the window's own store would compete for the renewed token.
  await app.page.route(/\.js$/, (route) => route.abort())
  await app.page.reload()
  inWindow = await openStoreInWindow(app.page)
  // Brings back a plain true or false instead of whatever init resolves to.
  await inWindow('store.init().then(Boolean)')
})
afterAll(() => app.close())
beforeEach(() => control('pace', { speed: 0 }))

it('shows a task live, from its start to the captcha, and refuses to sign out meanwhile', async () => {
  expect(await start('Аналитик')).toMatchObject({ ok: true })
  await control('run', { steps: 2 })
  await waitFor('store.tasks[0].progress > 0')
  await control('run', { ask: 'captcha' })
  await waitFor("store.tasks[0].attention?.type === 'captcha'")
  // Turns the expected rejection into an ordinary value, so that status and message can be
  // compared here.
  const refusal = 'auth.logout().catch(({ status, message }) => [status, message])'
  expect(await inWindow(refusal)).toEqual([409, 'tasks_unfinished'])
  expect(await inWindow('auth.isAuthenticated()')).toBe(true)
})

it('finds the restarted sidecar: no task is lost, and the interrupted one can be retried', async () => {
  // Has to be read before the process is killed; afterwards the new connection might already be
  // counted.
  const revision = Number(await inWindow('store.connectionRevision'))
  const { pid } = (await control('process', {})) as { pid: number }
  process.kill(pid, 'SIGKILL')
  await waitFor('store.state.connectionLost')
  await waitFor(`store.connectionRevision > ${revision} && !store.state.connectionLost`)
  await waitFor("store.tasks[0].state === 'interrupted'")
  // The pace was set in the process that has been killed, so the new one must be told before the
  // retry starts a run.
  await control('pace', { speed: 0 })
  expect(await inWindow('store.retryTask(store.tasks[0].task_id)')).toBe(true)
  await waitFor("store.tasks[0].state === 'running'")
  expect(await inWindow('store.cancelTask(store.tasks[0].task_id)')).toBe(true)
  await waitFor("store.tasks[0].state === 'cancelled'")
  // A single entry shows that the retry continued the same task instead of adding another.
  expect(await states()).toEqual(['cancelled'])
})

it('takes over a token that the sidecar has renewed', async () => {
  const before: unknown = await inWindow('auth.getAuthHeader()')
  await control('session', { renew: true })
  await waitFor(`auth.getAuthHeader() !== '${String(before)}'`)
  const header: unknown = await inWindow('auth.getAuthHeader()')
  // The inner template is plain text here and is filled in by the window. The host's token must
  // match the header that the window now uses.
  expect(await inWindow('desktop.getToken().then((token) => `Bearer ${token}`)')).toBe(header)
})

it('continues a LinkedIn run with another resume, as a new task', async () => {
  await inWindow("Object.assign(store.form, { platform: 'linkedin' })")
  expect(await start('Аналитик')).toMatchObject({ ok: true })
  await control('run', { stop: 'resume_needed' })
  await waitFor("store.tasks.at(-1).error === 'resume_needed'")
  // The length before recovery is also the index of the coming task: with two tasks, the old one
  // is at 1 and the new one at 2.
  const known = Number(await inWindow('store.tasks.length'))
  // This test's own file serves as the resume, since it surely exists. JSON.stringify adds the
  // quotes and escapes backslashes in the path.
  const file = JSON.stringify(import.meta.filename)
  expect(await inWindow(`store.recoverTaskResume(store.tasks.at(-1).task_id, ${file})`)).toBe(true)
  await waitFor(`store.tasks[${known - 1}].result?.recovered_to === store.tasks[${known}]?.task_id`)
  expect(await inWindow(`store.cancelTask(store.tasks[${known}].task_id)`)).toBe(true)
  // The next test should start with no scheduled task left over.
  await waitFor('!store.hasScheduledTasks')
})

it('starts the old way with a sidecar that has no scheduler', async () => {
  await inWindow("Object.assign(store.form, { platform: 'hh' })")
  // Only the first request for a task gets the 404.
  await control('faults', { method: 'POST', path: '/tasks', times: 1, status: 404, body: {} })
  // Compares strictly: unlike toMatchObject in the other tests, it allows no further fields, such
  // as those of a task.
  expect(await start('Аналитик')).toEqual({ ok: true })
  expect(await inWindow('store.legacyRunActive')).toBe(true)
  expect(await inWindow('store.cancel()')).toBe('sent')
  await waitFor("store.state.result?.stop_reason === 'cancelled'")
})

it('collects vacancies, applies to the chosen ones, and shows the result', async () => {
  await control('pace', { speed: 50 })
  const wanted = "{ query: 'Аналитик', target_vacancies: 3, platform: 'hh' }"
  expect(await inWindow(`store.reviewCollect(${wanted})`)).toEqual({ ok: true })
  await waitFor("store.state.review.state === 'ready'")
  // Leaves out the first of the three vacancies wanted, hence the two applications expected at the
  // end.
  const chosen = 'store.state.review.items.slice(1).map(({ vid }) => vid)'
  expect(await inWindow(`store.reviewStart(${chosen}, true)`)).toEqual({ ok: true })
  await waitFor('store.state.result !== null && !store.state.running')
  expect(await inWindow('store.state.result.applied')).toBe(2)
})

it('leaves nothing of the user who signs out', async () => {
  await inWindow('auth.logout()')
  expect(await inWindow('[store.tasks.length, store.form.query, store.getSidecar()]')).toEqual([0, '', null])
  expect(await inWindow('desktop.getToken()')).toBeNull()
})
