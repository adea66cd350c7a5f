import { beforeEach, expect, it, vi } from 'vitest'
import { handleUnauthorized, initAuth } from '@/auth'
import { FOOTER_SECTIONS, SECTIONS } from '@/navigation'
import { useToastState } from '@shared/composables/useToast'
import { isLeaveGranted, leaveWithoutQuestion } from '@shared/lib/leaveQuestion'
import { fakeSidecar, jwtOf } from '../../../test/ui/fakeSidecar'
import { createAppRouter, installAuthGuard, installSessionEndHandler } from '.'

let sidecar: ReturnType<typeof fakeSidecar>
beforeEach(() => {
  sidecar = fakeSidecar()
})

/** Opens a window at an address. */
async function openRouter(address: string, token: string | null = jwtOf('42')) {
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
  await vi.waitFor(() => expect(router.currentRoute.value.path).toBe('/login'))
  expect(messages()).toEqual(['Сессия истекла. Войди ещё раз.'])
  await initAuth()
  await leaveWithoutQuestion(() => router.replace('/'))
  expect(messages()).toEqual([])
})

it('has a page of its own section for every tab', () => {
  const router = createAppRouter()
  for (const { key, tabs } of [...SECTIONS, ...FOOTER_SECTIONS]) {
    for (const { path } of tabs) {
      const { matched, meta } = router.resolve(path)
      expect([matched[0]?.path, meta.section]).toEqual([path, key])
    }
  }
})
