/*
 * Checks when the intro opens and what the service is told about it, against a fake of that
 * service. `calls` records the requests, and `sent` turns them into lines that compare with
 * `STATE` and `COMPLETE`. The first two tests run the gate check directly, with the outcome per
 * account in localStorage. The last one drives the composable around the check and answers its
 * requests late and out of order.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it } from 'vitest'
import { initAuth } from '@/auth'
import { checkOnboardingGate } from '@/lib/onboardingGate'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import { fakeSidecar, jwtOf } from '../../../test/ui/fakeSidecar'
import { useOnboardingGate } from './intro/useOnboardingGate'
import OnboardingOverlay from './OnboardingOverlay.vue'

const KEY = 'yvo_desktop_onboarded:42'
const STATE = 'GET /api/onboarding/state'
const COMPLETE = 'POST /api/onboarding/desktop/complete'

let calls: RecordedCall[]
/**
 * What the service knows of the wizard. With undefined it gives no usable answer, which must
 * neither open the intro nor store a mark.
 */
let serverState: unknown
let reachable: boolean
const sent = () => calls.map(({ method, path }) => `${method} ${path}`)
const check = (pathname = '/') => checkOnboardingGate({ authenticated: true, pathname, accountId: '42' })

// A mark left in localStorage would decide the check of the next test before the service is asked.
beforeEach(() => {
  localStorage.clear()
  reachable = true
  calls = fakeService(({ path }) => {
    if (!reachable) return json({}, 404)
    return path === '/api/onboarding/state' ? { desktop_wizard_done: serverState } : {}
  })
})

it.each([
  [false, { shown: true, stored: null }],
  [true, { shown: false, stored: '1' }],
  [undefined, { shown: false, stored: null }],
])('shows the intro by what the service knows: %j', async (done, expected) => {
  serverState = done
  expect({ shown: await check(), stored: localStorage.getItem(KEY) }).toEqual(expected)
  // On this path the intro stays closed even in the first row, where the same state has just
  // opened it on "/".
  expect(await check('/link-telegram/bot')).toBe(false)
})

it('never comes back once it was finished offline, and tells the service at a later start', async () => {
  reachable = false
  const overlay = mount(OnboardingOverlay, { props: { accountId: '42' }, attachTo: document.body })
  const button = (text: string) =>
    [...document.querySelectorAll('button')].find((each) => each.textContent.trim() === text)
  button('Далее')?.click()
  await overlay.vm.$nextTick()
  button('Пропустить')?.click()
  // One `done` event without arguments. "pending" marks an intro that is finished although the
  // service could not be told.
  expect([overlay.emitted('done'), localStorage.getItem(KEY)]).toEqual([[[]], 'pending'])
  // Requests without a body drop out here, because `flatMap` flattens the empty array. The skip
  // names step 2, since the first button had moved the intro on by one.
  expect(calls.flatMap(({ body }) => body ?? [])).toEqual([
    { event: 'onboarding_shown', metadata: 'desktop:shown' },
    { event: 'onboarding_skip', metadata: 'desktop:step_2' },
  ])

  // Emptied in place, because the fake service goes on adding to this same array.
  calls.length = 0
  expect(await check()).toBe(false)
  reachable = true
  expect(await check()).toBe(false)
  // The first attempt got a 404 and the second went through. Neither check asked for the state, as
  // the pending mark already settles it. The third check below sends nothing more, so the count
  // stays at 2.
  expect(sent()).toEqual([COMPLETE, COMPLETE])
  expect([await check(), sent().length]).toEqual([false, 2])
})

it('answers for one account open nothing for the next, nor what was just finished, nor over a text being typed', async () => {
  fakeSidecar(jwtOf('42'))
  await initAuth()
  // Each request hangs until its resolver is called, and the index is the order in which the
  // requests were sent.
  const answers: ((state: object) => void)[] = []
  calls = fakeService(() => new Promise<object>((resolve) => answers.push(resolve)))
  let changePage = () => {}
  const onboarding = useOnboardingGate({
    // Stands in for the router: it keeps the hook, so that `changePage` can play a navigation.
    afterEach(hook) {
      changePage = hook as () => void
      return () => {}
    },
  })
  const checks = [onboarding.check('/')]
  onboarding.forget()
  // The answer would open the intro, but it belongs to the account that was forgotten while the
  // request ran.
  answers[0]?.({ desktop_wizard_done: false })
  await Promise.all(checks)
  expect(onboarding.gate.value).toBe('checking')

  checks.push(onboarding.check('/'), onboarding.check('/'))
  // The newer of the two checks is answered first. The older answer, index 1, comes after `finish`
  // and must not open the intro again.
  answers[2]?.({ desktop_wizard_done: false })
  await checks[2]
  expect(onboarding.gate.value).toBe('show')
  onboarding.finish()
  answers[1]?.({ desktop_wizard_done: false })
  await Promise.all(checks)
  expect([onboarding.gate.value, sent()]).toEqual(['hide', [STATE, STATE, STATE]])

  document.body.innerHTML = '<input>'
  document.querySelector('input')?.focus()
  const late = onboarding.check('/hh-accounts')
  answers[3]?.({ desktop_wizard_done: false })
  await flushPromises()
  // The answer has arrived, but the focused input holds the intro back until the page changes.
  expect(onboarding.gate.value).toBe('checking')
  changePage()
  await late
  expect(onboarding.gate.value).toBe('show')
})
