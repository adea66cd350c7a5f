/**
 * All messages between the host and the window: the channels, their data, and the type of `window.desktop`, through
 * which the page uses them. Both sides are generated from these tables.
 */
export const IPC_CHANNELS = {
  sidecarInfo: 'desktop:sidecar-info',
  tokenGet: 'desktop:token-get',
  tokenSet: 'desktop:token-set',
  tokenClear: 'desktop:token-clear',
  tokenLasts: 'desktop:token-lasts',
  openExternal: 'desktop:open-external',
  resumePick: 'desktop:resume-pick',
  resumeGet: 'desktop:resume-get',
  resumeClear: 'desktop:resume-clear',
  sidecarEvent: 'desktop:sidecar-event',
  deviceLoginStart: 'desktop:device-login-start',
  deviceLoginCancel: 'desktop:device-login-cancel',
  deviceLoginEvent: 'desktop:device-login-event',
  deviceLoginTake: 'desktop:device-login-take',
  notificationShow: 'desktop:notification-show',
  notificationClick: 'desktop:notification-click',
  updateStatus: 'desktop:update-status',
  updateInstall: 'desktop:update-install',
  updateEvent: 'desktop:update-event',
} as const

type IpcChannel = (typeof IPC_CHANNELS)[keyof typeof IPC_CHANNELS]

/**
 * The sidecar's port, and the token that every request to it must contain. Both change when the sidecar restarts.
 */
export interface SidecarInfo {
  port: number
  token: string
}

export type SidecarState = 'stopped' | 'starting' | 'ready' | 'restarting' | 'failed'

export interface SidecarEvent {
  state: SidecarState
  reason: 'started' | 'ready' | 'exit' | 'health-failure' | 'user-stop' | 'handshake-timeout'
  /** Set only when `state` is "ready". */
  info: SidecarInfo | null
}

export type DeviceLoginStartResult =
  { mode: 'device'; userCode: string; verificationUrl: string } | { mode: 'legacy' }

export type DeviceLoginEvent =
  { phase: 'success' } | { phase: 'expired' } | { phase: 'error'; message: string }

/** The resume file that one account sends to employers' own sites. */
export interface ResumeRef {
  path: string
  name: string
}

export interface ResumeStatus extends ResumeRef {
  /** Whether the file still exists. */
  exists: boolean
}

export interface NotificationPayload {
  taskId: string
  title: string
  body: string
}

export interface DesktopUpdateStatus {
  phase: 'idle' | 'checking' | 'downloading' | 'downloaded' | 'installing' | 'error'
  /** Increases with every status. A status with a lower revision is outdated. */
  revision: number
  version?: string
  percent?: number
}

export const EMPTY_DESKTOP_UPDATE_STATUS: DesktopUpdateStatus = { phase: 'idle', revision: 0 }

/** The methods of `window.desktop` that call the host. */
export interface DesktopCalls {
  getSidecar(): Promise<SidecarInfo>
  getToken(): Promise<string | null>
  /** If `expectedToken` is given, rejects unless it equals the stored token (null: unless no token is stored). */
  setToken(jwt: string, expectedToken?: string | null): Promise<void>
  clearToken(): Promise<void>
  /** Returns false if the stored token is lost when the application ends, because the system has no keyring. */
  tokenLasts(): Promise<boolean>
  openExternal(url: string): Promise<void>
  getResume(): Promise<ResumeStatus | null>
  pickResume(): Promise<ResumeStatus | null>
  clearResume(): Promise<null>
  startDeviceLogin(): Promise<DeviceLoginStartResult>
  cancelDeviceLogin(): Promise<null>
  takeDeviceLoginEvent(): Promise<DeviceLoginEvent | null>
  showNotification(payload: NotificationPayload): Promise<boolean>
  getUpdateStatus(): Promise<DesktopUpdateStatus>
  installUpdate(): Promise<boolean>
}

/** Data of the events that the host sends to the page, by the name of the method that subscribes to them. */
export interface DesktopPushes {
  onSidecarEvent: SidecarEvent
  onDeviceLoginEvent: DeviceLoginEvent
  onNotificationClick: NotificationPayload
  onUpdateStatus: DesktopUpdateStatus
}

export const CALL_CHANNELS = {
  getSidecar: IPC_CHANNELS.sidecarInfo,
  getToken: IPC_CHANNELS.tokenGet,
  setToken: IPC_CHANNELS.tokenSet,
  clearToken: IPC_CHANNELS.tokenClear,
  tokenLasts: IPC_CHANNELS.tokenLasts,
  openExternal: IPC_CHANNELS.openExternal,
  getResume: IPC_CHANNELS.resumeGet,
  pickResume: IPC_CHANNELS.resumePick,
  clearResume: IPC_CHANNELS.resumeClear,
  startDeviceLogin: IPC_CHANNELS.deviceLoginStart,
  cancelDeviceLogin: IPC_CHANNELS.deviceLoginCancel,
  takeDeviceLoginEvent: IPC_CHANNELS.deviceLoginTake,
  showNotification: IPC_CHANNELS.notificationShow,
  getUpdateStatus: IPC_CHANNELS.updateStatus,
  installUpdate: IPC_CHANNELS.updateInstall,
} as const satisfies Record<keyof DesktopCalls, IpcChannel>

export const PUSH_CHANNELS = {
  onSidecarEvent: IPC_CHANNELS.sidecarEvent,
  onDeviceLoginEvent: IPC_CHANNELS.deviceLoginEvent,
  onNotificationClick: IPC_CHANNELS.notificationClick,
  onUpdateStatus: IPC_CHANNELS.updateEvent,
} as const satisfies Record<keyof DesktopPushes, IpcChannel>

export type CallChannel = (typeof CALL_CHANNELS)[keyof typeof CALL_CHANNELS]
export type PushChannel = (typeof PUSH_CHANNELS)[keyof typeof PUSH_CHANNELS]

/** Adds a listener and returns a function that removes it. */
type Subscribe<T> = (callback: (payload: T) => void) => () => void

export type DesktopBridge = Readonly<
  DesktopCalls & { [K in keyof DesktopPushes]: Subscribe<DesktopPushes[K]> }
>
