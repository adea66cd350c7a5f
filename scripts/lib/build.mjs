import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { DIST, ROOT } from './paths.mjs'

const COMMON = ['package.json', 'src/version.ts', 'src/bridge']

/** Each part of the build, what it is made from, and what tells Vite to make it. */
const PARTS = {
  renderer: {
    from: [...COMMON, 'index.html', 'public', 'vite.config.ts', 'src/renderer', 'shared/src'],
    args: [],
  },
  main: {
    from: [...COMMON, 'vite.host.config.ts', 'src/main'],
    args: ['-c', 'vite.host.config.ts', '--mode', 'main'],
  },
  service: {
    from: [...COMMON, 'vite.host.config.ts', 'local', 'shared/src/utils'],
    args: ['-c', 'vite.host.config.ts', '--mode', 'service'],
  },
  sidecar: {
    from: [...COMMON, 'vite.host.config.ts', 'local', 'src/main', 'shared/src/utils'],
    args: ['-c', 'vite.host.config.ts', '--mode', 'sidecar'],
  },
  /** The desktop shell with a host that does what a test says. */
  fakeHost: {
    from: [...COMMON, 'vite.host.config.ts', 'src/main/shell', 'test/e2e/shell/fakeHost.ts'],
    args: ['-c', 'vite.host.config.ts', '--mode', 'fakeHost'],
  },
}

/** @typedef {keyof typeof PARTS} Part */

/** @type {Part[]} */
const APPLICATION = ['renderer', 'main', 'service', 'sidecar']

/**
 * Builds the parts (those of the application unless named) whose sources have changed since their last build.
 * @param {Part[]} [parts]
 */
export async function build(parts = []) {
  await Promise.all((parts.length > 0 ? parts : APPLICATION).map(buildPart))
}

/** @param {Part} name */
async function buildPart(name) {
  const { from, args } = PARTS[name]
  const stamp = `${DIST}/.${name}`
  const now = fingerprint(from)
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === now) return
  // The parts build at the same time, each into its own folder, which Vite's lock would forbid.
  const output = ['--outDir', `${DIST}/${name}`, '--emptyOutDir', '--bypass-lock', '--logLevel', 'warn']
  await run([...output, ...args])
  mkdirSync(DIST, { recursive: true })
  writeFileSync(stamp, now)
}

/**
 * Names, sizes and times are enough to see an edit, and take a few milliseconds.
 * @param {string[]} paths
 */
function fingerprint(paths) {
  const hash = createHash('sha256').update(process.env.ZELVORA_API_ORIGIN ?? '')
  /** @param {string} path */
  const add = (path) => {
    const stat = statSync(path)
    if (stat.isDirectory()) {
      for (const name of readdirSync(path).sort()) add(join(path, name))
    } else if (!path.includes('.test.')) {
      hash.update(`${path}:${stat.size}:${stat.mtimeMs}\n`)
    }
  }
  for (const path of paths) add(join(ROOT, path))
  return hash.digest('hex')
}

/** @param {string[]} args */
function run(args) {
  return /** @type {Promise<void>} */ (
    new Promise((resolve, reject) => {
      const child = spawn(process.execPath, [`${ROOT}/node_modules/vite/bin/vite.js`, 'build', ...args], {
        cwd: ROOT,
        stdio: 'inherit',
      })
      child.on('error', reject)
      child.on('exit', (code) => (code === 0 ? resolve() : reject(new Error('The build failed.'))))
    })
  )
}
