import { beforeEach, expect, it } from 'vitest'
import { initAuth } from '@/auth'
import { FOOTER_SECTIONS, SECTIONS } from '@/navigation'
import { fakeSidecar, jwtOf } from '../../../test/ui/fakeSidecar'
import { createAppRouter, installAuthGuard } from '.'

let sidecar: ReturnType<typeof fakeSidecar>
beforeEach(() => {
  sidecar = fakeSidecar()
})

/** Where a window that opens an address ends up. */
async function open(address: string, token: string | null = jwtOf('42')) {
  sidecar.hostToken = token
  await initAuth()
  const router = createAppRouter()
  installAuthGuard(router)
  await router.push(address)
  return router.currentRoute.value
}

it.each([
  ['/settings', '/account/automation'],
  ['/rewrite', '/roast'],
  ['/digest', '/radars'],
  ['/schedule', '/radars'],
  ['/no/such/page', '/'],
  ['/login', '/'],
])('%s leads to %s, or to the sign-in page', async (address, end) => {
  expect((await open(address)).path).toBe(end)
  expect((await open(address, null)).path).toBe('/login')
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
