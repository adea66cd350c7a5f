/*
 * Checks that a folded task list shows one summary line and no cards, and that unfolding it
 * renders a card for every task.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { initAuth } from '@/auth'
import type { RawTask } from '@/lib/SidecarClient'
import { resetRunStore, useRunStore } from '@/stores/run'
import { fakeSidecar } from '../../../../test/ui/fakeSidecar'
import TaskCenter from './TaskCenter.vue'

afterEach(resetRunStore)

it('folds into the line that matters most, and unfolds every card of a long queue', async () => {
  const sidecar = fakeSidecar()
  await initAuth()
  // Task 0 runs and waits for a captcha, and the other 99 are queued. The summary must therefore
  // speak of the one that needs the user, not of the busy counts.
  sidecar.tasks = Array.from({ length: 100 }, (_, n): RawTask => ({
    task_id: `task ${n}`,
    kind: 'apply',
    platform: 'hh',
    state: n === 0 ? 'running' : 'queued',
    attention: n === 0 ? { type: 'captcha' } : null,
  }))
  // Loads the tasks set above, so they have to be in the fake sidecar by now.
  await useRunStore().init()
  const center = mount(TaskCenter, { props: { kind: 'apply', folds: true }, attachTo: document.body })
  await flushPromises()
  expect(center.get('header p').text()).toBe('1 задача требует действия')
  expect(center.findAll('article')).toHaveLength(0)

  await center.get('header button').trigger('click')
  // They are drawn a few at a time, which takes a busy machine a while.
  await vi.waitFor(() => expect(center.findAll('article')).toHaveLength(100), { timeout: 4000 })
})
