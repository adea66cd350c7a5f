/*
 * Tests that ticks in the resume checklist are neither lost nor given to the wrong user. A tick
 * goes into a record on the device and, after a short delay, to the fake service, which keeps one
 * list per user in `lists`. The tests make saving fail, hang or meet another signed-in user, then
 * compare the PUT bodies, the stored record and the page. Timers are faked, so a delayed save
 * happens when `wait` moves the clock.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApi } from '@shared/api'
import { checklistStorageKey } from '@shared/lib/resumeChecklistStorage'
import { onServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import ResumeChecklist from './ResumeChecklist.vue'

const PHOTO = 'Фото выбрано с учётом роли'
const CITY = 'Указаны реальный город и формат работы'

/** What the server has, by user. */
let lists: Record<number, string[]>
/**
 * Decides both whose id the service reports and whose list it reads and writes.
 */
let signedIn: number
/** Takes the place of an answer, by method. */
let special: Record<string, () => Response | object | Promise<Response | object>>

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  lists = { 7: ['v2_photo'], 8: [] }
  signedIn = 7
  special = {}
  createApi(() => 'Bearer token')
})
afterEach(() => {
  vi.useRealTimers()
  createApi(() => '')
})

function answer({ method, path, body }: RecordedCall) {
  // Comes before `special`, so replacing GET answers for the checklist leaves the question of who
  // is signed in working.
  if (path === '/api/auth/me') return { user_id: signedIn }
  const own = special[method]
  if (own) return own()
  if (method === 'GET') return { checked: lists[signedIn] }
  lists[signedIn] = (body as { checked: string[] }).checked
  return { ok: true }
}

async function openPage() {
  const calls = fakeService(answer)
  const page = mount(ResumeChecklist)
  await flushPromises()
  const box = (label: string) => page.get<HTMLInputElement>(`input[aria-label="${label}"]`)
  return {
    page,
    box,
    // Flips the box from its present state, so a second call for the same label takes the tick
    // back.
    tick: (label: string) => box(label).setValue(!box(label).element.checked),
    sent: () => calls.filter(({ method }) => method === 'PUT').map(({ body }) => body),
    // Counts reads and writes of the checklist alike.
    asked: () => calls.filter(({ path }) => path.startsWith('/api/resume-checklist')).length,
  }
}

/**
 * Half a second is enough for the page to send ticks it has been holding back.
 */
async function wait() {
  await vi.advanceTimersByTimeAsync(500)
  await flushPromises()
}

it('keeps ticks that did not reach the server, and applies them to its list on the next visit', async () => {
  const first = await openPage()
  expect(first.page.text()).toContain('1 / 28 (4%)')
  special.PUT = () => ({ error: 'not_saved' })
  await first.tick(PHOTO)
  await first.tick(CITY)
  await wait()
  expect(first.page.text()).toContain('Твои изменения сохранены на этом устройстве')
  first.page.unmount()

  // Meanwhile the server's list has gained a tick from elsewhere. The two changes made offline are
  // applied to it one by one: photo goes, location comes and languages stays, which makes 2 of 28.
  // Sending the old list as a whole would have lost languages.
  special = {}
  lists[7] = ['v2_photo', 'v2_languages']
  const { page, box, sent } = await openPage()
  expect([box(PHOTO).element.checked, box(CITY).element.checked]).toEqual([false, true])
  expect(page.text()).toContain('2 / 28 (7%)')
  expect(sent()).toEqual([{ checked: ['v2_languages', 'v2_location'], owner_id: 7 }])
  expect(JSON.parse(localStorage.getItem(checklistStorageKey(7)) ?? '')).toMatchObject({ pending: [] })
})

it('sends a burst of ticks once, and those made during the request afterwards', async () => {
  const { tick, sent } = await openPage()
  let finish!: (answer: object) => void
  special.PUT = () => new Promise((resolve) => (finish = resolve))
  await tick(CITY)
  await tick(PHOTO)
  await wait()
  // Ticks the photo again while the first request is open. It must wait, because two requests at
  // once could be stored in the wrong order.
  await tick(PHOTO)
  await wait()
  expect(sent()).toHaveLength(1)
  delete special.PUT
  // The replaced PUT stored nothing, so the test itself puts in what the first request carried.
  lists[7] = ['v2_location']
  finish({ ok: true })
  await flushPromises()
  await wait()
  expect(sent()).toEqual([
    { checked: ['v2_location'], owner_id: 7 },
    { checked: ['v2_location', 'v2_photo'], owner_id: 7 },
  ])
})

it('drops criteria that no longer exist, here and on the server', async () => {
  // The first id is none of the page's criteria. It must not count as a tick, and the server gets
  // the list without it.
  lists[7] = ['v1_photo', 'v2_photo']
  const { page, sent } = await openPage()
  expect(page.text()).toContain('Критерии обновлены')
  expect(sent()).toEqual([{ checked: ['v2_photo'], owner_id: 7 }])
})

// Broken JSON, an older version, and a current one whose pending changes are null, have a
// `checked` that is no boolean, or name an unknown criterion. In each case the server's list
// stands and nothing is sent back.
it.each([
  'no JSON',
  JSON.stringify({ version: 2, checked: ['v2_photo'], pending: [] }),
  JSON.stringify({
    version: 3,
    checked: [],
    pending: [null, { token: 'a', id: 'v2_photo', checked: 'no' }, { token: 'b', id: 'v1', checked: true }],
  }),
])('ignores what it cannot use of a stored record: %s', async (record) => {
  localStorage.setItem(checklistStorageKey(7), record)
  const { page, sent } = await openPage()
  expect(page.text()).toContain('1 / 28')
  expect(sent()).toEqual([])
})

it('shows the list of another user who has signed in, and keeps the former one’s ticks for later', async () => {
  const { page, tick, sent } = await openPage()
  const reset = vi.fn()
  const stop = onServerStateEvent(reset)
  // The user changes while the page still shows the list of user 7, and the tick is made on that
  // list.
  signedIn = 8
  await tick(CITY)
  await wait()
  // Unsubscribes before the expectations, so a failing one leaves no listener behind for later
  // tests.
  stop()
  expect(reset.mock.calls).toEqual([['session-reset']])
  expect(page.text()).toContain('0 / 28 (0%)')
  expect(page.text()).not.toContain('Аккаунт изменился')
  // The tick belongs to user 7: it is not sent for user 8, and waits in the record under the key
  // of user 7.
  expect(sent()).toEqual([])
  expect(localStorage.getItem(checklistStorageKey(7))).toContain('"id":"v2_location"')
})

it('stops when the server keeps answering that the owner has changed, and lets the user try again', async () => {
  special.GET = () => json({ detail: 'checklist_owner_changed' }, 409)
  const { page, box, asked } = await openPage()
  await wait()
  // The first request and one retry; without that limit the page would go on asking for as long as
  // the answer stays the same.
  expect(asked()).toBe(2)
  expect(page.text()).toContain('Аккаунт изменился')
  expect(box(PHOTO).element.disabled).toBe(true)
  special = {}
  await page.get('[role="alert"] button').trigger('click')
  await flushPromises()
  expect(page.text()).not.toContain('Аккаунт изменился')
  expect(box(PHOTO).element.checked).toBe(true)
})
