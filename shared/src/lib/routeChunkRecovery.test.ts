/*
 * Sends a real router with in-memory history to pages whose code fails, hangs or arrives, and
 * checks the dialog that appears in the document. `application` installs the recovery with spies
 * for reload and navigation, and stores the uninstaller for `afterEach`, which thereby also closes
 * a dialog left open. The `missing` loader is shared between tests and rejects unless a test
 * queues another result.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { type SharedRoute, sharedRoutesFor } from '@shared/routes/sharedRoutes'
import { isLeaveGranted } from './leaveQuestion'
import { installRouteChunkRecovery, isRouteChunkLoadError, OVERLAY_ID } from './routeChunkRecovery'

const Page = { render: () => null }
const missing = vi.fn(() =>
  Promise.reject(new TypeError('Failed to fetch dynamically imported module: x.js')),
)
/**
 * Never settles, so only the timeout around the loader can end it.
 */
const hanging = () => new Promise<never>(() => {})

const dialog = () => document.getElementById(OVERLAY_ID)
const button = (text: string) =>
  [...document.querySelectorAll('button')].find(
    (element) => element.textContent === text,
  ) as HTMLButtonElement
const RETRY = 'Повторить загрузку'
const STAY = 'Остаться на странице'
let uninstall = () => {}

function application(manifest: SharedRoute[] = []) {
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/', component: Page },
      { path: '/missing', component: missing },
      { path: '/broken', component: () => Promise.reject(new TypeError('x is undefined')) },
      ...sharedRoutesFor('desktop', manifest),
    ],
  })
  const reload = vi.fn()
  const navigate = vi.fn()
  uninstall = installRouteChunkRecovery(router, { reload, navigate })
  // `push` rejects when a loader fails; the tests look at the dialog instead.
  return { router, reload, navigate, open: (path: string) => router.push(path).catch(() => {}) }
}

function network(online: boolean) {
  // The getter must change before the event goes out, because the dialog reads `onLine` while
  // handling it.
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(online)
  window.dispatchEvent(new Event(online ? 'online' : 'offline'))
}

beforeEach(() => {
  // One element is inert from the start: closing the dialog must leave it so, and free only
  // `main`.
  document.body.innerHTML = '<main><input id="typed"></main><aside inert></aside>'
  document.getElementById('typed')?.focus()
})
afterEach(() => {
  uninstall()
  vi.useRealTimers()
})

it.each([
  [new TypeError('FAILED to fetch dynamically imported module: a.js'), true],
  ['ChunkLoadError', true],
  [new TypeError('x is not a function'), false],
  [undefined, false],
])('tells a missing page from other failures: %s', (error, expected) => {
  expect(isRouteChunkLoadError(error)).toBe(expected)
})

it('keeps the page underneath and gives it back', async () => {
  const { router, open, reload } = application()
  await open('/')
  await open('/broken')
  expect(dialog()).toBeNull()
  await open('/missing')
  expect(document.activeElement).toBe(button(STAY))
  // `main`, made inert by the dialog, and `aside`, inert before. The dialog itself isn't.
  expect(document.querySelectorAll('body > [inert]')).toHaveLength(2)

  // The page's own dialogs don't see the keys of this one.
  const pageKeys = vi.fn()
  // Even a capturing listener on the document comes after the dialog's, which captures on the
  // window.
  document.addEventListener('keydown', pageKeys, true)
  const press = (key: string) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  press('Tab')
  expect(document.activeElement).toBe(button(RETRY))
  press('Escape')
  document.removeEventListener('keydown', pageKeys, true)
  expect(pageKeys).not.toHaveBeenCalled()
  expect(dialog()).toBeNull()
  expect(document.activeElement?.id).toBe('typed')
  expect(document.querySelector('main')?.hasAttribute('inert')).toBe(false)
  expect(document.querySelector('aside')?.hasAttribute('inert')).toBe(true)

  // A retry doesn't ask about unsaved work again.
  await open('/missing')
  // Added only now, so that the retry is the first navigation to meet it. Without the granted
  // leave the guard would stop it and the dialog would stay.
  router.beforeEach(() => isLeaveGranted())
  missing.mockResolvedValueOnce(Page as never)
  button(RETRY).click()
  await flushPromises()
  expect(dialog()).toBeNull()
  expect(router.currentRoute.value.path).toBe('/missing')
  expect(reload).not.toHaveBeenCalled()
})

it('reloads the window if a retry fails too: after an update, its files have other names', async () => {
  const { open, navigate, reload } = application()
  await open('/')
  await open('/missing')
  missing.mockClear()
  button(RETRY).click()
  // The first click has disabled the button, so this one does nothing and the loader runs once.
  button(RETRY).click()
  await flushPromises()
  expect(missing).toHaveBeenCalledOnce()
  expect(document.querySelectorAll(`#${OVERLAY_ID}`)).toHaveLength(1)
  expect(reload).not.toHaveBeenCalled()
  // The failed retry has set `needsReload`, so this click changes the address and reloads instead
  // of pushing the route again.
  button(RETRY).click()
  expect(navigate.mock.calls).toEqual([['/missing']])
  expect(reload).toHaveBeenCalledOnce()

  // The user keeps unsaved work.
  expect(button(RETRY).disabled).toBe(false)
  // The spy leaves the window in place, as a declined reload would. The address has already moved,
  // so a further click reloads without a second `navigate`, and staying goes back one step.
  button(RETRY).click()
  const back = vi.spyOn(history, 'back')
  button(STAY).click()
  expect([navigate.mock.calls.length, back.mock.calls.length]).toEqual([1, 1])
})

it('reloads the window when the very first page is missing', async () => {
  const { open, navigate, reload } = application()
  // No page was open before, so `from.matched` is empty and the retry reloads at once.
  await open('/missing')
  button(RETRY).click()
  expect(reload).toHaveBeenCalledOnce()
  expect(navigate).not.toHaveBeenCalled()
})

it('gives up on a page that never arrives, and then really loads it anew', async () => {
  vi.useFakeTimers()
  const { open, navigate, reload } = application([{ path: '/slow', apps: ['desktop'], component: hanging }])
  await open('/')
  // Not awaited: the navigation can't settle until the fake clock moves.
  void open('/slow')
  await vi.advanceTimersByTimeAsync(44_000)
  expect(dialog()).toBeNull()
  // 44,000 + 1,000 ms reaches the limit of 45,000. A timeout asks for a reload from the first
  // click on.
  await vi.advanceTimersByTimeAsync(1000)
  button(RETRY).click()
  expect(navigate.mock.calls).toEqual([['/slow']])
  expect(reload).toHaveBeenCalledOnce()
})

it('waits for the network', async () => {
  const { open } = application()
  network(false)
  await open('/missing')
  expect(button(RETRY).disabled).toBe(true)
  expect(dialog()?.textContent).toContain('Нет соединения')
  network(true)
  expect(button(RETRY).disabled).toBe(false)
  expect(dialog()?.textContent).toContain('Интерфейс обновился')
})

it('takes from the manifest what belongs to one front end, in order', () => {
  const routes = sharedRoutesFor('desktop', [
    { path: '/old', apps: ['web', 'desktop'], redirect: '/new' },
    { path: '/web', apps: ['web'], component: Page },
    {
      path: '/new',
      apps: ['desktop'],
      component: Page,
      meta: { section: 'funnel', wide: true },
      metaByApp: { desktop: { section: 'funnel' } },
    },
    { path: '/plain', apps: ['desktop'], component: Page },
  ])
  // `metaByApp` replaces `meta` rather than merging with it, so `wide` is gone.
  expect(routes).toEqual([
    { path: '/old', redirect: '/new' },
    { path: '/new', component: Page, meta: { section: 'funnel' } },
    { path: '/plain', component: Page },
  ])
})
