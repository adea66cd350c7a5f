/*
 * Checks with fake timers which figure a tile shows before, during and after it counts to a value.
 * The last figure is remembered by title even after an unmount, so the separate titles keep one
 * case from starting at the number of another.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import StatCard from './StatCard.vue'

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
})

const place = (value: string | number, title = 'Медиана') => {
  const tile = mount(StatCard, { props: { title, value } })
  return { ...tile, tile, figure: () => tile.get('.value').text() }
}

it('counts up at the first visit only, and later from the figure on the screen', async () => {
  const first = place('12 000 ₽')
  expect(first.figure()).toBe('0 ₽')
  // A count lasts 700 ms: this stops it on its way, and the next 500 ms carry it past the end.
  await vi.advanceTimersByTimeAsync(300)
  expect(first.figure()).toMatch(/^(9|10) \d{3} ₽$/)
  await vi.advanceTimersByTimeAsync(500)
  expect(first.figure()).toBe('12 000 ₽')
  first.tile.unmount()

  const again = place('12 000 ₽')
  expect(again.figure()).toBe('12 000 ₽')
  await again.tile.setProps({ value: '2 000 ₽' })
  expect(again.figure()).toBe('12 000 ₽')
  await vi.advanceTimersByTimeAsync(300)
  const onItsWay = again.figure()
  expect(onItsWay).toMatch(/^[3-5] \d{3} ₽$/)
  // A value that arrives in mid-count starts a new count from the figure on the screen, so the
  // number doesn't jump.
  await again.tile.setProps({ value: '14 000 ₽' })
  expect(again.figure()).toBe(onItsWay)
  await vi.advanceTimersByTimeAsync(800)
  expect(again.figure()).toBe('14 000 ₽')
})

it('shows at once what can’t be counted to', async () => {
  const { tile, figure } = place('—', 'Сэкономлено')
  expect(figure()).toBe('—')
  await tile.setProps({ value: '5 мин' })
  await vi.advanceTimersByTimeAsync(800)
  await tile.setProps({ value: '2 ч' })
  // Minutes and hours differ in form, so the new value appears without a count and no time has to
  // pass.
  expect(figure()).toBe('2 ч')

  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList)
  expect(place(12.6, 'Конкуренция').figure()).toBe('12,6')
})
