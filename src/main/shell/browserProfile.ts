import { existsSync, mkdirSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

/** How long an earlier browser may take to leave the profile. */
const LEAVE_TIMEOUT = 10_000

const PREFERENCES = {
  translate: { enabled: false },
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  background_mode: { enabled: false },
  intl: { accept_languages: 'ru,en', selected_languages: 'ru,en' },
}

/**
 * Makes the profile usable for the browser that is about to start. Only whoever holds the application's own lock
 * may call this: a browser that still uses the profile is then one that is ending.
 */
export async function prepareProfile(profile: string): Promise<void> {
  const preferences = join(profile, 'Default', 'Preferences')
  if (!existsSync(preferences)) {
    mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 })
    writeFileSync(preferences, JSON.stringify(PREFERENCES))
  }
  // A port of an earlier run would send tests to a browser that is gone.
  rmSync(join(profile, 'DevToolsActivePort'), { force: true })

  for (const end = Date.now() + LEAVE_TIMEOUT; Date.now() < end; await sleep(30)) {
    const holder = profileHolder(profile)
    if (!holder) return
    if (holder.host !== hostname()) {
      // The browser takes a lock from another host for a live one, and would never start.
      for (const name of ['SingletonLock', 'SingletonCookie', 'SingletonSocket']) {
        rmSync(join(profile, name), { force: true })
      }
      return
    }
    if (!isRunning(holder.pid)) return
  }
  throw new Error(`Another browser still uses ${profile}`)
}

/** Who holds the browser's lock, a link that points to "host-pid". */
function profileHolder(profile: string): { host: string; pid: number } | null {
  let target: string
  try {
    target = readlinkSync(join(profile, 'SingletonLock'))
  } catch {
    return null
  }
  const dash = target.lastIndexOf('-')
  return { host: target.slice(0, dash), pid: Number(target.slice(dash + 1)) }
}

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}
