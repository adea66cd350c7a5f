import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { removeLink } from './removeLink'

/** How long an earlier browser may take to end. One that hangs is killed then: it would keep every later start out. */
const LEAVE_TIMEOUT = 15_000

const PREFERENCES = {
  translate: { enabled: false },
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  background_mode: { enabled: false },
  // The browser's own list of downloads needs a toolbar. Without one, only a scrap of it shows.
  download: { prompt_for_download: true },
  download_bubble: { partial_view_enabled: false },
  intl: { accept_languages: 'ru,en', selected_languages: 'ru,en' },
}

/**
 * Returns the folder for a browser's data. A browser that was installed as a snap, which is usual on Ubuntu, has no
 * access to hidden folders such as `~/.config`, only to its own.
 */
export function profileFolder(executable: string, userDataDir: string, name: string): string {
  const snap = /\/snap\/bin\/([^/]+)$/.exec(executable)?.[1]
  return join(snap ? join(homedir(), 'snap', snap, 'common', basename(userDataDir)) : userDataDir, name)
}

/** Creates a profile in which the browser makes no offers of its own, such as to translate the page. */
export function createProfile(profile: string): void {
  mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 })
  writeFileSync(join(profile, 'Default', 'Preferences'), JSON.stringify(PREFERENCES))
}

/**
 * Prepares the profile folder for the browser that is about to start. Call this only while holding the
 * single-instance lock: any browser that still uses the profile is then about to end.
 */
export async function prepareProfile(profile: string): Promise<void> {
  if (!existsSync(join(profile, 'Default', 'Preferences'))) createProfile(profile)
  // Tests read the DevTools port from this file and must not find an old one.
  rmSync(join(profile, 'DevToolsActivePort'), { force: true })

  for (const start = Date.now(); Date.now() < start + 2 * LEAVE_TIMEOUT; await sleep(30)) {
    const browser = findBrowserOf(profile)
    if (!browser) return removeLock(profile)
    if (Date.now() > start + LEAVE_TIMEOUT) kill(browser)
  }
  throw new Error(`Another browser still uses ${profile}`)
}

/**
 * Removes the lock that a dead browser has left. It contains a host name and a process id. The next browser would kill
 * any browser that has this id now, and would never start if the computer has been renamed.
 */
export function removeDeadLock(profile: string): void {
  if (!findBrowserOf(profile)) removeLock(profile)
}

function removeLock(profile: string): void {
  for (const name of ['SingletonLock', 'SingletonCookie', 'SingletonSocket']) {
    removeLink(join(profile, name))
  }
}

/**
 * Restores the link in `/tmp` by which a second start finds the running browser. Many systems delete what is older than
 * ten days there, and the second start would then open the profile once more.
 */
export function restoreCookie(profile: string): void {
  try {
    const cookie = readlinkSync(join(profile, 'SingletonCookie'))
    const folder = dirname(readlinkSync(join(profile, 'SingletonSocket')))
    symlinkSync(cookie, join(folder, 'SingletonCookie'))
  } catch {
    // It is still there.
  }
}

/** Whether a second start would find the running browser. It can't if its whole folder in `/tmp` has been deleted. */
export function isReachable(profile: string): boolean {
  // Nobody else sees the `/tmp` of a snap.
  return profile.startsWith(join(homedir(), 'snap/')) || existsSync(join(profile, 'SingletonSocket'))
}

/** The lock doesn't tell: a browser that ends gives it up first, and on a busy disk goes on writing for seconds. */
function findBrowserOf(profile: string): string | undefined {
  return readdirSync('/proc').find((id) => {
    try {
      return (
        /^\d/.test(id) && readFileSync(`/proc/${id}/cmdline`, 'utf8').includes(`--user-data-dir=${profile}\0`)
      )
    } catch {
      // It has just ended.
      return false
    }
  })
}

function kill(browser: string): void {
  try {
    process.kill(Number(browser), 'SIGKILL')
  } catch {
    // It has just ended.
  }
}
