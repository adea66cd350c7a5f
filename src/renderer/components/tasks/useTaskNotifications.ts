import { onMounted, onScopeDispose, watch } from 'vue'
import { TaskNotificationTracker } from '@/lib/taskNotifications'
import { useRunStore } from '@/stores/run'

/**
 * Tells the user of changes in their tasks, wherever they are, as long as the signed-in frame is there. `onClick`
 * is called when they follow such a notification back into the window.
 */
export function useTaskNotifications(signedIn: () => boolean, onClick: () => void): void {
  const store = useRunStore()
  const tracker = new TaskNotificationTracker()
  let unsubscribe: (() => void) | undefined

  // What was loaded behind the sign-in page is no news.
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

  onMounted(() => (unsubscribe = window.desktop?.onNotificationClick(onClick)))
  onScopeDispose(() => unsubscribe?.())
}
