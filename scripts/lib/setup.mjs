import { execFileSync, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { ROOT } from './paths.mjs'

const BROWSERS = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome']

/** @param {string} name */
export function findOnPath(name) {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    const file = join(folder, name)
    try {
      accessSync(file, constants.X_OK)
      return file
    } catch {
      // not here
    }
  }
  return null
}

/** Installs the packages of the lock file, unless that has already been done. */
export function ensurePackages() {
  const lock = createHash('sha256')
    .update(readFileSync(`${ROOT}/package-lock.json`))
    .digest('hex')
  const stamp = `${ROOT}/node_modules/.zelvora-lock`
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return
  console.log('Installing packages…')
  const done = spawnSync(
    'npm',
    ['ci', '--no-audit', '--no-fund', '--no-update-notifier', '--loglevel=error'],
    {
      cwd: ROOT,
      stdio: 'inherit',
    },
  )
  if (done.status !== 0) fail('The packages could not be installed; see the lines above.')
  writeFileSync(stamp, lock)
}

/** Returns the browser for the window. As root on Debian, it is installed if necessary. */
export function ensureBrowser() {
  const browser = findBrowser()
  if (browser) return browser
  installDebianPackages(['chromium'])
  return (
    findBrowser() ??
    fail('Zelvora needs Chromium or Chrome. Install it, for example with: sudo apt install chromium')
  )
}

function findBrowser() {
  const chosen = process.env.ZELVORA_BROWSER
  if (chosen) return chosen
  for (const name of BROWSERS) {
    const file = findOnPath(name)
    if (file) return file
  }
  return null
}

/** The desktop programs that the end-to-end tests need, with the Debian packages that contain them. */
const DESKTOP_TOOLS = {
  Xvfb: 'xvfb',
  openbox: 'openbox',
  xdotool: 'xdotool',
  wmctrl: 'wmctrl',
  xprop: 'x11-utils',
  zenity: 'zenity',
  'dbus-daemon': 'dbus',
  'gnome-keyring-daemon': 'gnome-keyring',
  'xdg-open': 'xdg-utils',
}

/** Makes sure that those programs are installed. */
export function ensureDesktopTools() {
  const missing = () =>
    Object.entries(DESKTOP_TOOLS)
      .filter(([command]) => !findOnPath(command))
      .map(([, debian]) => debian)
  if (missing().length > 0) installDebianPackages(missing())
  if (missing().length > 0) {
    fail(`The tests need a few desktop tools: sudo apt install ${missing().join(' ')}`)
  }
}

/** @param {string[]} names */
function installDebianPackages(names) {
  if (process.getuid?.() !== 0 || !findOnPath('apt-get')) return
  console.log(`Installing ${names.join(', ')}…`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  try {
    execFileSync('apt-get', ['update', '-qq'], { env, stdio: ['ignore', 'ignore', 'inherit'] })
    execFileSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...names], {
      env,
      stdio: ['ignore', 'ignore', 'inherit'],
    })
  } catch {
    // the caller checks whether the programs are available
  }
}

/**
 * @param {string} message
 * @returns {never}
 */
export function fail(message) {
  console.error(message)
  process.exit(1)
}
