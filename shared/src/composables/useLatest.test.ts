/*
 * Checks that a request's check turns false for good after a newer request, a changed epoch or the
 * end of the scope.
 */
import { expect, it } from 'vitest'
import { effectScope, ref } from 'vue'
import { useLatest } from './useLatest'

it('lets a newer request, another epoch and the end of the scope overtake', () => {
  const epoch = ref(0)
  const scope = effectScope()
  const latest = scope.run(() => useLatest(epoch)) as ReturnType<typeof useLatest>
  const first = latest.begin()
  const second = latest.begin()
  // Shares generation 2 with `second`, while `first` still holds 1.
  const companion = latest.capture()
  expect([first(), second(), companion()]).toEqual([false, true, true])
  epoch.value++
  expect([second(), companion()]).toEqual([false, false])
  const third = latest.begin()
  expect(third()).toBe(true)
  scope.stop()
  expect([third(), latest.begin()()]).toEqual([false, false])
})
