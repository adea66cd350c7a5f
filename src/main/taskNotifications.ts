import { IPC_CHANNELS, type NotificationPayload } from '../bridge/channels'
import type { AppLifecycle } from './appLifecycle'
import type { Notifications } from './shell/types'

/**
 * Makes the function that shows a native notification; it answers false where the system offers none. A click
 * brings the window forward and tells its page, unless the window had to be made anew.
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
