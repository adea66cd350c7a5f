import { randomUUID } from 'node:crypto'
import type { Sidecar } from '../Sidecar'
import type { Task } from '../state/UserState'

/** The tasks as the window knows them: every change is kept, gets a later time, and is announced. */
export class TaskRecords {
  readonly #sidecar: Sidecar
  #lastChange = 0

  constructor(sidecar: Sidecar) {
    this.#sidecar = sidecar
  }

  create(fields: Pick<Task, 'kind' | 'platform' | 'payload'>): Task {
    const now = this.#now()
    const task: Task = {
      task_id: randomUUID(),
      ...fields,
      ...FRESH,
      created_at: now,
      updated_at: now,
    }
    this.#sidecar.user.tasks.push(task)
    this.#announce(task)
    return task
  }

  change(task: Task, fields: Partial<Task>): void {
    Object.assign(task, fields, { updated_at: this.#now() })
    this.#announce(task)
  }

  /** Puts a task back to its beginning, under the same id. */
  renew(task: Task): void {
    this.change(task, { ...FRESH })
  }

  now(): string {
    return new Date().toISOString()
  }

  /** Strictly later than any time given before: the window orders a task's versions by it. */
  #now(): string {
    this.#lastChange = Math.max(Date.now(), this.#lastChange + 1)
    return new Date(this.#lastChange).toISOString()
  }

  #announce(task: Task): void {
    this.#sidecar.save()
    this.#sidecar.events.send({ type: 'task_update', task })
  }
}

const FRESH = {
  state: 'queued',
  state_label: null,
  progress: 0,
  stats: null,
  result: null,
  attention: null,
  last_message: null,
  error: null,
  waiting_reason: null,
  started_at: null,
  finished_at: null,
} satisfies Partial<Task>
