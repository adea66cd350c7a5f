import { spawn } from 'node:child_process'

/** The opener may wait for the program it started; one that still runs by then has found its program. */
const PATIENCE = 3000

/** Opens an address in the system's default application for it; fails when nothing took it. */
export function openAddress(url: string): Promise<void> {
  // A parsed address always begins with its scheme, never with a dash, so the opener can't take it for an option.
  const { href } = new URL(url)
  return new Promise((resolve, reject) => {
    const opener = spawn('xdg-open', [href], { stdio: 'ignore', detached: true })
    const timer = setTimeout(resolve, PATIENCE)
    opener.unref()
    opener.once('error', (error) => {
      clearTimeout(timer)
      reject(new Error(`The system has no way to open addresses: ${error.message}`))
    })
    opener.once('exit', (code) => {
      clearTimeout(timer)
      if (code === 0) resolve()
      else reject(new Error('No application took the address.'))
    })
  })
}
