import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { gzipSync } from 'node:zlib'
import { reportStore } from './bench-store.mjs'
import { attach, startHost, startService, stop } from './lib/app.mjs'
import { build } from './lib/build.mjs'
import { DIST } from './lib/paths.mjs'
import { ensureBrowser, ensurePackages } from './lib/setup.mjs'

const ROUNDS = 7

ensurePackages()
const browser = ensureBrowser()
await build()

// Each start stands beside its yardstick, the same browser opening an empty window, in the same minute: the machine's
// mood falls out of the ratio.
const service = await startService()
const { token } = await service.control('/token', {})
const ours = []
const empty = []
for (let round = 0; round < ROUNDS; round++) {
  empty.push(await measure(startEmptyWindow, () => true))
  ours.push(await measure(startZelvora, () => document.querySelector('main h1') !== null))
}
await service.stop()
compare('Start to a usable page', ours, empty, ({ ms }) => ms, 'ms')
compare('Memory of all processes', ours, empty, ({ mb }) => mb, 'MB')
console.log(`First load of the window: ${firstLoad()} KB of compressed script`)

await reportStore()

/**
 * @param {(folder: string) => import('node:child_process').ChildProcess} start
 * @param {() => boolean} usable
 */
async function measure(start, usable) {
  const folder = mkdtempSync(join(tmpdir(), 'zelvora-bench-'))
  const from = Date.now()
  const child = start(folder)
  try {
    const { browser, page } = await attach(folder)
    await page.waitForFunction(usable, null, { polling: 'raf' })
    // What the page has drawn says when it was ready; asking for it takes time of its own.
    const drawn = await page.evaluate(() => {
      const paint = performance.getEntriesByType('paint').at(-1)
      return performance.timeOrigin + (paint?.startTime ?? performance.now())
    })
    await sleep(500)
    const mb = memoryOf(child.pid ?? 0)
    await browser.close()
    return { ms: drawn - from, mb }
  } finally {
    await stop(child)
    // The browser's last processes may still be writing.
    await rm(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 })
  }
}

/** A signed-in start. @param {string} userData */
function startZelvora(userData) {
  writeFileSync(join(userData, 'jwt.enc'), `PLAIN:${token}`)
  return startHost({ userData, origin: service.origin })
}

/** @param {string} userData */
function startEmptyWindow(userData) {
  const page = join(userData, 'empty.html')
  writeFileSync(page, '<!doctype html><title>Empty</title><p>Empty</p>')
  const profile = join(userData, 'chromium')
  mkdirSync(profile)
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []
  const quiet = [
    '--no-first-run',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
  ]
  return spawn(
    browser,
    [
      '--headless=new',
      '--remote-debugging-port=0',
      `--user-data-dir=${profile}`,
      '--window-size=1280,840',
      ...quiet,
      ...asRoot,
      `--app=file://${page}`,
    ],
    { stdio: 'ignore' },
  )
}

/** Memory that a process and its children hold, shared pages counted in parts; the sidecar is not ours. @param {number} root */
function memoryOf(root) {
  const parents = new Map()
  for (const name of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    try {
      const stat = readFileSync(`/proc/${name}/stat`, 'utf8')
      parents.set(Number(name), Number(stat.slice(stat.lastIndexOf(')') + 4).split(' ')[0]))
    } catch {
      // it has ended
    }
  }
  /** @param {number} pid @returns {boolean} */
  const belongs = (pid) => pid === root || (parents.has(pid) && belongs(parents.get(pid)))
  let kb = 0
  for (const pid of [...parents.keys()].filter(belongs)) {
    try {
      if (readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes('sidecar')) continue
      kb += Number(readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8').match(/^Pss:\s+(\d+)/m)?.[1] ?? 0)
    } catch {
      // it has ended
    }
  }
  return kb / 1024
}

/** Script that the window loads before it shows anything, compressed. */
function firstLoad() {
  const page = readFileSync(`${DIST}/renderer/index.html`, 'utf8')
  const files = [...page.matchAll(/(?:src|href)="\.\/(assets\/[^"]+\.js)"/g)]
  const sizes = files.map(([, file]) => gzipSync(readFileSync(`${DIST}/renderer/${file}`)).length)
  return Math.round(sizes.reduce((sum, size) => sum + size, 0) / 1024)
}

/**
 * @template T
 * @param {string} name
 * @param {T[]} a
 * @param {T[]} b
 * @param {(one: T) => number} read
 * @param {string} unit
 */
function compare(name, a, b, read, unit) {
  const median = (/** @type {T[]} */ list) =>
    list.map(read).sort((x, y) => x - y)[Math.floor(list.length / 2)] ?? 0
  const [ourMedian, emptyMedian] = [median(a), median(b)]
  const ratio = (ourMedian / emptyMedian).toFixed(2)
  console.log(
    `${name}: ${ratio} × an empty window (${Math.round(ourMedian)} to ${Math.round(emptyMedian)} ${unit})`,
  )
}
