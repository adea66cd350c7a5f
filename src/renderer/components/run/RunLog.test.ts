/*
 * Mounts the log with 1234 lines and checks that the newest is there at once, while the older rows
 * may follow later.
 */
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import RunLog from './RunLog.vue'

it('shows the newest lines of a long log at once, then the older ones above them', async () => {
  const line = (id: number) => ({ id, state: '', message: `Отклик ${id}` })
  const lines = Array.from({ length: 1234 }, (_, index) => line(index + 1))
  const log = mount(RunLog, { props: { lines } })
  const shown = () => log.findAll('li').map((row) => row.text())
  expect(shown().at(-1)).toBe('Отклик 1234')
  expect(shown().length).toBeLessThan(500)

  await log.setProps({ lines: [...lines, line(1235)] })
  // The other rows arrive asynchronously, so the test polls until all 1235 exist and only then
  // compares their order.
  await vi.waitUntil(() => shown().length === 1235, { timeout: 20_000 })
  expect(shown()).toEqual([...lines, line(1235)].map(({ message }) => message))
})
