/*
 * Drives a real router with an in-memory history under fake timers and looks for the loading
 * screen by its id in the document. The route's component is a promise that resolves after a
 * chosen time, so that time stands for the loading of a page's code.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { holdRouteNavigationIndicator, installRouteNavigationIndicator } from './routeNavigationIndicator'

const Page = { render: () => null }
const shell = () => document.getElementById('yvo-route-navigation-indicator')
const after = (ms: number) => new Promise((resolve) => setTimeout(() => resolve(Page), ms))
let uninstall = () => {}

function open(loadingMs: number) {
  const component = () => after(loadingMs) as Promise<typeof Page>
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component }] })
  uninstall = installRouteNavigationIndicator(router)
  // Not awaited: the navigation can only end once the test advances the fake clock.
  void router.push('/')
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  uninstall()
  vi.useRealTimers()
})

it('shows only for pages that take longer than a moment', async () => {
  open(70)
  await vi.advanceTimersByTimeAsync(200)
  expect(shell()).toBeNull()
  uninstall()
  open(300)
  // The screen is due after 80 ms, so it stands at 85 ms; at 305 ms the 300 ms page has loaded.
  await vi.advanceTimersByTimeAsync(85)
  expect(shell()?.getAttribute('role')).toBe('status')
  await vi.advanceTimersByTimeAsync(220)
  expect(shell()).toBeNull()
})

it('stays away while a dialog holds the navigation', async () => {
  open(5000)
  await vi.advanceTimersByTimeAsync(100)
  const release = holdRouteNavigationIndicator()
  const releaseOther = holdRouteNavigationIndicator()
  expect(shell()).toBeNull()
  release()
  // A second call of the same release must not use up the other dialog's hold.
  release()
  await vi.advanceTimersByTimeAsync(500)
  expect(shell()).toBeNull()
  releaseOther()
  await vi.advanceTimersByTimeAsync(80)
  expect(shell()).not.toBeNull()
})
