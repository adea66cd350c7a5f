/*
 * Builds a `DeviceLoginController` from the application's parts. Requests to the service go
 * through `options.http`, while those to the sidecar use the global `fetch`. Events from the
 * controller are put into a buffer and sent to the window, and the caller gets both the controller
 * and the buffer.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { IPC_CHANNELS, type SidecarInfo } from '../bridge/channels'
import { DeviceLoginController } from './DeviceLoginController'
import { DeviceLoginEventBuffer } from './DeviceLoginEventBuffer'
import { openExternalSafe, WEB_ONLY } from './externalLinks'
import { liveWindow } from './liveWindow'
import type { ShellWindow } from './shell/types'
import { createSidecarTokenClear, createSidecarTokenPush } from './sidecarToken'
import type { VerifiedAccountOwner } from './VerifiedAccountOwner'

interface Options {
  apiOrigin: string
  accountOwner: Pick<VerifiedAccountOwner, 'setToken'>
  getSidecar: () => { readonly info: SidecarInfo | null } | null
  getSavedToken: () => Promise<string | null>
  getWindow: () => ShellWindow | null
  /** Sends requests to the service. */
  http: typeof fetch
  open: (url: string) => Promise<void>
  clientVersion: string
  buildId: string
}

/** Creates the sign-in controller and connects it to the sidecar, the token store and the window. */
export function createDeviceLogin(options: Options) {
  const buffer = new DeviceLoginEventBuffer()
  // Read again at each call, because the sidecar or its info may not exist yet when the controller
  // is created.
  const getInfo = () => options.getSidecar()?.info ?? null
  const controller = new DeviceLoginController({
    apiOrigin: options.apiOrigin,
    http: options.http,
    headers: {
      'X-Client-Platform': 'desktop',
      'X-Client-Version': options.clientVersion,
      'X-Client-Build': options.buildId,
    },
    openExternal: (url) => openExternalSafe(url, { allow: WEB_ONLY, open: options.open }),
    pushToken: createSidecarTokenPush(getInfo, fetch),
    clearSidecarToken: createSidecarTokenClear(getInfo, fetch),
    getSavedToken: options.getSavedToken,
    // Passes no expected token, so a confirmed sign-in replaces whatever token is stored.
    saveToken: (jwt) => options.accountOwner.setToken(jwt),
    onEvent: (event) => {
      // Buffered before it is sent, so the event is kept even if there is no live window to
      // receive it.
      buffer.set(event)
      liveWindow(options.getWindow())?.send(IPC_CHANNELS.deviceLoginEvent, event)
    },
    sleep,
    now: Date.now,
  })
  return { controller, buffer }
}
