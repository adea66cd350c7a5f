import { execFileSync, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { accessSync, constants, existsSync, readFileSync, rmSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { ROOT } from './paths.mjs'

/** The first two override settings of the user: the build needs development packages, and some name a newer Node. */
const NPM_OPTIONS =
  '--include=dev --engine-strict=false --no-audit --no-fund --no-update-notifier --loglevel=error'
/** After a start with `sudo`, packages and parts of the build belong to root. */
export const ACCESS_HINT = `If the lines above say EACCES, make the files yours: sudo chown -R "$USER" "${ROOT}"`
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

/** The build tools need one of these versions, which package.json names too. */
function requireNode() {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
  if (major >= 24 || (major === 22 && minor >= 13) || (major === 20 && minor >= 19)) return
  fail(`Zelvora needs Node 20.19, 22.13, or 24 and later. This is ${process.versions.node}.`)
}

/** Installs the packages of the lock file, unless that has already been done. */
export function ensurePackages() {
  requireNode()
  const lock = createHash('sha256')
    .update(readFileSync(`${ROOT}/package-lock.json`))
    .digest('hex')
  const stamp = `${ROOT}/node_modules/.zelvora-lock`
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) {
    if (arePackagesWhole()) return
    rmSync(stamp, { force: true })
  }
  console.log('Installing packages…')
  // An interrupted npm takes away what it has installed. The next installation waits for the end of that: it would lose
  // its packages, too. If the one before it succeeded, there is nothing left to do.
  const install = `[ "$(cat "$1" 2>/dev/null)" = "$2" ] || { ${findNpm()} ci ${NPM_OPTIONS} && printf %s "$2" >"$1"; }`
  const shell = ['-c', install, 'sh', stamp, lock]
  // Not every system has `flock`.
  const [program, args] = findOnPath('flock') ? ['flock', [ROOT, 'sh', ...shell]] : ['sh', shell]
  const done = spawnSync(program, args, { cwd: ROOT, stdio: 'inherit' })
  if (done.status !== 0) fail(`The packages could not be installed. ${ACCESS_HINT}`)
}

/** Three releases of npm, which came with Node 24.10 to 24.13, can't install from a lock file without addresses. */
function findNpm() {
  const version = execFileSync('npm', ['--version'], { encoding: 'utf8' }).trim()
  return /^11\.6\.[123]$/.test(version) ? 'npx --yes npm@11.6.4' : 'npm'
}

/** Whether each package that npm has installed is still there, and the development packages are among them. */
function arePackagesWhole() {
  const list = `${ROOT}/node_modules/.package-lock.json`
  if (!existsSync(list)) return false
  const { packages } = JSON.parse(readFileSync(list, 'utf8'))
  const { devDependencies } = JSON.parse(readFileSync(`${ROOT}/package.json`, 'utf8'))
  return (
    Object.keys(devDependencies).every((name) => packages[`node_modules/${name}`]) &&
    // Some releases of npm also list those for other systems, which they leave out.
    Object.entries(packages).every(
      ([folder, { ideallyInert }]) => ideallyInert || existsSync(`${ROOT}/${folder}`),
    )
  )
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

/**
 * Makes sure that there is a browser whose data these scripts can read, to take a picture or to test. A snap keeps it in a
 * folder of its own.
 */
export function ensureTestBrowser() {
  if (!ensureBrowser().startsWith('/snap/')) return
  fail(
    'A browser that is a snap can’t be used for tests or without a display. Install Google Chrome, and set ZELVORA_BROWSER=google-chrome',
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
