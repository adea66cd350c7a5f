import { randomUUID } from 'node:crypto'
import type { Sidecar } from '../Sidecar'
import type { Task } from '../state/UserState'

/** Creates and changes tasks. Each change is saved and sent to the window. */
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

  /** Resets a task, which keeps its id. */
  renew(task: Task): void {
    this.change(task, { ...FRESH })
  }

  now(): string {
    return new Date().toISOString()
  }

  /** Returns a later time with each call, because the window uses it to find the newest version of a task. */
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
