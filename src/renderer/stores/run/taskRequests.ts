import { DISCONNECT_NOTICE_MS } from '@/lib/sidecar/carryOut'
import {
  type NewTask,
  type RawTask,
  type SidecarClient,
  SidecarRequestError,
  type SidecarTask,
  type TaskAnswer,
} from '@/lib/SidecarClient'
import { getSidecar, init } from './connection'
import { syncLegacyTaskState } from './runChannel'
import { beginInEpoch, beginInSession } from './storeEpoch'
import {
  latestRevision,
  maxParallel,
  mergeTaskSnapshot,
  type TaskAction,
  taskActions,
  taskById,
  taskRevision,
  tasks,
  upsertTask,
} from './taskMirror'
import { isTaskActive, isTaskQueued, isTaskRecovered } from './taskModel'

/** Loads the task list. Returns whether that succeeded. */
export async function loadTasks(client: SidecarClient, isCurrent = beginInEpoch()): Promise<boolean> {
  try {
    const list = await client.getTasks()
    if (!list.ok || !isCurrent()) return false
    mergeTaskSnapshot(list.tasks)
    maxParallel.value = list.max_parallel
    syncLegacyTaskState()
    return true
  } catch {
    return false
  }
}

export async function refreshTasks(): Promise<boolean> {
  const isCurrent = beginInEpoch()
  const client = getSidecar() ?? (await init())
  return client !== null && isCurrent() && loadTasks(client, isCurrent)
}

/**
 * Loads the task list after a request without an answer, which the sidecar may have carried out. It may also be
 * restarting.
 */
async function refreshAfterLostAnswer(): Promise<boolean> {
  if (await refreshTasks()) return true
  await new Promise((resolve) => setTimeout(resolve, DISCONNECT_NOTICE_MS))
  return refreshTasks()
}

/**
 * Creates a task and stores it. Returns its id or the code of a refusal, or neither when the sidecar returns no
 * task and no new one is found. When there is no answer, it looks for the new task before it throws.
 */
export async function createTask(
  client: SidecarClient,
  task: NewTask,
): Promise<{ task_id?: string; error?: string }> {
  const isSameUser = beginInSession()
  const known = new Set(tasks.value.map(({ task_id: id }) => id))
  // Versions of the new task that arrive meanwhile have a higher number.
  const baselineRevision = latestRevision()
  const findAdded = () =>
    tasks.value.find(
      ({ task_id: id, kind, platform }) => !known.has(id) && kind === task.kind && platform === task.platform,
    )?.task_id

  let answer: TaskAnswer
  try {
    answer = await client.createTask(task)
  } catch (error) {
    if (error instanceof SidecarRequestError || !isSameUser()) throw error
    const added = (await refreshAfterLostAnswer()) && isSameUser() ? findAdded() : undefined
    if (added === undefined) throw error
    return { task_id: added }
  }
  if (!isSameUser()) return {}
  if (!answer.ok) return { error: answer.error }
  if (answer.task) {
    takeAnsweredTask(answer.task, baselineRevision)
    return { task_id: answer.task.task_id }
  }
  return (await refreshTasks()) && isSameUser() ? { task_id: findAdded() } : {}
}

function takeAnsweredTask(task: RawTask, baselineRevision?: number): void {
  if (upsertTask(task, { source: 'mutation', baselineRevision })) syncLegacyTaskState(task.task_id)
}

const isUnfinished = (task: SidecarTask) => isTaskActive(task) || isTaskQueued(task)

export const cancelTask = (taskId: string) =>
  changeTask(taskId, {
    action: 'cancel',
    send: (client) => client.cancelTask(taskId),
    isDone: (task) => task.state === 'cancelling' || !isUnfinished(task),
  })

export const retryTask = (taskId: string) =>
  changeTask(taskId, {
    action: 'retry',
    send: (client) => client.retryTask(taskId),
    isDone: isUnfinished,
  })

/** Continues a LinkedIn run that stopped because of its resume, with another file and as a new task. */
export const recoverTaskResume = (taskId: string, resumePath: string) =>
  changeTask(taskId, {
    action: 'recover',
    async send(client) {
      const answer = await client.recoverTaskResume(taskId, resumePath)
      return { ...answer, ok: answer.ok && answer.task !== undefined }
    },
    isDone: isTaskRecovered,
  })

interface TaskChange {
  action: TaskAction
  send: (client: SidecarClient) => Promise<TaskAnswer>
  /** Returns whether the task shows that the request was carried out. Used when the answer is lost. */
  isDone: (task: SidecarTask) => boolean
}

const taskActionTokens = new Map<string, object>()

/** Runs one action per task at a time. Buttons of the task read it from `taskActions`. */
async function changeTask(taskId: string, { action, send, isDone }: TaskChange): Promise<boolean> {
  const isCurrent = beginInEpoch()
  const client = getSidecar() ?? (await init())
  if (!client || !isCurrent() || taskActions[taskId]) return false
  const isSameUser = beginInSession()
  const baselineRevision = taskRevision(taskId)
  const token = {}
  taskActionTokens.set(taskId, token)
  taskActions[taskId] = action
  try {
    const { ok, task } = await send(client)
    if (!ok || !isCurrent()) return false
    if (task) takeAnsweredTask(task, baselineRevision)
    else await loadTasks(client, isCurrent)
    return true
  } catch (error) {
    if (error instanceof SidecarRequestError || !isSameUser()) return false
    if (!(await refreshAfterLostAnswer())) return false
    const task = taskById(taskId)
    return task !== undefined && isDone(task)
  } finally {
    // After a sign-out, the entry may belong to another user.
    if (taskActionTokens.get(taskId) === token) {
      taskActionTokens.delete(taskId)
      delete taskActions[taskId]
    }
  }
}

export function resetTaskActions(): void {
  taskActionTokens.clear()
  for (const id of Object.keys(taskActions)) delete taskActions[id]
}
