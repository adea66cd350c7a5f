import { onMounted, onScopeDispose, watch } from 'vue'
import { TaskNotificationTracker } from '@/lib/taskNotifications'
import { useRunStore } from '@/stores/run'

/**
 * Shows system notifications about changes of tasks while the user is signed in. Calls `onClick` with the task's id
 * when the user clicks one.
 */
export function useTaskNotifications(signedIn: () => boolean, onClick: (taskId: string) => void): void {
  const store = useRunStore()
  const tracker = new TaskNotificationTracker()
  let unsubscribe: (() => void) | undefined

  // Tasks that were loaded before the sign-in are not news.
  watch(signedIn, (now) => (now ? tracker.seed(store.tasks) : tracker.reset()))
  watch(
    () => store.tasks,
    (tasks) => {
      if (!signedIn()) return
      for (const notification of tracker.update(tasks)) {
        window.desktop?.showNotification(notification).catch(() => {})
      }
    },
    { flush: 'post' },
  )

  onMounted(() => {
    unsubscribe = window.desktop?.onNotificationClick(({ taskId }) => onClick(taskId))
  })
  onScopeDispose(() => unsubscribe?.())
}
