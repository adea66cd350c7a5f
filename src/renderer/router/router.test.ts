/*
 * Runs the real routes and guards against a fake sidecar, which supplies the token and answers the
 * requests about it. `openRouter` signs in before it installs the guard and navigates, because the
 * guard decides by the session that it finds. The tests then follow redirects, the end of a
 * session and a token that looks expired, mostly by the path on which the router comes to rest.
 */
import { afterEach, beforeEach, expect, it, type MockInstance, vi } from 'vitest'
import { handleUnauthorized, initAuth } from '@/auth'
import { FOOTER_SECTIONS, SECTIONS } from '@/navigation'
import { useToastState } from '@shared/composables/useToast'
import { isLeaveGranted, leaveWithoutQuestion } from '@shared/lib/leaveQuestion'
import { HUNG } from '../../../test/ui/fakeService'
import { fakeSidecar, jwtOf, refusal } from '../../../test/ui/fakeSidecar'
import { createAppRouter, installAuthGuard, installSessionEndHandler } from '.'

let sidecar: ReturnType<typeof fakeSidecar>
let listening: MockInstance<typeof window.addEventListener>
beforeEach(() => {
  sidecar = fakeSidecar()
  localStorage.clear()
  listening = vi.spyOn(window, 'addEventListener')
})
afterEach(() => {
  vi.useRealTimers()
  // The router of a test must not hear when the session of the next one ends.
  for (const [type, listener] of listening.mock.calls) window.removeEventListener(type, listener)
})

/** Opens a window at an address. */
async function openRouter(address: string, token: string | null = jwtOf('42')) {
  // An explicit null stays null and opens the window signed out; the default token applies only
  // when the argument is left out.
  sidecar.hostToken = token
  await initAuth()
  const router = createAppRouter()
  installAuthGuard(router)
  await router.push(address)
  return router
}

it.each([
  ['/settings', '/account/automation'],
  ['/rewrite', '/roast'],
  ['/digest', '/radars'],
  ['/schedule', '/radars'],
  ['/no/such/page', '/'],
  ['/login', '/'],
])('%s leads to %s, or to the sign-in page', async (address, end) => {
  expect((await openRouter(address)).currentRoute.value.path).toBe(end)
  expect((await openRouter(address, null)).currentRoute.value.path).toBe('/login')
})

it('says why the sign-in page opens when the session ends, until somebody has signed in', async () => {
  const messages = () => useToastState().toasts.value.map(({ message }) => message)
  const router = await openRouter('/no/such/page')
  installSessionEndHandler(router)
  // A page with unsaved changes, which can't be saved any more.
  router.beforeEach(isLeaveGranted)
  sidecar.jwt = null
  await handleUnauthorized()
  // The session-end handler starts its navigation without anybody awaiting it, so the path has to
  // be polled.
  await vi.waitFor(() => expect(router.currentRoute.value.path).toBe('/login'))
  expect(messages()).toEqual(['Сессия истекла. Войди ещё раз.'])
  await initAuth()
  // The message goes with the first successful navigation to a path other than `/login`, not with
  // the sign-in itself.
  await leaveWithoutQuestion(() => router.replace('/'))
  expect(messages()).toEqual([])
})

it.each([
  ['accepts it, which corrects the clock', () => ({}), '/radars'],
  ['refuses it', () => refusal(401), '/login'],
  ['refuses it, but the sidecar has renewed it', () => refusal(401), '/radars'],
  ['doesn’t answer', () => HUNG, '/login'],
])('asks the service once about a token that looks expired: it %s', async (title, answer, end) => {
  const router = await openRouter('/')
  installSessionEndHandler(router)
  // Unsaved changes outlive the session, so the page must not ask about them.
  router.beforeEach(({ path }) => path !== '/login' || isLeaveGranted())
  sidecar.on['GET /api/auth/me'] = answer
  // An hour in the past, in seconds. The second `initAuth` below replaces the valid token with
  // which the router was opened.
  sidecar.hostToken = jwtOf('42', '', Date.now() / 1000 - 3600)
  sidecar.jwt = title.includes('renewed') ? jwtOf('42', 'renewed') : sidecar.hostToken
  await initAuth()
  vi.useFakeTimers()
  // Both navigations meet the guard while the token looks expired, so they have to share one
  // check.
  const opened = Promise.all([router.push('/market'), router.push('/funnel')])
  await vi.advanceTimersByTimeAsync(3000)
  await opened
  const path = () => router.currentRoute.value.path
  await vi.waitFor(() => expect(path()).not.toBe('/'))
  // A later navigation shows whether the session survived: the guard lets it through or turns it
  // to `/login`. It must not cause a second request either.
  await router.push('/radars')
  expect(path()).toBe(end)
  expect(sidecar.sent('GET /api/auth/me')).toHaveLength(1)
})

it('has a page of its own section for every tab', () => {
  const router = createAppRouter()
  for (const { key, tabs } of [...SECTIONS, ...FOOTER_SECTIONS]) {
    for (const { path } of tabs) {
      const { matched, meta } = router.resolve(path)
      // `resolve` doesn't follow redirects, so a tab without a route of its own would show the
      // catch-all pattern here instead of its path.
      expect([matched[0]?.path, meta.section]).toEqual([path, key])
    }
  }
})
