/*
 * Mounts a list of 25 rows under a stubbed IntersectionObserver and plays the browser by calling
 * the captured listener by hand. Each step reports some groups as in or out of view, waits for the
 * redraw and counts the rows left in every group.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { h, nextTick } from 'vue'
import LazyRows from './LazyRows.vue'

let listen: (entries: object[]) => void

beforeEach(() => {
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(listener: typeof listen) {
        listen = listener
      }
      observe() {}
      unobserve() {}
    },
  )
})

it('leaves a space of the same height for rows that are far away, but keeps the row with the focus', async () => {
  const list = mount(LazyRows, {
    props: { items: Array.from({ length: 25 }, (_, index) => index) },
    slots: { default: ({ item }: { item: unknown }) => h('li', h('button', String(item))) },
    attachTo: document.body,
  })
  await vi.waitUntil(() => list.findAll('ul').length === 3)
  const groups = list.findAll('ul')
  const rows = () => groups.map((group) => group.findAll('li').length)
  // Gives every group a measured height of 640, the number that the emptied group must later carry
  // in its style.
  for (const { element } of groups) element.getBoundingClientRect = () => new DOMRect(0, 0, 900, 640)
  const scroll = (isIntersecting: boolean, ...indexes: number[]) => {
    const boundingClientRect = { top: 0, bottom: 640 }
    listen(indexes.map((index) => ({ target: groups[index]?.element, isIntersecting, boundingClientRect })))
    return nextTick()
  }
  expect(rows()).toEqual([10, 10, 5])

  // Focus goes to a button in group 0. Both groups are then reported as out of view, yet only
  // group 1 may lose its rows.
  list.get('button').element.focus()
  await scroll(false, 0, 1)
  await vi.waitFor(() => expect(rows()).toEqual([10, 0, 5]))
  expect(groups[1]?.element.style.height).toBe('640px')

  await scroll(true, 1)
  expect(rows()).toEqual([10, 10, 5])
  expect(groups[1]?.element.style.height).toBe('')
})
