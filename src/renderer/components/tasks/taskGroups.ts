import type { SidecarTask } from '@/lib/SidecarClient'
import {
  isTaskActive,
  isTaskQueued,
  isTaskRecovered,
  isTaskRetryable,
  taskCreatedTime,
  taskNeedsAttention,
} from '@/stores/run'

/** At most this many finished tasks are listed. */
export const RECENT_TASK_LIMIT = 8

export interface TaskGroups {
  active: SidecarTask[]
  /** In the order in which they will start. */
  queued: SidecarTask[]
  /** Stopped until the user has done something. */
  waiting: SidecarTask[]
  recent: SidecarTask[]
  /** With those that are not listed any more. */
  recentTotal: number
}

/** Where each task stands in the list; every task has one place. */
export function groupTasks(tasks: readonly SidecarTask[]): TaskGroups {
  const active = tasks.filter(isTaskActive)
  const queued = tasks
    .filter(isTaskQueued)
    .sort((one, other) => taskCreatedTime(one) - taskCreatedTime(other))
  const ended = tasks
    .filter((task) => !isTaskActive(task) && !isTaskQueued(task))
    .sort((one, other) => recentTime(other) - recentTime(one))
  const recent = ended.filter((task) => !taskNeedsAttention(task))
  return {
    active,
    queued,
    waiting: ended.filter(taskNeedsAttention),
    recent: recent.slice(0, RECENT_TASK_LIMIT),
    recentTotal: recent.length,
  }
}

function recentTime({ finished_at: finished, updated_at: updated, timestamps }: SidecarTask): number {
  return Date.parse(finished ?? updated ?? timestamps?.finished_at ?? timestamps?.updated_at ?? '') || 0
}

export type TaskTone = 'asking' | 'working' | 'queued' | 'done' | 'failed' | 'muted'

/** What a card's colour tells. */
export function toneOf(task: SidecarTask): TaskTone {
  if (taskNeedsAttention(task)) return 'asking'
  if (isTaskQueued(task)) return 'queued'
  if (isTaskActive(task)) return 'working'
  if (isTaskRecovered(task)) return 'muted'
  return task.state === 'failed' ? 'failed' : task.state === 'completed' ? 'done' : 'muted'
}

/** A LinkedIn run that stopped for want of the right resume goes on with another file, as a new task. */
export function isRecoverable(task: SidecarTask): boolean {
  const lacksResume = task.error === 'resume_needed' || task.result?.stop_reason === 'resume_needed'
  return task.platform === 'linkedin' && task.kind === 'apply' && lacksResume && isTaskRetryable(task)
}
