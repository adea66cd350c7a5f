import { isFinishedTask } from '@/stores/run'
import { PLATFORM_LABEL } from '@shared/constants/platforms'
import { t } from '@shared/i18n'
import type { NotificationPayload } from '../../bridge/channels'
import type { SidecarTask } from './SidecarClient'
import { networkingTitle, searchText } from './taskParams'

const ATTENTION_MEMBERS = ['type', 'message', 'detail', 'title'] as const

/** Returns a task's name for a system notification, where nothing else explains it. */
export function taskTitle(task: SidecarTask): string {
  if (task.kind === 'networking') return networkingTitle(task)
  return searchText(task) ?? t('Отклики на вакансии')
}

/**
 * Returns what a task needs from the user as a text that can be compared. A run that meets a captcha stays
 * "running"; only this shows that it waits.
 */
export function attentionFingerprint(task: SidecarTask): string | undefined {
  const { attention } = task
  if (!attention || isFinishedTask(task)) return undefined
  if (typeof attention === 'string') return attention.trim() || undefined
  const pieces = ATTENTION_MEMBERS.filter((member) => typeof attention[member] === 'string')
  return pieces.map((member) => `${member}:${attention[member]}`).join('|') || 'attention'
}

export function attentionNotification(task: SidecarTask): NotificationPayload {
  const nextStep = isFinishedTask(task)
    ? t('Войди в аккаунт и повтори задачу.')
    : t('Открой Zelvora и заверши действие.')
  return {
    taskId: task.task_id,
    title: t('Нужно действие · {p0}', { p0: PLATFORM_LABEL[task.platform] }),
    body: `${taskTitle(task)}. ${nextStep}`,
  }
}

/** Returns the notification about a change of a task, if the user should get one. */
export function notificationForTaskTransition(
  task: SidecarTask,
  previousState: string,
  previousAttention?: string,
): NotificationPayload | undefined {
  const attention = attentionFingerprint(task)
  if (attention && attention !== previousAttention) return attentionNotification(task)
  if (task.state === previousState) return undefined
  const p0 = PLATFORM_LABEL[task.platform]
  switch (task.state) {
    case 'needs_attention':
    case 'attention':
      return attentionNotification(task)
    case 'completed':
      return { taskId: task.task_id, title: t('Задача завершена · {p0}', { p0 }), body: taskTitle(task) }
    case 'failed':
    case 'interrupted':
      return {
        taskId: task.task_id,
        title: t('Задача остановлена · {p0}', { p0 }),
        body: `${taskTitle(task)}. ${t('Её можно повторить в диспетчере.')}`,
      }
    default:
      return undefined
  }
}

interface Snapshot {
  state: string
  attention?: string
}

/** Compares each task list with the previous one. Tasks that it sees for the first time cause no notification. */
export class TaskNotificationTracker {
  private readonly snapshots = new Map<string, Snapshot>()
  private seeded = false

  /** Remembers the tasks without notifications. */
  seed(tasks: readonly SidecarTask[]): void {
    this.snapshots.clear()
    for (const task of tasks) this.remember(task)
    this.seeded = true
  }

  update(tasks: readonly SidecarTask[]): NotificationPayload[] {
    if (!this.seeded) {
      this.seed(tasks)
      return []
    }
    return tasks.flatMap((task) => {
      const before = this.snapshots.get(task.task_id)
      this.remember(task)
      return (before && notificationForTaskTransition(task, before.state, before.attention)) ?? []
    })
  }

  reset(): void {
    this.snapshots.clear()
    this.seeded = false
  }

  private remember(task: SidecarTask): void {
    this.snapshots.set(task.task_id, { state: task.state, attention: attentionFingerprint(task) })
  }
}
