import { spawn } from 'node:child_process'

/**
 * `xdg-open` can keep running until the opened program ends. If it is still running after this time, it has
 * succeeded.
 */
const SUCCESS_AFTER = 3000

/** Opens an address in the system's default application. Rejects if none opened it. */
export function openAddress(url: string): Promise<void> {
  // A parsed address always starts with its scheme, so `xdg-open` can't take it for an option.
  const { href } = new URL(url)
  return new Promise((resolve, reject) => {
    const opener = spawn('xdg-open', [href], { stdio: 'ignore', detached: true })
    const timer = setTimeout(resolve, SUCCESS_AFTER)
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
