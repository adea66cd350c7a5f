import type { LinkedInVacancyResult, RawTask, SidecarTask } from '@/lib/SidecarClient'

/** Rules about tasks, without state. */

const ACTIVE_TASK_STATES = new Set(['starting', 'running', 'cancelling'])
const QUEUED_TASK_STATES = new Set(['queued', 'pending'])
const RETRYABLE_TASK_STATES = new Set(['failed', 'cancelled', 'interrupted'])
/** The user has to do something, during the task or after it has stopped for that reason. */
const ATTENTION_TASK_STATES = new Set(['needs_attention', 'attention'])

const MAX_VACANCY_RESULTS = 200

/** The result of a run. Missing counters are 0. */
export interface RunResult {
  applied: number
  skipped: number
  errors: number
  already_applied?: number
  /** This one and the next two are for a LinkedIn check that sends nothing. */
  checked: number
  needs_input: number
  resume_needed: number
  check_mode: boolean
  /** At most 200. */
  vacancy_results: LinkedInVacancyResult[]
  stop_reason?: string
  /** Counts by reason. */
  skip_reasons?: Record<string, unknown>
}

export interface LiveStats {
  applied: number
  skipped: number
  errors: number
  check_mode?: true
  checked?: number
  needs_input?: number
  resume_needed?: number
}

export interface TaskLogLine {
  id: number
  state: string
  message: string
}

/** Where a version of a task comes from: a task list, the answer to a request, an event, or the store itself. */
export type TaskSource = 'snapshot' | 'mutation' | 'sse' | 'local'

type Fields = Record<string, unknown> | null | undefined

export function normalizeTask(task: RawTask): SidecarTask {
  const { payload, progress } = task as { payload?: unknown; progress?: unknown }
  return {
    ...(task as SidecarTask),
    payload: typeof payload === 'object' && payload ? (payload as SidecarTask['payload']) : {},
    progress: typeof progress === 'number' ? progress : 0,
  }
}

function parsedTaskTime(time: string | null | undefined): number {
  return Date.parse(time ?? '') || 0
}

export function taskUpdatedTime(task: RawTask): number {
  return parsedTaskTime(task.updated_at ?? task.timestamps?.updated_at)
}

export function taskCreatedTime(task: RawTask): number {
  return parsedTaskTime(task.created_at ?? task.timestamps?.created_at)
}

export function taskStartedAt(task: SidecarTask): number | null {
  const { timestamps } = task
  return (
    parsedTaskTime(task.started_at ?? timestamps?.started_at ?? task.created_at ?? timestamps?.created_at) ||
    null
  )
}

export function isFinishedTask(task: SidecarTask): boolean {
  return Boolean(task.finished_at || task.timestamps?.finished_at)
}

export function isTaskActive(task: SidecarTask): boolean {
  return ATTENTION_TASK_STATES.has(task.state) ? !isFinishedTask(task) : ACTIVE_TASK_STATES.has(task.state)
}

export function isTaskQueued(task: SidecarTask): boolean {
  return QUEUED_TASK_STATES.has(task.state)
}

/** Another task continues this one with a new resume. */
export function isTaskRecovered(task: SidecarTask): boolean {
  const successor = task.result?.recovered_to
  return typeof successor === 'string' && successor !== ''
}

export function taskNeedsAttention(task: SidecarTask): boolean {
  if (isTaskRecovered(task)) return false
  if (ATTENTION_TASK_STATES.has(task.state)) return true
  const { attention } = task
  return isTaskActive(task) && (typeof attention === 'string' ? attention.trim() !== '' : Boolean(attention))
}

export function isTaskRetryable(task: SidecarTask): boolean {
  if (isTaskRecovered(task)) return false
  // LinkedIn may have received the application, and it must not be sent twice.
  const unconfirmed = [task.error, task.result, task.stats, task.attention]
  if (task.kind === 'apply' && task.platform === 'linkedin' && holds(unconfirmed, 'submission_unknown')) {
    return false
  }
  return ATTENTION_TASK_STATES.has(task.state) ? isFinishedTask(task) : RETRYABLE_TASK_STATES.has(task.state)
}

function holds(value: unknown, text: string): boolean {
  if (typeof value !== 'object' || value === null) return value === text
  return Object.values(value).some((member) => holds(member, text))
}

/**
 * Returns whether an incoming version of a task replaces the stored one. Lists, answers and events arrive in any
 * order. A list may be older than the last event, so it must be strictly newer to win. The same holds for an answer
 * when another version has arrived since its request was sent (`revision` is above `baselineRevision`).
 */
export function shouldReplaceTask(
  mirrored: RawTask | undefined,
  incoming: RawTask,
  {
    source = 'local',
    revision = 0,
    baselineRevision,
  }: { source?: TaskSource; revision?: number; baselineRevision?: number } = {},
): boolean {
  if (!mirrored) return true
  const overtaken = source === 'mutation' && baselineRevision !== undefined && revision > baselineRevision
  const lead = taskUpdatedTime(incoming) - taskUpdatedTime(mirrored)
  return source === 'snapshot' || overtaken ? lead > 0 : lead >= 0
}

export function byCreation(a: SidecarTask, b: SidecarTask): number {
  return taskCreatedTime(a) - taskCreatedTime(b) || (a.task_id < b.task_id ? -1 : 1)
}

/** Returns the task that was created last; among equals, the one that was updated last. */
export function latestTask(tasks: readonly SidecarTask[]): SidecarTask | undefined {
  return tasks.reduce<SidecarTask | undefined>((latest, task) => {
    if (!latest) return task
    const later =
      taskCreatedTime(task) - taskCreatedTime(latest) || taskUpdatedTime(task) - taskUpdatedTime(latest)
    return later > 0 ? task : latest
  }, undefined)
}

export function resultOf(raw: Fields): RunResult | null {
  if (!raw) return null
  const { already_applied: alreadyApplied, stop_reason: stopReason, skip_reasons: skipReasons } = raw
  return {
    ...basicCounts(raw),
    ...(typeof alreadyApplied === 'number' && { already_applied: alreadyApplied }),
    ...checkCounts(raw),
    check_mode: raw.check_mode === true,
    vacancy_results: Array.isArray(raw.vacancy_results)
      ? (raw.vacancy_results.slice(0, MAX_VACANCY_RESULTS) as LinkedInVacancyResult[])
      : [],
    ...(typeof stopReason === 'string' && { stop_reason: stopReason }),
    ...(typeof skipReasons === 'object' &&
      skipReasons && { skip_reasons: skipReasons as Record<string, unknown> }),
  }
}

export function liveStatsOf(stats: Fields): LiveStats | null {
  if (!stats) return null
  return {
    ...basicCounts(stats),
    ...(stats.check_mode === true && { check_mode: true, ...checkCounts(stats) }),
  }
}

const count = (value: unknown) => (typeof value === 'number' ? value : 0)

const basicCounts = (raw: NonNullable<Fields>) => ({
  applied: count(raw.applied),
  skipped: count(raw.skipped),
  errors: count(raw.errors),
})

const checkCounts = (raw: NonNullable<Fields>) => ({
  checked: count(raw.checked),
  needs_input: count(raw.needs_input),
  resume_needed: count(raw.resume_needed),
})
