import { execFileSync, spawn } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { ensureBrowser } from './setup.mjs'

/**
 * Installs a package in `folder`, with a home directory of its own. An installed copy ignores the development
 * switches, so it gets a browser that is headless and has a DevTools port.
 * @param {{ archive: string, folder: string }} options
 */
export function installCopy({ archive, folder }) {
  const root = join(folder, 'app')
  const home = join(folder, 'home')
  const browser = join(folder, 'browser')
  mkdirSync(home)
  execFileSync('tar', ['-xzf', archive, '-C', folder])
  execFileSync(join(folder, basename(archive, '.tar.gz'), 'install.sh'), [root], {
    env: { ...process.env, HOME: home, XDG_DATA_HOME: '' },
  })
  const headless = `exec ${ensureBrowser()} --headless=new --remote-debugging-port=0 "$@"`
  writeFileSync(browser, `#!/bin/sh\n${headless}\n`, { mode: 0o755 })
  // The desktop's menu may find another Node than the terminal where the copy was installed.
  const menu = join(folder, 'menu')
  mkdirSync(menu)
  writeFileSync(join(menu, 'node'), '#!/bin/sh\nexit 1\n', { mode: 0o755 })
  return {
    root,
    userData: join(home, '.config', 'zelvora'),
    start: () =>
      spawn(join(root, 'current', 'zelvora'), {
        env: {
          PATH: `${menu}:${process.env.PATH}`,
          HOME: home,
          ZELVORA_BROWSER: browser,
          ZELVORA_SIDECAR: '/ignored',
        },
        stdio: 'ignore',
      }),
  }
}

/** Returns the ids of the running processes that were started from a folder. @param {string} folder */
export function processesOf(folder) {
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .filter((pid) => {
      try {
        return readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(folder)
      } catch {
        return false
      }
    })
    .map(Number)
}

/** Kills all processes that were started from a folder. @param {string} folder */
export function killProcessesOf(folder) {
  for (const pid of processesOf(folder)) {
    try {
      process.kill(pid, 'SIGKILL')
    } catch {
      // it has just ended
    }
  }
}
