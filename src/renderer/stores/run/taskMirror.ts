import { computed, reactive, ref, shallowRef } from 'vue'
import type { RawTask, SidecarTask } from '@/lib/SidecarClient'
import {
  byCreation,
  isTaskActive,
  isTaskQueued,
  isTaskRetryable,
  latestTask,
  normalizeTask,
  resultOf,
  shouldReplaceTask,
  type TaskLogLine,
  type TaskSource,
} from './taskModel'

/** The window's copy of the sidecar's tasks. Only data from the sidecar changes the state of a task. */

export type TaskAction = 'cancel' | 'retry' | 'recover'

/** A new array at each change, so that watchers can compare it with the previous one. */
export const tasks = shallowRef<readonly SidecarTask[]>([])
export const maxParallel = ref(1)
/** By task id, like `taskActions`. */
export const taskLogs = reactive<Record<string, TaskLogLine[]>>({})
export const taskActions = reactive<Record<string, TaskAction>>({})

/** Numbers every accepted version, across all tasks. */
const taskRevisions = new Map<string, number>()
let taskRevisionSequence = 0
let nextLogId = 1

export const taskRevision = (taskId: string) => taskRevisions.get(taskId) ?? 0
export const latestRevision = () => taskRevisionSequence
export const taskById = (taskId: string) => tasks.value.find((task) => task.task_id === taskId)

export function logLine(state: string, message: string): TaskLogLine {
  return { id: nextLogId++, state, message }
}

/** Stores a version of a task unless the present one is newer. Returns whether it did. */
export function upsertTask(
  raw: RawTask,
  { source = 'local', baselineRevision }: { source?: TaskSource; baselineRevision?: number } = {},
): boolean {
  const task = normalizeTask(raw)
  const id = task.task_id
  const index = tasks.value.findIndex((mirrored) => mirrored.task_id === id)
  const mirrored = tasks.value[index]
  if (!shouldReplaceTask(mirrored, task, { source, baselineRevision, revision: taskRevision(id) }))
    return false

  const starts = isTaskQueued(task) || isTaskActive(task)
  if (mirrored && taskActions[id] === 'retry' && isTaskRetryable(mirrored) && starts) delete taskLogs[id]

  tasks.value = mirrored ? tasks.value.with(index, task) : [...tasks.value, task]
  taskRevisions.set(id, ++taskRevisionSequence)
  hydrateTaskLog(task)
  return true
}

/** Stores a task list. Tasks that are not in it stay: an event may have added them since the list was made. */
export function mergeTaskSnapshot(list: RawTask[]): void {
  for (const task of list) upsertTask(task, { source: 'snapshot' })
  tasks.value = tasks.value.toSorted(byCreation)
}

/** Changes fields of a task until the sidecar sends its next version. */
export function patchTask(taskId: string, fields: Partial<SidecarTask>): SidecarTask | undefined {
  const task = taskById(taskId)
  if (!task) return undefined
  const patched = normalizeTask({ ...task, ...fields })
  upsertTask(patched)
  return patched
}

export function appendTaskLog(taskId: string, state: string, message: string | null | undefined): void {
  if (!message || taskLogs[taskId]?.at(-1)?.message === message) return
  ;(taskLogs[taskId] ??= []).push(logLine(state, message))
}

function hydrateTaskLog(task: SidecarTask): void {
  appendTaskLog(task.task_id, task.state_label || task.state, task.last_message)
}

export function resetTaskMirror(): void {
  tasks.value = []
  maxParallel.value = 1
  taskRevisions.clear()
  taskRevisionSequence = 0
  nextLogId = 1
  for (const id of Object.keys(taskLogs)) delete taskLogs[id]
}

const activeTasks = computed(() => tasks.value.filter(isTaskActive))
const queuedTasks = computed(() => tasks.value.filter(isTaskQueued))
export const activeTaskCount = computed(() => activeTasks.value.length)
export const queuedTaskCount = computed(() => queuedTasks.value.length)
export const hasScheduledTasks = computed(() => activeTaskCount.value + queuedTaskCount.value > 0)

const isNetworking = (task: SidecarTask) => task.kind === 'networking'
export const networkingTasks = computed(() => tasks.value.filter(isNetworking))
export const activeNetworkingTasks = computed(() => activeTasks.value.filter(isNetworking))
export const queuedNetworkingTasks = computed(() => queuedTasks.value.filter(isNetworking))
export const hasManagedNetworkingTasks = computed(() => networkingTasks.value.length > 0)
export const networkingTaskRunning = computed(() => activeNetworkingTasks.value.length > 0)

/** The networking task for pages that show one: the running one, else the next in the queue, else the last. */
export const networkingFocusTask = computed(
  () =>
    latestTask(activeNetworkingTasks.value) ??
    queuedNetworkingTasks.value.toSorted(byCreation)[0] ??
    latestTask(networkingTasks.value) ??
    null,
)
export const networkingTaskLogs = computed(() => {
  const task = networkingFocusTask.value
  return (task && taskLogs[task.task_id]) ?? []
})
export const networkingTaskResult = computed(() => {
  const task = networkingFocusTask.value
  return task && !isTaskActive(task) && !isTaskQueued(task) ? resultOf(task.result) : null
})
