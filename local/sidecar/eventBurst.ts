/*
 * Creates running tasks, deals numbered progress events out to them in turn, and completes them
 * all at the end. Gaps in a task's `applied` numbers would reveal lost events.
 */
import { setImmediate } from 'node:timers/promises'
import type { TaskRecords } from './runs/TaskRecords'
import type { Sidecar } from './Sidecar'

const EVENTS_PER_TURN = 100

/** Sends many events of many tasks at full speed, to test whether the window keeps up and misses none. */
export async function sendBurst(
  { events }: Sidecar,
  records: TaskRecords,
  taskCount: number,
  eventCount: number,
): Promise<void> {
  const tasks = Array.from({ length: taskCount }, (_, index) => {
    const params = { query: `Нагрузка ${index + 1}`, target_vacancies: 20 }
    const task = records.create({ kind: 'apply', platform: 'hh', payload: { params } })
    records.change(task, { state: 'running', started_at: records.now() })
    return task
  })
  for (let sent = 0; sent < eventCount; sent++) {
    // With 3 tasks, `sent` 7 goes to the task at index 1 as its third event. With no tasks the
    // index is NaN and the loop ends.
    const task = tasks[sent % taskCount]
    if (!task) break
    const applied = Math.floor(sent / taskCount) + 1
    // Stops at 99, since 100 is set on completion.
    const progress = Math.min(99, applied)
    const stats = { applied, skipped: 0, errors: 0 }
    const message = `Отклик отправлен: ${applied}`
    Object.assign(task, { progress, stats, last_message: message })
    events.send({ type: 'progress', task_id: task.task_id, state: 'running', message, progress, stats })
    // Gives the event loop a turn, so that other requests are handled during a long burst.
    if (sent % EVENTS_PER_TURN === 0) await setImmediate()
  }
  for (const task of tasks) {
    records.change(task, { state: 'completed', progress: 100, finished_at: records.now() })
  }
}
