import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { gzipSync } from 'node:zlib'
import { reportIdle } from './bench-idle.mjs'
import { reportStore } from './bench-store.mjs'
import { attach, removeFolder, startHost, startService, stop } from './lib/app.mjs'
import { build } from './lib/build.mjs'
import { DIST } from './lib/paths.mjs'
import { memoryOf } from './lib/processes.mjs'
import { ensureBrowser, ensurePackages } from './lib/setup.mjs'

const ROUNDS = 7
/** How long a start takes at most, unless the machine is busy. */
const START_MS = 2500

ensurePackages()
const browser = ensureBrowser()
await build()
// Reading extra certificates would take Node longer than the rest of the start.
delete process.env.NODE_EXTRA_CA_CERTS

// Each start is compared with the same browser opening an empty window right before, so the load of the machine
// cancels out. The first start of each only creates its profile.
const service = await startService()
const { token } = await service.control('/token', {})
const folders = [startEmptyWindow, startZelvora].map(() => mkdtempSync(join(tmpdir(), 'zelvora-bench-')))
const empty = []
const ours = []
for (let round = 0; round <= ROUNDS; round++) {
  empty.push(await measure(startEmptyWindow, folders[0] ?? ''))
  ours.push(await measure(startZelvora, folders[1] ?? ''))
}
empty.shift()
ours.shift()
await service.stop()
for (const folder of folders) await removeFolder(folder)
compare('Start to the first drawn page', ours, empty, ({ drawnMs }) => drawnMs, 'ms')
compare('Start to a usable page', ours, empty, ({ usableMs }) => usableMs, 'ms')
compare('Memory of all processes', ours, empty, ({ mb }) => mb, 'MB')
console.log(`First load of the window: ${firstLoad()} KB of compressed script`)

await reportIdle()
await reportStore()

/**
 * @param {(folder: string) => import('node:child_process').ChildProcess} start
 * @param {string} folder
 */
async function measure(start, folder) {
  rmSync(join(folder, 'chromium', 'DevToolsActivePort'), { force: true })
  const from = Date.now()
  const child = start(folder)
  try {
    // Attaching DevTools during the start would slow it down. The page records its paint times by itself.
    await sleep(START_MS)
    const { browser, page } = await attach(folder)
    await page.waitForFunction(() => document.querySelector('main h1, body > p'))
    const { drawn, usable } = await page.evaluate(readPaints)
    const mb = memoryOf(child.pid ?? 0)
    await browser.close()
    return { drawnMs: drawn - from, usableMs: usable - from, mb }
  } finally {
    await stop(child)
  }
}

/**
 * Runs in the page. Returns the times of the first paint and of the page title, which appears together with the
 * usable page.
 */
async function readPaints() {
  // Otherwise the release notes would cover the page at the next start.
  localStorage.setItem('yvo_whats_new_seen', '9999-12-31')
  /** @type {(PerformanceEntry & { element?: Element | null })[]} */
  const largest = await new Promise((resolve) => {
    const observer = new PerformanceObserver((list) => resolve(list.getEntries()))
    observer.observe({ type: 'largest-contentful-paint', buffered: true })
  })
  const first = performance.getEntriesByName('first-contentful-paint')[0]?.startTime ?? 0
  const title = largest.find(({ element }) => element?.matches('main h1'))?.startTime ?? first
  return { drawn: performance.timeOrigin + first, usable: performance.timeOrigin + title }
}

/** Starts the application, signed in. @param {string} userData */
function startZelvora(userData) {
  writeFileSync(join(userData, 'jwt.enc'), `PLAIN:${token}`)
  return startHost({ userData, origin: service.origin })
}

/** @param {string} userData */
function startEmptyWindow(userData) {
  const page = join(userData, 'empty.html')
  writeFileSync(page, '<!doctype html><title>Empty</title><p>Empty</p>')
  const profile = join(userData, 'chromium')
  mkdirSync(profile, { recursive: true })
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

/** Returns the compressed size of the scripts that the window loads before it shows anything. */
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
