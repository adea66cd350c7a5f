/*
 * Feeds sidecar events into the store and checks the sidebar's numbers for a run without a task,
 * first alone and then beside a queued task.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { initAuth } from '@/auth'
import { resetRunStore, useRunStore } from '@/stores/run'
import { fakeSidecar } from '../../../../test/ui/fakeSidecar'
import { useTaskCounts } from './useTaskCounts'

it('counts a run that has no task also while others wait for it', async () => {
  onTestFinished(() => resetRunStore())
  const sidecar = fakeSidecar()
  await initAuth()
  await useRunStore().init()
  const { apply, active, queued } = useTaskCounts()
  // Names no task, so it can only be counted through the single run.
  sidecar.emit({ type: 'progress', progress: 30 })
  await vi.waitFor(() => expect([apply.legacy, active.value]).toEqual([true, 1]))

  sidecar.emit({
    type: 'task_update',
    task: { task_id: 'a', kind: 'apply', platform: 'hh', state: 'queued' },
  })
  await vi.waitFor(() => expect(queued.value).toBe(1))
  // The run still counts as active, although two entries now make `legacy` false.
  expect([apply.active, active.value]).toEqual([1, 1])
})
