/*
 * Runs `useOnboarding` against a faked service and localStorage, with a small reactive object in
 * place of the launch account. The first test takes one user per row through the arrival of the
 * dashboard and a dismissal, and compares visibility, the stored mark and the number of requests.
 * The second raises the application total while the checklist is open and expects fresh server
 * state.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { effectScope, reactive } from 'vue'
import { fakeService } from '../../../../test/ui/fakeService'
import { useOnboarding } from './useOnboarding'

const KEY = 'yvo_onb_checklist'

// With a total of 5, an empty store turns into 'done', while a stored 'active' stays and the
// session alone decides whether the checklist is shown.
it.each([
  { name: 'a new user', total: 0, session: false, stored: null, shown: true, kept: 'active' },
  {
    name: 'their first applications',
    total: 5,
    session: true,
    stored: 'active',
    shown: true,
    kept: 'active',
  },
  {
    name: 'an account that was removed',
    total: 5,
    session: false,
    stored: 'active',
    shown: false,
    kept: 'active',
  },
  { name: 'a user of long standing', total: 5, session: true, stored: null, shown: false, kept: 'done' },
  { name: 'a checklist put away', total: 0, session: true, stored: 'done', shown: false, kept: 'done' },
])('the checklist of $name', async ({ total, session, stored, shown, kept }) => {
  const calls = fakeService(() => ({ next_step: 'first_apply', first_apply: false }))
  localStorage.clear()
  if (stored) localStorage.setItem(KEY, stored)
  const account = reactive({ dashboard: null as object | null, session: session ? { id: 1 } : null })
  const scope = effectScope()
  const checklist = scope.run(() => useOnboarding(account as never))!
  // Without a dashboard the total reads as 0, which must not pass for a new user.
  expect(checklist.shown).toBe(false)
  account.dashboard = { stats: { total } }
  await flushPromises()
  // A hidden checklist sends no request, and a shown one sends exactly one.
  expect([checklist.shown, localStorage.getItem(KEY), calls.length]).toEqual([shown, kept, shown ? 1 : 0])
  checklist.dismiss()
  expect([checklist.shown, localStorage.getItem(KEY)]).toEqual([false, 'done'])
  scope.stop()
})

it('the first applications complete the checklist while its page is open', async () => {
  let applied = false
  fakeService(() => ({ next_step: applied ? 'done' : 'first_apply', first_apply: applied }))
  localStorage.clear()
  const account = reactive({ dashboard: { stats: { total: 0 } }, session: { id: 1 } })
  const scope = effectScope()
  const checklist = scope.run(() => useOnboarding(account as never))!
  await flushPromises()
  expect([checklist.hasApplied, checklist.nextStep]).toEqual([false, 'first_apply'])
  applied = true
  // The total going from 0 to 3 flips a watched condition, so the checklist, still shown, loads
  // again.
  account.dashboard = { stats: { total: 3 } }
  await flushPromises()
  expect([checklist.hasApplied, checklist.nextStep]).toEqual([true, 'done'])
  scope.stop()
})
