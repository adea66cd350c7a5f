import { spawn } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { windowClass, writeBootPage } from './bootPage'
import { isReachable, prepareProfile, restoreCookie } from './browserProfile'
import { DevToolsPipe } from './DevToolsPipe'
import { QUIET_SWITCHES, SANDBOX_SWITCHES } from './quietSwitches'
import { runProgram, unicodeEnvironment } from './runProgram'
import type { Switches } from './switches'
import type { WindowOptions } from './types'

export interface Browser {
  readonly executable: string
  readonly pipe: DevToolsPipe
  readonly pid: number
  /** The page that the window shows until the application page loads. */
  readonly bootPage: string
  /** Resolves when the process has ended, normally or not. */
  readonly ended: Promise<void>
  kill(): void
  /** Sets the colour that the window has at the next start until the application page loads. */
  rememberBackground(color: string): void
  canOpenWindow(): boolean
  /** Opens one more window without tabs or an address bar. */
  openWindow(url: string): Promise<void>
}

interface BrowserOptions {
  executable: string
  profile: string
  window: WindowOptions
  switches: Switches
}

export async function startBrowser(options: BrowserOptions): Promise<Browser> {
  const { profile, switches, window } = options
  await prepareProfile(profile)
  const bootPage = writeBootPage(profile, window)
  const child = spawn(
    options.executable,
    [
      '--remote-debugging-pipe',
      `--user-data-dir=${profile}`,
      `--class=${windowClass(profile)}`,
      `--window-size=${window.width},${window.height}`,
      ...QUIET_SWITCHES,
      ...SANDBOX_SWITCHES,
      ...(switches.headless ? ['--headless=new'] : []),
      ...(switches.debugPort ? ['--remote-debugging-port=0'] : []),
      ...switches.browserArgs,
      `--app=${bootPage}`,
    ],
    // In a process group of its own, the browser gets no Ctrl+C from the terminal. The host closes it properly
    // instead.
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'], detached: true, env: unicodeEnvironment() },
  )
  const ended = new Promise<void>((resolve) => {
    child.once('exit', () => resolve())
    child.once('error', () => resolve())
  })
  await new Promise<void>((resolve, reject) => {
    child.once('spawn', resolve)
    child.once('error', reject)
  })
  const [, , , input, output] = child.stdio
  const pipe = new DevToolsPipe(input as Writable, output as Readable)
  return {
    executable: options.executable,
    pipe,
    pid: child.pid ?? 0,
    bootPage,
    ended,
    kill: () => child.kill('SIGKILL'),
    rememberBackground: (color) => void writeBootPage(profile, window, color),
    canOpenWindow: () => isReachable(profile),
    async openWindow(url) {
      if (switches.headless) {
        await pipe.send('Target.createTarget', { url, newWindow: true })
        return
      }
      // A window opened through DevTools would have tabs. A second start passes its arguments on to the running
      // browser.
      restoreCookie(profile)
      await runProgram(options.executable, [
        `--user-data-dir=${profile}`,
        `--class=${windowClass(profile)}`,
        ...SANDBOX_SWITCHES,
        `--app=${url}`,
      ])
    },
  }
}
