import { IPC_CHANNELS, type NotificationPayload } from '../bridge/channels'
import type { AppLifecycle } from './appLifecycle'
import type { Notifications } from './shell/types'

/**
 * Returns a function that shows a native notification; it resolves to false if the system has none. A click brings
 * the window to the front and passes the notification to its page, unless the window had to be created first.
 */
export function createShowNotification(
  notifications: Notifications,
  showMainWindow: AppLifecycle['showMainWindow'],
) {
  return async (payload: NotificationPayload): Promise<boolean> => {
    if (!(await notifications.isSupported())) return false
    let isClicked = false
    return notifications.show({
      title: payload.title,
      body: payload.body,
      onClick: () => {
        if (isClicked) return
        isClicked = true
        showMainWindow()?.send(IPC_CHANNELS.notificationClick, payload)
      },
    })
  }
}
