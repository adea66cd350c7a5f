/*
 * Checks which changes of a task lead to a system notification and what it says. The first group
 * passes a task and its former state straight to notificationForTaskTransition. The second feeds
 * whole task lists to a tracker, which remembers the state and the attention of each task between
 * calls, so the order of the calls matters there. The last cases check the names that the
 * notifications use.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import type { SidecarTask } from './SidecarClient'
import { notificationForTaskTransition, TaskNotificationTracker, taskTitle } from './taskNotifications'

/**
 * The given fields are merged at the top level alone, so a test that passes its own payload also
 * loses the query "Product analyst".
 */
const task = (fields: Partial<SidecarTask> = {}): SidecarTask => ({
  task_id: 'a',
  kind: 'apply',
  platform: 'linkedin',
  state: 'running',
  progress: 0,
  payload: { params: { query: 'Product analyst' } },
  ...fields,
})
const captcha = { type: 'captcha', message: 'Реши капчу в окне браузера.' }

describe('a change of a task', () => {
  it.each<[string, Partial<SidecarTask>, string, string]>([
    ['completed', {}, 'Задача завершена · LinkedIn', 'Product analyst'],
    ['failed', {}, 'Задача остановлена · LinkedIn', 'Product analyst. Её можно повторить в диспетчере.'],
    ['interrupted', {}, 'Задача остановлена · LinkedIn', 'Product analyst. Её можно повторить в диспетчере.'],
    [
      'needs_attention',
      { finished_at: '2026-01-01T10:00:00Z', attention: 'Нужен вход' },
      'Нужно действие · LinkedIn',
      'Product analyst. Войди в аккаунт и повтори задачу.',
    ],
    [
      'running',
      { attention: captcha },
      'Нужно действие · LinkedIn',
      'Product analyst. Открой Zelvora и заверши действие.',
    ],
  ])('to %s tells what happened and what to do', (state, fields, title, body) => {
    // The former state is "running" in each case. The last row therefore has no change of state:
    // its captcha, compared with no earlier attention, is what brings the notification.
    expect(notificationForTaskTransition(task({ state, ...fields }), 'running')).toEqual({
      taskId: 'a',
      title,
      body,
    })
  })

  it.each(['cancelled', 'queued', 'running', 'cancelling'])('to %s is no news', (state) => {
    // "starting" differs from all four states, so the result comes from the default branch of the
    // switch and not from the check for an equal state.
    expect(notificationForTaskTransition(task({ state }), 'starting')).toBeUndefined()
  })
})

describe('the tracker', () => {
  let tracker: TaskNotificationTracker
  const titles = (...tasks: SidecarTask[]) => tracker.update(tasks).map(({ title }) => title)
  beforeEach(() => (tracker = new TaskNotificationTracker()))

  it('says nothing of what it sees for the first time, whenever that is', () => {
    const done = task({ state: 'completed' })
    expect(titles(done)).toEqual([])
    // The tracker is seeded by now, but "b" has no snapshot yet, so even its failure is taken as a
    // starting point.
    expect(titles(done, task({ task_id: 'b', state: 'failed' }))).toEqual([])
    tracker.reset()
    expect(titles(task({ task_id: 'b', state: 'completed' }))).toEqual([])
    tracker.seed([task()])
    // seed() has replaced the snapshots with a running "a", which makes the finished one a change
    // again.
    expect(titles(done)).toEqual(['Задача завершена · LinkedIn'])
  })

  it('tells of each captcha once, though the task goes on running', () => {
    const asking = task({ attention: captcha })
    titles(task())
    expect(titles(asking)).toHaveLength(1)
    // Attention is compared as a text made of its members, so a new object with the same message
    // is the same captcha, and progress plays no part.
    expect(titles(task({ attention: { ...captcha }, progress: 7 }))).toEqual([])
    expect(titles(task({ attention: null }))).toEqual([])
    // The call with null stored an empty attention, so the same captcha now counts as a new one.
    expect(titles(asking)).toHaveLength(1)
  })
})

it.each([
  [{ kind: 'networking', payload: { params: { mode: 'execute' } } }, 'Отправка инвайтов'],
  [{ kind: 'networking', payload: { company: 'Acme', role: ' ' } }, 'Поиск рекрутёров · Acme'],
  [{ kind: 'networking', payload: {} }, 'Поиск рекрутёров'],
  [{ payload: { params: { query: '  ' } } }, 'Отклики на вакансии'],
] satisfies [Partial<SidecarTask>, string][])('names %j', (fields, title) => {
  // A blank company or role is dropped before the parts are joined: "Acme" with " " gives "Acme"
  // and not "Acme /  ".
  expect(taskTitle(task(fields))).toBe(title)
})
