/*
 * Starts the desktop host and wires its parts together. The app first claims the single-instance
 * lock, then listens to the shell's events, and builds the rest in `onReady` once the shell is
 * ready. The window, sidecar, updates and log live in variables of `startHost` that are filled in
 * along the way, so callbacks look them up when they run. Events go to the lifecycle object, which
 * gets at the window and sidecar through the functions passed to it.
 */
import { join } from 'node:path'
import { EMPTY_DESKTOP_UPDATE_STATUS, IPC_CHANNELS } from '../bridge/channels'
import { CLIENT_BUILD, CLIENT_VERSION } from '../version'
import { createAppLifecycle } from './appLifecycle'
import { type AutoUpdates, setupAutoUpdates } from './autoUpdates'
import { createDeviceLogin } from './createDeviceLogin'
import { createMainWindow } from './createMainWindow'
import { registerIpcHandlers } from './ipcHandlers'
import { liveWindow } from './liveWindow'
import { createResumeFilePicker } from './resumeFilePicker'
import { ResumeStore } from './ResumeStore'
import { PUBLIC_ORIGIN, serverOriginOverride } from './serverOrigin'
import type { Shell, ShellWindow } from './shell/types'
import { SidecarController } from './SidecarController'
import { createSidecarEventHandler } from './sidecarEventHandler'
import { SidecarLogWriter } from './SidecarLogWriter'
import { sidecarExecutable, spawnDetached, taskkillPath } from './sidecarProcess'
import { createSignOutCheck } from './sidecarToken'
import { createShowNotification } from './taskNotifications'
import { createTokenOwnerValidator } from './tokenOwner'
import { TokenStore } from './TokenStore'
import { VerifiedAccountOwner } from './VerifiedAccountOwner'

const SCHEME = 'zelvora'

interface HostOptions {
  shell: Shell
  /** The window's page. */
  indexFile: string
  env: NodeJS.ProcessEnv
}

/**
 * Runs the application: one instance, one window, one sidecar. Starting it again only brings the window to the
 * front.
 */
export async function startHost({ shell, indexFile, env }: HostOptions): Promise<void> {
  // All four are null until `onReady` has run, yet the event handlers are registered earlier. Read
  // them at the time of use and allow for null.
  let mainWindow: ShellWindow | null = null
  let sidecar: SidecarController | null = null
  let autoUpdates: AutoUpdates | null = null
  let sidecarLog: SidecarLogWriter | null = null

  const getWindow = () => mainWindow
  const lifecycle = createAppLifecycle({
    platform: shell.platform,
    getWindow,
    createWindow,
    isReady: () => shell.isReady(),
    getSidecar: () => sidecar,
    quit: () => shell.quit(),
    releaseLock: () => shell.releaseSingleInstance(),
    // Messages logged before `onReady` has opened the log file reach only the console.
    log(message) {
      console.warn(message)
      sidecarLog?.writeLine(message)
    },
  })

  shell.registerScheme(SCHEME)
  // A second instance ends here, before it has a window, a sidecar or any event handler.
  if (!(await shell.requestSingleInstance())) {
    shell.quit()
    return
  }

  shell.on('second-instance', (argv) => {
    const link = argv.find(isDeepLink)
    if (link) handleDeepLink(link)
    else lifecycle.showMainWindow()
  })
  shell.on('open-url', handleDeepLink)
  shell.on('window-all-closed', () => lifecycle.onWindowAllClosed())
  shell.on('will-quit', (event) => lifecycle.onWillQuit(event))
  shell.updates.on('before-quit-for-update', () => lifecycle.onBeforeQuitForUpdate())
  shell.on('activate', () => lifecycle.onActivate())

  try {
    await shell.whenReady()
    // `onReady` is synchronous, so what it throws is caught below as well. Callbacks that it
    // leaves behind, such as the one for `setImmediate`, run outside this `try`.
    onReady()
  } catch (error) {
    console.error('[main] старт не удался:', error)
  }

  /** Any `zelvora://` link brings the window to the front; the rest of the address is ignored. */
  function handleDeepLink(url: string): void {
    if (isDeepLink(url)) lifecycle.showMainWindow()
  }

  function createWindow(): void {
    mainWindow = createMainWindow({
      shell,
      indexFile,
      onClosed: (window) => {
        // A late close of an old window must not clear the reference to a newer one.
        if (mainWindow === window) mainWindow = null
      },
      // The window is created before `autoUpdates` is set, hence the `?.`.
      onUnsavedWork: (isLeaving) => void autoUpdates?.waitForUser(isLeaving),
      log: (message) => sidecarLog?.writeLine(message),
    })
  }

  function onReady(): void {
    console.log(`Zelvora desktop v${CLIENT_VERSION} build ${CLIENT_BUILD}`)
    // Starting the browser takes longest, so it comes first. The rest is set up meanwhile.
    if (!liveWindow(mainWindow)) createWindow()
    const inUserData = (name: string) => join(shell.userDataDir, name)
    // Kept apart from `apiOrigin`: the sidecar controller gets the override as it is, even if
    // there is none, while the token check and the device login need an address in any case.
    const originOverride = serverOriginOverride(env)
    const apiOrigin = originOverride ?? PUBLIC_ORIGIN

    const log = new SidecarLogWriter(inUserData('logs/sidecar.log'))
    sidecarLog = log
    const controller = new SidecarController({
      spawn: spawnDetached,
      dbPath: env.SIDECAR_DB_PATH || inUserData('zelvora.sqlite3'),
      apiOrigin: originOverride,
      launch: { command: sidecarExecutable(shell, env), args: [] },
      browsersPath: inUserData('pw-browsers'),
      platform: shell.platform,
      taskkillCommand: taskkillPath(env),
      fetcher: fetch,
      onStderr: (text) => log.write(text),
      onEvent: createSidecarEventHandler({
        writeLog: (line) => log.write(line),
        sendToRenderer: (event) => lifecycle.send(IPC_CHANNELS.sidecarEvent, event),
      }),
    })
    sidecar = controller

    const tokenStore = new TokenStore({
      path: inUserData('jwt.enc'),
      encryption: shell.secrets,
      onInsecureFallback: (warning) => console.warn(`[token-store] ${warning}`),
    })
    // Don't read the token yet: a locked keyring asks for its password, and the window would open over that question.
    // Nor does connecting to the keyring early make the start much quicker (16 ms).
    const resumeStore = new ResumeStore(inUserData('resume.json'))
    // The validator makes up to three attempts of 5000 ms with pauses of 300 and 800 ms, so an
    // answer can take about 16 seconds. Null stands for a rejected token as well as for a server
    // that could not be reached.
    const accountOwner = new VerifiedAccountOwner(
      createTokenOwnerValidator(apiOrigin, shell.fetch),
      tokenStore,
    )
    const deviceLogin = createDeviceLogin({
      apiOrigin,
      accountOwner,
      getSidecar: () => sidecar,
      getSavedToken: () => tokenStore.get(),
      getWindow,
      http: shell.fetch,
      open: (url) => shell.openExternal(url),
      clientVersion: CLIENT_VERSION,
      buildId: CLIENT_BUILD,
    })

    // The window exists already, but `onReady` doesn't yield, so no message from the page can be
    // processed before the handlers are registered.
    registerIpcHandlers({
      shell,
      sidecar: controller,
      tokenStore,
      accountOwner,
      checkSignOut: createSignOutCheck({
        // Read at each check, because a restart can change the port and the local token.
        getInfo: () => controller.info,
        http: fetch,
        // The saved token decides whether the next user is already signed in; in that case the
        // sidecar keeps its token.
        isSignedIn: async () => (await tokenStore.get()) !== null,
        restart: () => controller.restart(),
      }),
      deviceLogin: deviceLogin.controller,
      deviceLoginEvents: deviceLogin.buffer,
      resumeStore,
      pickResumeFile: createResumeFilePicker(shell, getWindow),
      showNotification: createShowNotification(shell.notifications, lifecycle.showMainWindow),
      getUpdateStatus: () => autoUpdates?.getStatus() ?? EMPTY_DESKTOP_UPDATE_STATUS,
      installUpdate: () => autoUpdates?.install() ?? false,
    })

    autoUpdates = setupAutoUpdates({
      client: shell.updates,
      isPackaged: shell.isPackaged,
      log: (message) => console.warn(message),
    })
    autoUpdates?.subscribe((status) => lifecycle.send(IPC_CHANNELS.updateEvent, status))

    // Runs after `onReady` has returned, when the log, the IPC handlers and the updates are in
    // place.
    setImmediate(() => lifecycle.ensureSidecar())
  }
}

function isDeepLink(value: string): boolean {
  return value.startsWith(`${SCHEME}://`)
}
