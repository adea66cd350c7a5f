/*
 * Turns queued tasks into runs, and writes what happens in a run back into its task. Tasks enter
 * through create, retry or recover, which all lead to pump; it asks #whyWait about each queued
 * task and starts those that have no reason to wait. While a run is active, its callbacks send
 * events and update the task's record. When it ends, #finish stores the outcome and pumps again,
 * so that a freed board goes to the next task.
 */
import { existsSync } from 'node:fs'
import { refuse } from '../body'
import type { Sidecar } from '../Sidecar'
import {
  type ApplyParams,
  BOARD_NAME,
  isUnfinished,
  type NetworkingParams,
  type Task,
} from '../state/UserState'
import { endingOf } from './endings'
import { Run } from './Run'
import { RunBrowser } from './RunBrowser'
import { activeAccountId, applyWork, networkingWork, type Work } from './runWork'
import { TaskRecords } from './TaskRecords'

/**
 * 'completed' is left out on purpose: endingOf gives that state to a run stopped by 'daily_limit'
 * too, so such a task can't be retried although it has an error.
 */
const RETRYABLE: Task['state'][] = ['failed', 'cancelled', 'interrupted', 'needs_attention']

/** Runs tasks in parallel: one per job board, and at most `maxParallel` in total. */
export class Scheduler {
  readonly maxParallel: number
  readonly records: TaskRecords
  readonly #sidecar: Sidecar
  /**
   * Runs by task id, from #start until #finish. An entry here, not the task's state, is what makes
   * a board or a slot count as taken.
   */
  readonly #runs = new Map<string, Run>()

  constructor(sidecar: Sidecar) {
    this.#sidecar = sidecar
    this.maxParallel = sidecar.scenario.maxParallel ?? 2
    this.records = new TaskRecords(sidecar)
  }

  create(kind: Task['kind'], platform: Task['platform'], params: ApplyParams | NetworkingParams): Task {
    // The HH account is fixed now, so a task that waits or is retried still runs for the account
    // that was active when it was created.
    const account = platform === 'hh' ? activeAccountId(this.#sidecar) : undefined
    const payload = account === undefined ? { params } : { params, hh_account_id: account }
    const task = this.records.create({ kind, platform, payload })
    this.pump()
    return task
  }

  cancel(id: string): Task {
    const task = this.task(id)
    const run = this.#runs.get(id)
    if (run) {
      // A running task only becomes 'cancelling' here; its final state is written by #finish when
      // the run ends. A second cancel changes nothing and still returns the task.
      if (task.state !== 'cancelling') {
        this.records.change(task, { state: 'cancelling', state_label: 'cancelling', attention: null })
        run.cancel()
      }
    } else if (isUnfinished(task)) {
      this.records.change(task, {
        ...endingOf('cancelled'),
        finished_at: this.records.now(),
        waiting_reason: null,
      })
    } else {
      throw refuse(409, 'task_finished')
    }
    return task
  }

  retry(id: string): Task {
    const task = this.task(id)
    const result = JSON.stringify([task.error, task.result])
    if (isUnfinished(task) || !RETRYABLE.includes(task.state) || task.result?.recovered_to) {
      throw refuse(409, 'task_not_retryable')
    }
    // The application may have reached the employer, so a repeat could send it twice. Searching
    // the JSON text finds the reason both in the task's error and in the results of single
    // vacancies.
    if (task.platform === 'linkedin' && result.includes('submission_unknown'))
      throw refuse(409, 'submission_unknown')
    this.records.renew(task)
    this.pump()
    return task
  }

  /** Continues a task that needs a resume file, as a new task with this file. */
  recover(id: string, resumePath: string): Task {
    const task = this.task(id)
    if (isUnfinished(task) || task.error !== 'resume_needed' || task.result?.recovered_to) {
      throw refuse(409, 'task_not_recoverable')
    }
    if (!existsSync(resumePath)) throw refuse(422, 'resume_not_found')
    const params = { ...task.payload.params, resume_path: resumePath }
    const next = this.create(task.kind, task.platform, params)
    // This link also blocks a second recovery and a retry of the old task.
    this.records.change(task, { result: { ...task.result, recovered_to: next.task_id } })
    return next
  }

  task(id: string): Task {
    const task = this.#sidecar.user.tasks.find(({ task_id: other }) => other === id)
    if (!task) throw refuse(404, 'task_not_found')
    return task
  }

  runOf(id: string): Run | undefined {
    return this.#runs.get(id)
  }

  get running(): Run[] {
    return [...this.#runs.values()]
  }

  /** Starts all queued tasks that can run now. Call it whenever the browser or a board may have become free. */
  pump(): void {
    for (const task of this.#sidecar.userOrNull?.tasks ?? []) {
      if (task.state !== 'queued') continue
      const reason = this.#whyWait(task)
      // A started task takes its board and slot at once, so later tasks in this loop already see
      // them as taken. An unchanged reason isn't written again, because each change is saved and
      // sent to the window.
      if (!reason) this.#start(task)
      else if (task.waiting_reason !== reason) this.records.change(task, { waiting_reason: reason })
    }
  }

  /**
   * Returns why a task must wait, or null if it can start. With a limit of 2 and runs on HH and
   * LinkedIn, another HH task gets 'run_already_active', and a task for a third board gets
   * 'quota_capacity'.
   */
  #whyWait({ platform }: Task): string | null {
    if (this.#sidecar.browserUse) return 'local_resource_busy'
    const running = this.#sidecar.user.tasks.filter(({ task_id: id }) => this.#runs.has(id))
    if (running.some((other) => other.platform === platform)) {
      return platform === 'linkedin' ? 'platform_lane_busy' : 'run_already_active'
    }
    return running.length >= this.maxParallel ? 'quota_capacity' : null
  }

  #start(task: Task): void {
    const { params, hh_account_id: accountId } = task.payload
    const work =
      task.kind === 'networking'
        ? networkingWork(this.#sidecar, params as NetworkingParams)
        : applyWork(this.#sidecar, params as ApplyParams, { accountId })
    const run = new Run(
      work.program,
      {
        onStep: ({ message, progress }) => {
          const step = { state_label: 'running', progress, stats: work.stats(), last_message: message }
          this.#sendEvent('progress', task, { state: 'running', message, progress, stats: step.stats })
          this.records.change(task, { ...step, attention: null })
        },
        onNeed: (need, message) => {
          this.#sendEvent(need, task, { message })
          const attention = { type: need, message }
          this.records.change(task, { state_label: need, attention, last_message: message })
        },
        onEnd: (stopReason) => this.#finish(task, work, stopReason),
      },
      this.#sidecar.pace,
      new RunBrowser(this.#sidecar.windows, BOARD_NAME[task.platform]),
    )
    this.#runs.set(task.task_id, run)
    // The task may have waited for hours.
    void this.#sidecar.reports.learnLimits()
    this.records.change(task, {
      state: 'running',
      state_label: 'starting',
      waiting_reason: null,
      started_at: this.records.now(),
    })
    // Sessions are checked here and not in create, because one may be gone after a long wait.
    // endingOf turns this reason into 'needs_attention', which can be retried.
    if (!this.#sidecar.user.sessions.includes(task.platform)) return run.stop('auth_required')
    run.showBrowser((params as ApplyParams).show_browser === true)
    run.step()
  }

  #finish(task: Task, work: Work, stopReason: string): void {
    this.#runs.delete(task.task_id)
    const ending = endingOf(stopReason)
    const result = work.result(stopReason)
    // Only an ending without an error shows 100. A run that 'daily_limit' stops at 40 stays at 40.
    const progress = ending.state === 'completed' && !ending.error ? 100 : task.progress
    this.#sendEvent('run_finished', task, { state: 'finishing', progress, stats: work.stats(), result })
    this.records.change(task, {
      ...ending,
      progress,
      result,
      stats: work.stats(),
      state_label: ending.state === 'completed' ? 'done' : null,
      attention: null,
      finished_at: this.records.now(),
    })
    // Must come after the run is deleted from #runs, or #whyWait would still find its board busy.
    this.pump()
  }

  #sendEvent(type: string, { task_id: id }: Task, fields: Record<string, unknown>): void {
    this.#sidecar.events.send({ type, task_id: id, ...fields })
  }
}
