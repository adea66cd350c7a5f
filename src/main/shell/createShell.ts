/*
 * Puts together the object through which the host gets windows, dialogs, links, updates and
 * quitting, on top of a Chromium that is found on the system. What can fail at the start is
 * settled first: the browser and the data folder, each with a message to the user before the
 * promise rejects. The returned methods share one list of windows and one map of handlers, which
 * the quit cycle, the dialogs and the windows use as well. The profile may only be prepared while
 * the single-instance lock is held, so `requestSingleInstance` has to succeed before
 * `createWindow` is called.
 */
import { chmod, mkdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { windowClass } from './bootPage'
import type { CallHandler } from './BridgeTransport'
import { profileFolder } from './browserProfile'
import { BrowserWindow } from './BrowserWindow'
import { DesktopNotifications } from './DesktopNotifications'
import { findBrowser } from './findBrowser'
import { KeyringEncryption } from './KeyringEncryption'
import { Listeners } from './Listeners'
import { openAddress } from './openAddress'
import { proxyFetch } from './proxyFetch'
import { QuitCycle } from './QuitCycle'
import { registerScheme } from './registerScheme'
import { SingleInstance } from './SingleInstance'
import { startBrowser } from './startBrowser'
import { describeStartFailure, NO_BROWSER } from './startFailure'
import { readSwitches } from './switches'
import type { MessageBoxOptions, Shell, ShellEvents, ShellOptions, ShellWindow } from './types'
import { createUpdateClient } from './updates/createUpdateClient'
import { CURRENT_LINK, findInstallation, LAUNCHER } from './updates/installation'
import { Zenity } from './zenity'

const TITLE = 'Zelvora'

/** How long to wait for the browser to end before the application exits. */
const BROWSER_END_TIMEOUT = 2000

/** Creates the shell for Linux. The window is the system's Chromium. */
export async function createShell({ name, appDir }: ShellOptions): Promise<Shell> {
  const installation = findInstallation(appDir)
  const isPackaged = installation !== null
  const switches = readSwitches(process.env, isPackaged)
  const executable = findBrowser(switches.browser)
  // An application that was started from the menu has no terminal for error messages.
  const showFailure = (failure: MessageBoxOptions) => Zenity.find(TITLE)?.showMessageBox(failure, null)
  if (!executable) {
    await showFailure(NO_BROWSER)
    throw new Error(NO_BROWSER.message)
  }
  // An empty `XDG_CONFIG_HOME` counts as unset, so the name `app` gives `~/.config/app`. The path
  // is made absolute because it is also written into a command that the desktop runs from another
  // folder.
  const userDataDir = resolve(
    switches.userData ?? join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), name),
  )
  // Rethrows the same error after the dialog, so a `.catch` with it still rejects and callers
  // never go on with a half-made start.
  const failToStart = async (error: unknown): Promise<never> => {
    await showFailure(describeStartFailure(error, userDataDir))
    throw error
  }
  await mkdir(userDataDir, { recursive: true })
    .then(() => chmod(userDataDir, 0o700))
    .catch(failToStart)

  // With a snap browser this folder lies outside `userDataDir`, under `~/snap`, so don't derive
  // one from the other.
  const profile = profileFolder(executable, userDataDir, 'chromium')
  const listeners = new Listeners<ShellEvents>()
  const handlers = new Map<string, CallHandler>()
  // Closed windows stay in this list, because `end` still has to wait for their browsers. Use
  // `liveWindows` for anything that needs an open one.
  const windows: BrowserWindow[] = []
  const liveWindows = () => windows.filter((window) => !window.isDestroyed())
  const instance = new SingleInstance(userDataDir, (argv) => listeners.emit('second-instance', argv))
  const zenity = switches.headless ? null : Zenity.find(TITLE)

  const quitCycle = new QuitCycle({
    // Asks all open windows at once. A single one that stays open makes the result false; with no
    // window open, `every` gives true and quitting goes on.
    async closeWindows(force) {
      const closed = await Promise.all(liveWindows().map((window) => window.close({ force })))
      return closed.every(Boolean)
    },
    // The flag is read as soon as `emit` returns, so a listener must call `preventDefault` before
    // its first `await`.
    willQuit() {
      let isHeld = false
      listeners.emit('will-quit', { preventDefault: () => (isHeld = true) })
      return !isHeld
    },
    async end() {
      // The browser saves the last changes of local storage while it ends.
      await Promise.race([
        Promise.all(windows.map((window) => window.browserEnded())),
        sleep(BROWSER_END_TIMEOUT),
      ])
      // Without an argument, the exit code is `process.exitCode`, so the 1 that a failed window
      // has set is kept.
      process.exit()
    },
  })
  const quit = () => void quitCycle.quit()
  // A signal usually means that the desktop session ends. Nobody would answer a prompt about unsaved work.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    // A handler for these signals replaces Node's own, which would end the process at once. From
    // here on only the quit cycle ends it.
    process.on(signal, () => void quitCycle.quit(true))
  }

  /** Returns `parent` if it is open, otherwise any open window. */
  const windowFor = (parent: ShellWindow | null | undefined) =>
    liveWindows().find((window) => window === parent) ?? liveWindows()[0]

  return {
    platform: process.platform,
    isPackaged,
    userDataDir,
    resourcesDir: appDir,
    secrets: new KeyringEncryption(name),
    notifications: new DesktopNotifications({ name, title: TITLE }),
    updates: createUpdateClient({ installation, quit }),

    requestSingleInstance: () => instance.request(process.argv.slice(1)).catch(failToStart),
    releaseSingleInstance: () => instance.release(),
    registerScheme(scheme) {
      // Headless runs are tests and screenshots. They must not handle the user's links.
      if (switches.headless) return
      const thisHost = [process.execPath, resolve(process.argv[1] ?? '')]
      // An installed application is started through the link, so the entry stays valid when the
      // link leads to another folder. Otherwise the command carries the data folder along, because
      // the desktop starts it with an environment of its own.
      const command = installation
        ? [join(installation.root, CURRENT_LINK, LAUNCHER)]
        : (switches.starter ?? ['env', `ZELVORA_USER_DATA=${userDataDir}`, ...thisHost])
      // A separate entry keeps a development run from overwriting that of the installed
      // application.
      const entry = isPackaged ? name : `${name}-dev`
      registerScheme({
        scheme,
        entry,
        title: TITLE,
        windowClass: windowClass(profile),
        icon: join(installation ? join(installation.root, CURRENT_LINK) : appDir, 'renderer', 'icon.svg'),
        command,
        inMenu: isPackaged,
      }).catch((error: unknown) => console.warn(`[shell] could not register ${scheme}: links:`, error))
    },

    // Everything is ready when `createShell` resolves.
    isReady: () => true,
    whenReady: () => Promise.resolve(),
    quit,
    on: (event, handler) => listeners.on(event, handler),

    // Returns the window at once. A browser that fails to start is reported through the last
    // callback, not by an exception here.
    createWindow(options) {
      const window = new BrowserWindow(
        options,
        () =>
          startBrowser({
            executable,
            profile,
            window: options,
            switches,
          }),
        handlers,
        async (error) => {
          const { DISPLAY, WAYLAND_DISPLAY } = process.env
          // Wayland comes first: with `wayland-0` and `:0` both set, the message names
          // `wayland-0`.
          const display = switches.headless ? undefined : WAYLAND_DISPLAY || DISPLAY
          const where = display ? ` on the display ${display}` : ''
          console.error(`The window did not open${where}: ${(error as Error).message}`)
          process.exitCode = 1
          await showFailure(describeStartFailure(error, userDataDir))
        },
      )
      windows.push(window)
      // Emitted after the host's own `closed` handlers have run.
      window.on('closed', () =>
        queueMicrotask(() => {
          // Counted after the `closed` handlers, so one that opens a new window right away
          // prevents the event. With two windows open, closing the first emits nothing.
          if (liveWindows().length === 0) listeners.emit('window-all-closed')
        }),
      )
      return window
    },
    async showMessageBox(options, parent) {
      const window = windowFor(parent)
      // With neither a window nor Zenity nobody can be asked, and the question counts as
      // cancelled.
      if (!window) return (await zenity?.showMessageBox(options, null)) ?? options.cancelId
      return window.withoutHangWatch(async () => {
        if (!zenity) return window.showMessageBox(options)
        const owner = await zenity.findParent(await window.pid())
        // A dialog that doesn't belong to the window gets lost behind it, so the browser shows the question if it can.
        if (!owner && (await window.canShowMessageBox())) return window.showMessageBox(options)
        // Reached with an owner, or without one when the page can't show the question either. A
        // dialog that may get lost is then still better than none.
        return zenity.showMessageBox(options, owner)
      })
    },
    // Zenity is preferred even without a window to belong to. The window's own picker serves only
    // where Zenity is absent, as in headless runs.
    async pickFile(options, parent) {
      const window = windowFor(parent)
      if (zenity) return zenity.pickFile(options, window ? await zenity.findParent(await window.pid()) : null)
      if (!window) throw new Error('There is no window to pick a file in')
      return window.pickFile(options)
    },
    fetch: proxyFetch,
    // In a headless run nobody could use another window.
    openExternal: (url) =>
      openAddress(
        url,
        switches.headless ? null : { executable, profile: profileFolder(executable, userDataDir, 'browser') },
      ),
    // A second handler for the same channel replaces the first.
    handle: (channel, handler) => void handlers.set(channel, handler),
  }
}
