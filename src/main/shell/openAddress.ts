import { spawn } from 'node:child_process'
import { setTimeout as sleep } from 'node:timers/promises'
import { removeDeadLock } from './browserProfile'

/**
 * A program can keep running until the browser that it has started ends. If it is still running after this time, it
 * has probably succeeded.
 */
const SUCCESS_AFTER = 3000
/** On a busy computer it can fail later than that. After this time, its browser was open and has been closed. */
const FAILURE_UNTIL = 20_000

interface SpareBrowser {
  executable: string
  /** A folder for its data. The browser that shows the application's window needs its own for itself. */
  profile: string
}

/**
 * Opens an address in the system's default application. If none takes a web address, the spare browser opens it: the
 * system's browser refuses to start for root, for example. Rejects if nothing has opened the address.
 */
export async function openAddress(url: string, spare: SpareBrowser | null): Promise<void> {
  // A parsed address always starts with its scheme, so no program can take it for an option.
  const { href, protocol } = new URL(url)
  const start = Date.now()
  const opened = run('xdg-open', [href]).catch((error: unknown) => {
    if (!spare || !/^https?:$/.test(protocol) || Date.now() - start > FAILURE_UNTIL) throw error
    removeDeadLock(spare.profile)
    return run(spare.executable, [
      `--user-data-dir=${spare.profile}`,
      '--no-first-run',
      '--no-default-browser-check',
      // A desktop without an unlocked keyring would ask for its password first.
      '--password-store=basic',
      // The browser's sandbox doesn't work for root. It says in its window that it runs without one.
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      href,
    ])
  })
  await Promise.race([opened, sleep(SUCCESS_AFTER)])
}

/** Resolves when the program has ended well. It may outlive this process. */
function run(program: string, args: string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const isRoot = process.getuid?.() === 0
    const child = spawn(program, args, {
      stdio: ['ignore', 'ignore', isRoot ? 'pipe' : 'ignore'],
      detached: true,
    })
    // Since version 1.2, `xdg-open` reports success even if the browser has refused to start for root.
    let isRefused = false
    child.stderr?.on('data', (text: Buffer) => (isRefused ||= text.includes('without --no-sandbox')))
    child.unref()
    child.once('error', (error) =>
      reject(new Error(`The system has no way to open addresses: ${error.message}`)),
    )
    child.once('close', (code) => {
      if (code === 0 && !isRefused) resolve()
      else reject(new Error('No application took the address.'))
    })
  })
}
