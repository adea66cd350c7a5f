/*
 * Connects the calls of the window's page to the host's services. One object holds a method for
 * each call, and the loop at the end registers these methods with the shell under the channels
 * that CALL_CHANNELS gives them. Token, update and notification calls go to their dependency,
 * whereas the resume calls first ask accountOwner who is signed in and use the answer as the key
 * into the resume store.
 */
import {
  CALL_CHANNELS,
  type DesktopCalls,
  type DesktopUpdateStatus,
  type NotificationPayload,
  type ResumeRef,
  type ResumeStatus,
} from '../bridge/channels'
import type { DeviceLoginController } from './DeviceLoginController'
import type { DeviceLoginEventBuffer } from './DeviceLoginEventBuffer'
import { openExternalSafe, WEB_ONLY } from './externalLinks'
import type { ResumeStore } from './ResumeStore'
import type { Shell } from './shell/types'
import type { SidecarController } from './SidecarController'
import type { TokenStore } from './TokenStore'
import type { VerifiedAccountOwner } from './VerifiedAccountOwner'

export interface IpcDependencies {
  shell: Pick<Shell, 'handle' | 'openExternal'>
  sidecar: Pick<SidecarController, 'info' | 'state'>
  tokenStore: Pick<TokenStore, 'get' | 'lasts'>
  accountOwner: Pick<VerifiedAccountOwner, 'setToken' | 'clearToken' | 'confirmedOwner'>
  /** Makes sure that the sidecar is signed out too. */
  checkSignOut: () => Promise<void>
  deviceLogin: Pick<DeviceLoginController, 'start' | 'cancel'>
  deviceLoginEvents: Pick<DeviceLoginEventBuffer, 'take'>
  resumeStore: Pick<ResumeStore, 'getStatus' | 'set' | 'clear'>
  pickResumeFile: () => Promise<ResumeRef | null>
  showNotification: (payload: NotificationPayload) => Promise<boolean>
  getUpdateStatus: () => DesktopUpdateStatus
  installUpdate: () => boolean
}

/**
 * Registers a handler for every call that the window's page can make. If a handler throws, the page's call is
 * rejected.
 */
export function registerIpcHandlers(dependencies: IpcDependencies): void {
  const { shell, sidecar, tokenStore, accountOwner, resumeStore } = dependencies

  const calls: DesktopCalls = {
    getSidecar() {
      // Read anew at each call, so a page that was rejected during a restart can ask again later.
      if (sidecar.info) return Promise.resolve(sidecar.info)
      return Promise.reject(new Error(`Sidecar ещё не готов (state=${sidecar.state})`))
    },
    getToken: () => tokenStore.get(),
    setToken: (jwt, expectedToken) => accountOwner.setToken(jwt, expectedToken),
    clearToken() {
      // Started before the token is cleared and not awaited: the page's sign-out depends on
      // clearToken alone, however long the check takes.
      void dependencies.checkSignOut()
      return accountOwner.clearToken()
    },
    tokenLasts: () => Promise.resolve(tokenStore.lasts),
    // Mail links are refused here, and the page's call is then rejected.
    openExternal: (url) =>
      openExternalSafe(url, { allow: WEB_ONLY, open: (safe) => shell.openExternal(safe) }),

    async getResume() {
      // Null means that nobody is signed in. If the owner can't be confirmed, the rejection goes
      // on to the page, so it can tell this from an account without a resume.
      const owner = await accountOwner.confirmedOwner()
      return owner === null ? null : resumeStore.getStatus(owner)
    },
    async pickResume(): Promise<ResumeStatus | null> {
      const owner = await accountOwner.confirmedOwner()
      if (owner === null) return null
      const ref = await dependencies.pickResumeFile()
      // another account may have signed in while the dialog was open
      if ((await accountOwner.confirmedOwner()) !== owner) return null
      // Nothing may be awaited between the check above and this write, or the account could change
      // again unnoticed. After a cancelled dialog the earlier resume stays, and its status is
      // returned.
      if (ref) resumeStore.set(owner, ref)
      return resumeStore.getStatus(owner)
    },
    async clearResume() {
      const owner = await accountOwner.confirmedOwner()
      if (owner !== null) resumeStore.clear(owner)
      return null
    },

    startDeviceLogin: () => dependencies.deviceLogin.start(),
    cancelDeviceLogin() {
      dependencies.deviceLogin.cancel()
      return Promise.resolve(null)
    },
    takeDeviceLoginEvent: () => Promise.resolve(dependencies.deviceLoginEvents.take()),
    showNotification: (payload) => dependencies.showNotification(payload),
    getUpdateStatus: () => Promise.resolve(dependencies.getUpdateStatus()),
    installUpdate: () => Promise.resolve(dependencies.installUpdate()),
  }

  for (const [method, channel] of Object.entries(CALL_CHANNELS)) {
    // Binding keeps `this` intact when the shell calls the method on its own. The cast drops the
    // parameter types, which are not enforced at run time: a method receives whatever arguments
    // the shell passes on.
    const handler = calls[method as keyof DesktopCalls].bind(calls) as (...args: unknown[]) => unknown
    shell.handle(channel, handler)
  }
}
