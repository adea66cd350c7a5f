import type { SidecarTask } from '@/lib/SidecarClient'
import {
  isTaskActive,
  isTaskQueued,
  isTaskRecovered,
  isTaskRetryable,
  taskCreatedTime,
  taskNeedsAttention,
} from '@/stores/run'

/** The largest number of finished tasks in the list. */
export const RECENT_TASK_LIMIT = 8

interface TaskGroups {
  active: SidecarTask[]
  /** In starting order. */
  queued: SidecarTask[]
  /** Stopped, and the user has to do something. */
  waiting: SidecarTask[]
  recent: SidecarTask[]
  /** Includes those beyond the limit. */
  recentTotal: number
}

/** Sorts the tasks into groups. Each task is in exactly one. */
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

type TaskTone = 'asking' | 'working' | 'queued' | 'done' | 'failed' | 'muted'

/** Returns the tone that sets a card's colour. */
export function toneOf(task: SidecarTask): TaskTone {
  if (taskNeedsAttention(task)) return 'asking'
  if (isTaskQueued(task)) return 'queued'
  if (isTaskActive(task)) return 'working'
  if (isTaskRecovered(task)) return 'muted'
  return task.state === 'failed' ? 'failed' : task.state === 'completed' ? 'done' : 'muted'
}

/** True for a LinkedIn run that stopped because of its resume and can be continued with another file. */
export function isRecoverable(task: SidecarTask): boolean {
  const lacksResume = task.error === 'resume_needed' || task.result?.stop_reason === 'resume_needed'
  return task.platform === 'linkedin' && task.kind === 'apply' && lacksResume && isTaskRetryable(task)
}
