import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { DIST, ROOT } from './paths.mjs'
import { ACCESS_HINT } from './setup.mjs'

const COMMON = ['package.json', 'src/version.ts', 'src/bridge']
/** The local service and sidecar share code with the host and the window. */
const NEIGHBOURS = ['package.json', 'vite.host.config.ts', 'local', 'src', 'shared/src']

/** The parts of the build: their sources, and the arguments with which Vite builds them. */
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
    from: NEIGHBOURS,
    args: ['-c', 'vite.host.config.ts', '--mode', 'service'],
  },
  sidecar: {
    from: NEIGHBOURS,
    args: ['-c', 'vite.host.config.ts', '--mode', 'sidecar'],
  },
  /** The desktop shell with a host that tests control. */
  fakeHost: {
    from: [...COMMON, 'vite.host.config.ts', 'src/main/shell', 'test/e2e/shell/fakeHost.ts'],
    args: ['-c', 'vite.host.config.ts', '--mode', 'fakeHost'],
  },
}

/** @typedef {keyof typeof PARTS} Part */

/** @type {Part[]} */
const APPLICATION = ['renderer', 'main', 'service', 'sidecar']

/**
 * Builds the given parts, or those of the application, if their sources have changed since the last build.
 * @param {Part[]} [parts]
 */
export async function build(parts = []) {
  const built = await Promise.allSettled((parts.length > 0 ? parts : APPLICATION).map(buildPart))
  for (const part of built) if (part.status === 'rejected') throw part.reason
}

/** @param {Part} name */
async function buildPart(name) {
  const { from, args } = PARTS[name]
  const stamp = `${DIST}/.${name}`
  const now = fingerprint(from)
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === now) return
  // Vite locks the project during a build. The parts can be built at the same time, because each has its own output
  // folder.
  const output = ['--outDir', `${DIST}/${name}`, '--emptyOutDir', '--bypass-lock', '--logLevel', 'warn']
  await run([...output, ...args])
  mkdirSync(DIST, { recursive: true })
  writeFileSync(stamp, now)
}

/**
 * Returns a hash over the names, sizes and modification times of all files, which is enough to notice a change.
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
        // Vite and Vitest set another value in scripts that load them. The window would then contain Vue's development
        // build, which is slower and twice as big.
        env: { ...process.env, NODE_ENV: 'production' },
      })
      child.on('error', reject)
      child.on('exit', (code) =>
        code === 0 ? resolve() : reject(new Error(`The build failed. ${ACCESS_HINT}`)),
      )
    })
  )
}
