/*
 * Checks that the scroll back to a saved position waits for the leaving page to go, even when the
 * document is already long enough.
 */
import { expect, it, vi } from 'vitest'
import type { RouteLocationNormalized, RouteLocationNormalizedLoaded } from 'vue-router'
import { createPageScrollBehavior } from './pageScrollBehavior'

const at = (path: string) => ({ path }) as RouteLocationNormalized & RouteLocationNormalizedLoaded

it('goes back to the old position when the page is there, however long the other one takes to fade out', async () => {
  vi.spyOn(document.documentElement, 'scrollHeight', 'get').mockReturnValue(5000)
  document.body.innerHTML = '<section class="page-leave-active"></section>'
  const scroll = createPageScrollBehavior({ delayMs: 0 })
  const scrolled = vi.fn()
  const done = Promise.resolve(scroll(at('/funnel'), at('/run'), { left: 0, top: 400 })).then(scrolled)
  // Spans several of the 30 ms polls but stays far below the 3000 ms limit, after which the wait
  // would end by itself.
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(scrolled).not.toHaveBeenCalled()
  document.body.innerHTML = ''
  await done
  expect(scrolled).toHaveBeenCalledWith({ left: 0, top: 400 })
})
