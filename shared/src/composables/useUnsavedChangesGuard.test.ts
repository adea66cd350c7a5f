/*
 * Mounts a page with the guard in a router that keeps its history in memory, then leaves it by
 * navigation or sign-out. Each test scripts the results of the page's saves, and a failed save
 * leads to the question, which shows as `prompt` being true. The tests then answer it through
 * `resolveLeave` or by clearing `dirty`.
 */
import { mount } from '@vue/test-utils'
import { expect, it, onTestFinished } from 'vitest'
import { defineComponent, ref } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { askToLeave } from '@shared/lib/leaveQuestion'
import { installRouteNavigationIndicator } from '@shared/lib/routeNavigationIndicator'
import { useUnsavedChangesGuard } from './useUnsavedChangesGuard'

/** A page that saves by itself before the user leaves, and asks only when that fails. */
async function openPage(saves: (boolean | Promise<boolean>)[]) {
  const router = createRouter({
    history: createMemoryHistory(),
    routes: ['/', '/next'].map((path) => ({ path, component: {} })),
  })
  await router.push('/')
  onTestFinished(installRouteNavigationIndicator(router, { delayMs: 5 }))
  // The guard consults the callback only while something is unsaved, so the page starts dirty.
  const dirty = ref(true)
  const prompt = ref(false)
  let resolveLeave!: (leave: boolean) => void
  const page = defineComponent(() => {
    const guard = useUnsavedChangesGuard(dirty, ref(false), prompt, async (ask) => {
      // Each decision takes the next scripted result; once they run out, the save counts as
      // failed.
      const saved = await Promise.resolve(saves.shift() ?? false)
      dirty.value = !saved
      return saved || ask()
    })
    resolveLeave = guard.resolveLeave
    return () => null
  })
  mount(page, { global: { plugins: [router] } })
  return { router, dirty, prompt, resolveLeave }
}

it('leaves without a question when the page’s own rule allows it', async () => {
  const { router, prompt } = await openPage([true])
  await router.push('/next')
  expect([router.currentRoute.value.path, prompt.value]).toEqual(['/next', false])
})

it('stays visible while it saves, however long that takes', async () => {
  let finish!: (saved: boolean) => void
  const { router } = await openPage([new Promise((resolve) => (finish = resolve))])
  const leaving = router.push('/next')
  // 50 ms is well past the indicator's delay of 5 ms, so it would be visible by now if the guard
  // didn't hold it back.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(document.querySelector('.route-loading-shell')).toBeNull()
  finish(true)
  await leaving
  expect(router.currentRoute.value.path).toBe('/next')
})

it('goes on when a running save has answered the question', async () => {
  const { router, dirty, prompt } = await openPage([false])
  const leaving = router.push('/next')
  await expect.poll(() => prompt.value).toBe(true)
  // Nobody calls `resolveLeave` here: the guard watches `dirty` and grants the pending request
  // itself.
  dirty.value = false
  await leaving
  expect([router.currentRoute.value.path, prompt.value]).toEqual(['/next', false])
})

it('asks once for a navigation and a sign-out at the same time, and again after “stay”', async () => {
  // The navigation and the sign-out share one decision and use up one `false`; the second is for
  // the navigation after “stay”.
  const { router, prompt, resolveLeave } = await openPage([false, false])
  const leaving = router.push('/next')
  const signOut = askToLeave()
  await expect.poll(() => prompt.value).toBe(true)
  resolveLeave(false)
  await leaving
  expect([await signOut, router.currentRoute.value.path, prompt.value]).toEqual([false, '/', false])
  const again = router.push('/next')
  await expect.poll(() => prompt.value).toBe(true)
  resolveLeave(true)
  await again
  expect(router.currentRoute.value.path).toBe('/next')
})
