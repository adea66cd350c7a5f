import { onMounted, onScopeDispose, watch } from 'vue'
import { useRoute } from 'vue-router'
import { TaskNotificationTracker } from '@/lib/taskNotifications'
import { useRunStore } from '@/stores/run'
import type { NotificationPayload } from '../../../bridge/channels'
import { allTasks, SINGLE_RUN, singleRunEnd } from './singleRun'

/**
 * Shows system notifications about changes of tasks while the user is signed in. Calls `onClick` with the task's id
 * when the user clicks one.
 */
export function useTaskNotifications(signedIn: () => boolean, onClick: (taskId: string) => void): void {
  const store = useRunStore()
  const route = useRoute()
  const tracker = new TaskNotificationTracker()
  let unsubscribe: (() => void) | undefined

  function show(notification: NotificationPayload): void {
    const isSeen = notification.taskId === SINGLE_RUN && route.path === '/run' && document.hasFocus()
    if (!isSeen) window.desktop?.showNotification(notification).catch(() => {})
  }

  // Tasks that were loaded before the sign-in are not news.
  watch(signedIn, (now) => (now ? tracker.seed(allTasks.value) : tracker.reset()))
  watch(
    allTasks,
    (tasks) => {
      if (signedIn()) tracker.update(tasks).forEach(show)
    },
    { flush: 'post' },
  )
  watch(
    () => store.legacyRunActive,
    (isActive) => {
      const end = !isActive && signedIn() ? singleRunEnd() : null
      if (end) show(end)
    },
    { flush: 'post' },
  )

  onMounted(() => {
    unsubscribe = window.desktop?.onNotificationClick(({ taskId }) => onClick(taskId))
  })
  onScopeDispose(() => unsubscribe?.())
}
