/*
 * Runs useLinkedInSchedule with the real run store against a fake sidecar, whose GET returns
 * `stored` and whose PUT replaces it. Every test starts from a loaded, enabled schedule. Leaving
 * the page and coming back is played by stopping the effect scope and calling the composable in a
 * new one, while the draft in the store and the pending save live on.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type EffectScope, effectScope } from 'vue'
import { initAuth } from '@/auth'
import type { LinkedInSchedule } from '@/lib/SidecarClient'
import { resetRunStore, useRunStore } from '@/stores/run'
import { fakeSidecar } from '../../../../test/ui/fakeSidecar'
import { useLinkedInSchedule } from './useLinkedInSchedule'

const store = useRunStore()
const SAVED = { query: 'Analyst', target_vacancies: 5, platform: 'linkedin' }

let sidecar: ReturnType<typeof fakeSidecar>
let scope: EffectScope
let schedule: ReturnType<typeof useLinkedInSchedule>
let stored: object

/**
 * Time is faked and stands still by itself, so waiting for requests means moving the clock, here
 * by 20 ms.
 */
const settle = () => vi.advanceTimersByTimeAsync(20)
const sent = () => sidecar.sent('PUT /linkedin/schedule') as LinkedInSchedule[]

beforeEach(async () => {
  vi.useFakeTimers()
  sidecar = fakeSidecar()
  // Deliberately untidy: the tests expect '9:30' to be shown as '10:00' and the days to be sent in
  // order, and the extra key `kept` must not be sent back.
  stored = { enabled: true, time: '9:30', days: [4, 0], params: SAVED, kept: 1 }
  sidecar.on['GET /filters'] = () => ({})
  sidecar.on['GET /linkedin/schedule'] = () => stored
  sidecar.on['PUT /linkedin/schedule'] = ({ body }) => (stored = body as object)
  await initAuth()
  // A schedule that is switched on can be saved only when the LinkedIn filters are ready.
  await store.ensureLinkedInFilters()
  scope = effectScope()
  schedule = scope.run(() => useLinkedInSchedule())!
  await schedule.loadLinkedinSchedule()
})
afterEach(() => {
  scope.stop()
  resetRunStore()
  vi.useRealTimers()
})

it('keeps its own search until the user takes the form’s, and asks again after every change', async () => {
  expect([schedule.edited.time, schedule.dirty]).toEqual(['10:00', false])
  store.form.query = 'Director'
  // The form's search now differs from the schedule's, but the schedule still uses its own, so
  // there is nothing to save.
  expect([schedule.formDiffers, schedule.dirty]).toEqual([true, false])
  schedule.toggleScheduleDay(2)
  schedule.confirmSchedule(true)
  await schedule.saveLinkedinSchedule()
  expect(sent()).toEqual([{ enabled: true, time: '10:00', days: [0, 2, 4], params: SAVED }])

  schedule.takesForm = true
  schedule.confirmSchedule(true)
  expect(schedule.canSaveLinkedinSchedule).toBe(true)
  store.form.query = 'Director, Berlin'
  expect(schedule.canSaveLinkedinSchedule).toBe(false)
  // A confirmation is compared with the current schedule, so returning to the confirmed search
  // makes it valid again without a second one.
  store.form.query = 'Director'
  await schedule.saveLinkedinSchedule()
  expect(sent()[1]?.params).toMatchObject({ query: 'Director', platform: 'linkedin' })

  // Switching off needs no confirmation, and no search is sent.
  schedule.edited.enabled = false
  await schedule.saveLinkedinSchedule()
  expect(sent()[2]).toMatchObject({ enabled: false, params: null })
})

it.each<[string, () => void]>([
  ['a time', () => (schedule.edited.time = '')],
  ['a day', () => (schedule.edited.days = [])],
  ['a search', () => ((schedule.takesForm = true), (store.form.query = ' '))],
])('isn’t stored without %s', async (_, clear) => {
  clear()
  schedule.confirmSchedule(true)
  // The schedule is changed and confirmed in every case, so only the missing part can stop the
  // save.
  expect([schedule.dirty, await schedule.saveLinkedinSchedule(), sent()]).toEqual([true, false, []])
})

it('keeps edits made during a save, and reads only after it', async () => {
  let answer = () => {}
  sidecar.on['PUT /linkedin/schedule'] = ({ body }) =>
    new Promise((resolve) => (answer = () => resolve((stored = body as object))))
  schedule.edited.time = '08:00'
  schedule.confirmSchedule(true)
  const saved = schedule.saveLinkedinSchedule()
  // Lets the request reach the sidecar, which assigns `answer`, before the next edit is made.
  await settle()
  schedule.edited.time = '07:00'
  const read = schedule.loadLinkedinSchedule()
  await settle()
  // The one request is from the setup. The new read is still waiting for the save, for which it
  // allows 15 seconds.
  expect(sidecar.sent('GET /linkedin/schedule')).toHaveLength(1)
  answer()
  expect(await saved).toBe(true)
  expect([schedule.edited.time, schedule.saved?.time, schedule.saving]).toEqual(['07:00', '08:00', false])
  await read
  expect([schedule.edited.time, schedule.saved?.time, schedule.loading]).toEqual(['07:00', '08:00', false])
})

it('keeps unsaved edits on other pages, and asks before the window closes, until they are stored', async () => {
  // dispatchEvent returns false when a listener has called preventDefault, which is how a page
  // asks before it closes.
  const hasQuestion = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const visitAgain = async () => {
    scope.stop()
    scope = effectScope()
    schedule = scope.run(() => useLinkedInSchedule())!
    await schedule.loadLinkedinSchedule()
  }
  schedule.edited.time = '08:00'
  // Going back to the stored time drops the draft, so nothing is left to warn about.
  schedule.edited.time = '10:00'
  expect(hasQuestion()).toBe(false)

  store.form.query = 'Director'
  schedule.edited.time = '08:00'
  schedule.takesForm = true
  schedule.confirmSchedule(true)
  await visitAgain()
  expect([schedule.edited.time, schedule.nextParams?.query, hasQuestion()]).toEqual([
    '08:00',
    'Director',
    true,
  ])
  // The draft came back, but the confirmation belonged to the page that was left.
  expect(schedule.canSaveLinkedinSchedule).toBe(false)

  // The user leaves while it is being saved.
  schedule.confirmSchedule(true)
  void schedule.saveLinkedinSchedule()
  // The load waits for the save of the previous page, so it reads the new schedule and not the old
  // one.
  await visitAgain()
  expect([schedule.saved?.time, schedule.dirty, hasQuestion()]).toEqual(['08:00', false, false])

  schedule.edited.enabled = false
  resetRunStore()
  expect(hasQuestion()).toBe(false)
})

it('trusts neither a malformed answer nor one of a sidecar that is gone', async () => {
  // An answer without `days` counts as a failed save, even though the request itself succeeded.
  sidecar.on['PUT /linkedin/schedule'] = () => ({ enabled: true })
  schedule.edited.time = '08:00'
  schedule.confirmSchedule(true)
  expect([await schedule.saveLinkedinSchedule(), schedule.unconfirmed]).toEqual([false, true])

  // The sidecar restarts while it answers, so the client that asked is no longer the current one
  // and the answer is dropped.
  sidecar.on['GET /linkedin/schedule'] = () => {
    sidecar.stop()
    sidecar.start()
    return stored
  }
  await schedule.loadLinkedinSchedule()
  expect([schedule.unconfirmed, schedule.canSaveLinkedinSchedule]).toEqual([true, false])
  sidecar.on['GET /linkedin/schedule'] = () => stored
  await settle()
  await schedule.loadLinkedinSchedule()
  // A successful read settles what is stored, which lifts the block on saving.
  expect(schedule.unconfirmed).toBe(false)
})
