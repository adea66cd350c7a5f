import { spawn } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { writeBootPage } from './bootPage'
import { prepareProfile } from './browserProfile'
import { DevToolsPipe } from './DevToolsPipe'
import { runProgram } from './runProgram'
import type { Switches } from './switches'
import type { WindowOptions } from './types'

/** Keeps the browser from asking, offering or fetching anything of its own accord. */
const QUIET = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  '--disable-background-networking',
  '--disable-background-mode',
  '--disable-component-update',
  '--disable-breakpad',
  '--disable-search-engine-choice-screen',
  '--disable-hang-monitor',
  '--hide-crash-restore-bubble',
  '--password-store=basic',
  `--disable-features=${[
    'Translate',
    'MediaRouter',
    'OptimizationHints',
    'GlobalMediaControls',
    'AutofillServerCommunication',
    // A process in reserve for the next site; there is only ever one.
    'SpareRendererForSitePerProcess',
  ].join()}`,
  // One process fewer to start, and to keep: the window talks to one service.
  '--enable-features=NetworkServiceInProcess2',
]

export interface Browser {
  readonly pipe: DevToolsPipe
  readonly pid: number
  /** The address with which the window opens. */
  readonly bootPage: string
  /** Settles when the process has ended, however it did. */
  readonly ended: Promise<void>
  kill(): void
  /** Opens one more window without tabs or an address bar. */
  openWindow(url: string): Promise<void>
}

export interface BrowserOptions {
  executable: string
  profile: string
  /** The window's class, by which the desktop tells applications apart. */
  className: string
  window: WindowOptions
  switches: Switches
}

export async function startBrowser(options: BrowserOptions): Promise<Browser> {
  const { profile, switches, window } = options
  // The browser's own sandbox refuses to run as root.
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []
  await prepareProfile(profile)
  const bootPage = writeBootPage(profile, window)
  const child = spawn(
    options.executable,
    [
      '--remote-debugging-pipe',
      `--user-data-dir=${profile}`,
      `--class=${options.className}`,
      `--window-size=${window.width},${window.height}`,
      ...QUIET,
      ...asRoot,
      ...(switches.headless ? ['--headless=new'] : []),
      ...(switches.debugPort ? ['--remote-debugging-port=0'] : []),
      ...switches.browserArgs,
      `--app=${bootPage}`,
    ],
    // A group of its own: Ctrl+C in a terminal reaches the host alone, which then closes the window in order.
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'], detached: true, env: withUnicode(process.env) },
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
    pipe,
    pid: child.pid ?? 0,
    bootPage,
    ended,
    kill: () => child.kill('SIGKILL'),
    async openWindow(url) {
      if (switches.headless) {
        await pipe.send('Target.createTarget', { url, newWindow: true })
        return
      }
      // Through the protocol it would get tabs. A second start hands its command line to the browser that runs.
      await runProgram(options.executable, [
        `--user-data-dir=${profile}`,
        `--class=${options.className}`,
        ...asRoot,
        `--app=${url}`,
      ])
    },
  }
}

/** Without a Unicode locale the browser can't name a file that has Russian letters, such as a resume. */
function withUnicode(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const locale = env.LC_ALL || env.LC_CTYPE || env.LANG || ''
  return /utf-?8/i.test(locale) ? env : { ...env, LC_ALL: 'C.UTF-8' }
}
