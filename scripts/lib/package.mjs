import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { builtinModules } from 'node:module'
import { tmpdir } from 'node:os'
import { dirname, join, relative } from 'node:path'
import { DIST, ROOT } from './paths.mjs'

/**
 * Creates the installable archive of the current build, and the feed that offers it to installed copies.
 * @param {{ version: string, feedUrl: string, outDir: string }} options
 */
export function makePackage({ version, feedUrl, outDir }) {
  const workspace = mkdtempSync(join(tmpdir(), 'zelvora-package-'))
  try {
    const name = `zelvora-${version}`
    const folder = join(workspace, name)
    cpSync(`${ROOT}/scripts/package`, folder, { recursive: true })
    cpSync(`${DIST}/main`, `${folder}/main`, { recursive: true })
    cpSync(`${DIST}/renderer`, `${folder}/renderer`, { recursive: true })
    copySidecar(`${folder}/sidecar`)
    copyDependencies(folder)
    writeJson(`${folder}/package.json`, { name: 'zelvora', version, type: 'module' })
    writeJson(`${folder}/release.json`, { version, feedUrl })

    // Former archives would be installed in place of this one.
    rmSync(outDir, { recursive: true, force: true })
    mkdirSync(outDir, { recursive: true })
    const archive = join(outDir, `${name}.tar.gz`)
    const owner = ['--owner=0', '--group=0', '--numeric-owner']
    execFileSync('tar', ['--format=ustar', '--sort=name', ...owner, '-czf', archive, '-C', workspace, name])
    const data = readFileSync(archive)
    const feed = join(outDir, 'updates.json')
    const sha512 = createHash('sha512').update(data).digest('hex')
    writeJson(feed, { version, url: `${name}.tar.gz`, size: data.length, sha512 })
    return { archive, feed }
  } finally {
    rmSync(workspace, { recursive: true, force: true })
  }
}

/** Adds the local sidecar, because the real one is built elsewhere. @param {string} target */
function copySidecar(target) {
  cpSync(`${ROOT}/local/sidecar/zelvora-sidecar`, `${target}/zelvora-sidecar`)
  cpSync(`${DIST}/sidecar/sidecar.cjs`, `${target}/sidecar.cjs`)
}

/** Copies the packages that the built host imports, with all their dependencies. @param {string} folder */
function copyDependencies(folder) {
  const host = readFileSync(`${DIST}/main/main.cjs`, 'utf8')
  const imports = [...host.matchAll(/(?:\bfrom|^import|\b(?:import|require)\()\s*["']([^"'.][^"']*)["']/gm)]
  const names = imports.map(([, name]) => /** @type {string} */ (name))
  const wanted = names.filter((name) => !name.startsWith('node:') && !builtinModules.includes(name))

  const copied = new Set()
  /** @param {string} name @param {string} from */
  const copy = (name, from) => {
    const place = findPackage(name, from)
    if (!place || copied.has(place)) return
    copied.add(place)
    cpSync(place, join(folder, relative(ROOT, place)), { recursive: true })
    const { dependencies, optionalDependencies } = JSON.parse(readFileSync(`${place}/package.json`, 'utf8'))
    for (const next of Object.keys({ ...dependencies, ...optionalDependencies })) copy(next, place)
  }
  for (const name of wanted) copy(name.match(/^(@[^/]+\/)?[^/]+/)?.[0] ?? name, ROOT)
}

/**
 * Returns the folder in which Node finds a package, or null if it is optional and not installed.
 * @param {string} name
 * @param {string} from
 */
function findPackage(name, from) {
  for (let folder = from; folder.startsWith(ROOT); folder = dirname(folder)) {
    const place = join(folder, 'node_modules', name)
    if (existsSync(place)) return place
  }
  return null
}

/** @param {string} file @param {object} value */
function writeJson(file, value) {
  writeFileSync(file, `${JSON.stringify(value, null, 2)}\n`)
}
