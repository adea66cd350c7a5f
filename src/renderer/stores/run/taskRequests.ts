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
import { isTaskActive, isTaskQueued } from './taskModel'

/** How long the store may take to notice that the sidecar has gone. */
const LINK_LOSS_MS = 1000

/** Reads the task list into the mirror; returns whether it did. */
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
 * Reads the task list after a request that got no answer. The sidecar may have carried the request out all the same,
 * and may be back only in a moment.
 */
async function refreshAfterSilence(): Promise<boolean> {
  if (await refreshTasks()) return true
  await new Promise((resolve) => setTimeout(resolve, LINK_LOSS_MS))
  return refreshTasks()
}

/**
 * Creates a task and mirrors it. Returns its id, or the code of a refusal; neither when the sidecar names no task and
 * no new one is found. Throws what the request throws, unless the task is there without an answer.
 */
export async function createTask(
  client: SidecarClient,
  task: NewTask,
): Promise<{ task_id?: string; error?: string }> {
  const isSameUser = beginInSession()
  const known = new Set(tasks.value.map(({ task_id: id }) => id))
  // Any version of the new task that comes in meanwhile is above it.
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
    const added = (await refreshAfterSilence()) && isSameUser() ? findAdded() : undefined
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

/** Continues a LinkedIn run that could not confirm its resume, with another file and as a new task. */
export const recoverTaskResume = (taskId: string, resumePath: string) =>
  actOnTask(taskId, 'recover', async (client, isCurrent) => {
    const { ok, task } = await client.recoverTaskResume(taskId, resumePath)
    if (!ok || !task || !isCurrent()) return false
    takeAnsweredTask(task)
    return true
  })

interface TaskChange {
  action: TaskAction
  send: (client: SidecarClient) => Promise<TaskAnswer>
  /** Whether the task shows that the request was carried out, in case its answer is lost. */
  isDone: (task: SidecarTask) => boolean
}

const changeTask = (taskId: string, { action, send, isDone }: TaskChange) =>
  actOnTask(taskId, action, async (client, isCurrent) => {
    const isSameUser = beginInSession()
    const baselineRevision = taskRevision(taskId)
    try {
      const { ok, task } = await send(client)
      if (!ok || !isCurrent()) return false
      if (task) takeAnsweredTask(task, baselineRevision)
      else await loadTasks(client, isCurrent)
      return true
    } catch (error) {
      if (error instanceof SidecarRequestError || !isSameUser() || !(await refreshAfterSilence()))
        return false
      const task = taskById(taskId)
      return task !== undefined && isDone(task)
    }
  })

const taskActionTokens = new Map<string, object>()

/** One action per task at a time; its mark is there for the task's buttons. */
async function actOnTask(
  taskId: string,
  action: TaskAction,
  act: (client: SidecarClient, isCurrent: () => boolean) => Promise<boolean>,
): Promise<boolean> {
  const isCurrent = beginInEpoch()
  const client = getSidecar() ?? (await init())
  if (!client || !isCurrent() || taskActions[taskId]) return false
  const token = {}
  taskActionTokens.set(taskId, token)
  taskActions[taskId] = action
  try {
    return await act(client, isCurrent)
  } catch {
    return false
  } finally {
    // After a reset the mark may be another user's.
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
