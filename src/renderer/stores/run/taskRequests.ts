import type { NewTask, RawTask, SidecarClient, TaskAnswer } from '@/lib/SidecarClient'
import { getSidecar, init } from './connection'
import { syncLegacyTaskState } from './runChannel'
import { beginInEpoch } from './storeEpoch'
import {
  latestRevision,
  maxParallel,
  mergeTaskSnapshot,
  type TaskAction,
  taskActions,
  taskRevision,
  tasks,
  upsertTask,
} from './taskMirror'

/** Reads the task list into the mirror; tells whether it did. */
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
 * Creates a task and mirrors it. Gives its id, or the code of a refusal; neither when the sidecar names no task
 * and no new one is found. Fails as the request does.
 */
export async function createTask(
  client: SidecarClient,
  task: NewTask,
  isCurrent: () => boolean,
): Promise<{ task_id?: string; error?: string }> {
  const known = new Set(tasks.value.map(({ task_id: id }) => id))
  // Any version of the new task that comes in meanwhile is above it.
  const baselineRevision = latestRevision()
  const answer = await client.createTask(task)
  if (!isCurrent()) return {}
  if (!answer.ok) return { error: answer.error }
  if (answer.task) {
    takeAnsweredTask(answer.task, baselineRevision)
    return { task_id: answer.task.task_id }
  }
  if (!(await loadTasks(client, isCurrent))) return {}
  const added = tasks.value.find(
    ({ task_id: id, kind, platform }) => !known.has(id) && kind === task.kind && platform === task.platform,
  )
  return { task_id: added?.task_id }
}

function takeAnsweredTask(task: RawTask, baselineRevision?: number): void {
  if (upsertTask(task, { source: 'mutation', baselineRevision })) syncLegacyTaskState(task.task_id)
}

export const cancelTask = (taskId: string) =>
  changeTask(taskId, 'cancel', (client) => client.cancelTask(taskId))

export const retryTask = (taskId: string) => changeTask(taskId, 'retry', (client) => client.retryTask(taskId))

/** Continues a LinkedIn run that could not confirm its resume, with another file and as a new task. */
export const recoverTaskResume = (taskId: string, resumePath: string) =>
  actOnTask(taskId, 'recover', async (client, isCurrent) => {
    const { ok, task } = await client.recoverTaskResume(taskId, resumePath)
    if (!ok || !task || !isCurrent()) return false
    takeAnsweredTask(task)
    return true
  })

const changeTask = (
  taskId: string,
  action: TaskAction,
  send: (client: SidecarClient) => Promise<TaskAnswer>,
) =>
  actOnTask(taskId, action, async (client, isCurrent) => {
    const baselineRevision = taskRevision(taskId)
    const { ok, task } = await send(client)
    if (!ok || !isCurrent()) return false
    if (task) takeAnsweredTask(task, baselineRevision)
    else await loadTasks(client, isCurrent)
    return true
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
