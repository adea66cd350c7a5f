import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { DIST, LOCAL_PORT, ROOT } from './paths.mjs'

/**
 * Makes sure that a program ends when this process does, even after an error.
 * @template {import('node:child_process').ChildProcess} T
 * @param {T} child
 */
export function endWithUs(child) {
  const end = () => child.kill()
  process.once('exit', end)
  child.once('exit', () => process.off('exit', end))
  return child
}

/**
 * Starts the local service in a process of its own.
 * @param {{ port?: number, scenario?: string, quiet?: boolean }} [options]
 */
export async function startService({ port = 0, scenario = 'default', quiet = true } = {}) {
  const args = [`${DIST}/service/service.js`, '--port', String(port), '--scenario', scenario]
  const child = endWithUs(
    spawn(process.execPath, args, { stdio: ['ignore', 'pipe', quiet ? 'ignore' : 'inherit'] }),
  )
  const line = await firstLine(child.stdout, 'the local service')
  const { port: taken } = /** @type {{ port: number }} */ (JSON.parse(line))
  const origin = `http://127.0.0.1:${taken}`
  return {
    origin,
    port: taken,
    /** @param {string} path @param {unknown} [body] */
    control: (path, body) => controlService(origin, path, body),
    stop: () => stop(child),
  }
}

/**
 * Calls the control interface of a local service, which simulates failures and returns recorded requests.
 * @param {string} origin
 * @param {string} path
 * @param {unknown} [body]
 * @returns {Promise<any>}
 */
async function controlService(origin, path, body) {
  const answer = await fetch(`${origin}/__control${path}`, {
    method: body === undefined ? 'GET' : 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: body === undefined ? undefined : JSON.stringify(body),
  })
  if (!answer.ok) throw new Error(`__control${path}: ${answer.status} ${await answer.text()}`)
  return answer.json()
}

/**
 * The host, with the window that it opens.
 * @param {{ userData: string, origin: string, scenario?: string, headless?: boolean, debug?: boolean,
 *   args?: string[], env?: Record<string, string>, output?: 'inherit' | 'pipe' | 'ignore' }} options
 */
export function startHost(options) {
  const { userData, origin, scenario = 'default', headless = true, debug = true, args = [] } = options
  const port = new URL(origin).port
  const moved = port !== String(LOCAL_PORT) && origin.startsWith('http://127.0.0.1:')
  const host = spawn(process.execPath, [`${DIST}/main/main.cjs`, ...args], {
    stdio: ['ignore', options.output ?? 'ignore', options.output ?? 'ignore'],
    env: {
      ...process.env,
      ZELVORA_API_ORIGIN: origin,
      ZELVORA_SIDECAR: `${ROOT}/local/sidecar/zelvora-sidecar`,
      ZELVORA_SCENARIO: scenario,
      ZELVORA_USER_DATA: userData,
      ...(headless ? { ZELVORA_HEADLESS: '1' } : {}),
      ...(debug ? { ZELVORA_DEBUG_PORT: '1' } : {}),
      // The window is built for one port. The browser redirects its requests to the port of this run's service.
      ...(moved
        ? { ZELVORA_BROWSER_ARGS: `--host-resolver-rules=MAP 127.0.0.1:${LOCAL_PORT} 127.0.0.1:${port}` }
        : {}),
      ...options.env,
    },
  })
  return endWithUs(host)
}

/**
 * Connects Playwright to the window of a host that was started with `debug`.
 * @param {string} userData
 */
export async function attach(userData) {
  const file = join(userData, 'chromium', 'DevToolsActivePort')
  // Loaded while the browser starts.
  const library = import('playwright-core')
  await until(() => existsSync(file) && readFileSync(file, 'utf8').includes('\n'), 'the browser’s port')
  const address = `http://127.0.0.1:${readFileSync(file, 'utf8').split('\n')[0]}`
  const isPage = (/** @type {string} */ url) => /^file:(?!.*\/boot\.html$)/.test(url)
  // The host opens the page once it is connected to it. If Playwright were there first, the routes that tests set would
  // never see a request.
  await until(async () => {
    const answer = fetch(`${address}/json/list`, { signal: AbortSignal.timeout(1000) })
    /** @type {{ url: string }[]} */
    const targets = await answer.then((response) => response.json()).catch(() => [])
    return targets.some(({ url }) => isPage(url))
  }, 'the window’s page')
  const { chromium } = await library
  const browser = await chromium.connectOverCDP(address, { timeout: 10_000 })
  const pages = browser.contexts()[0]?.pages() ?? []
  const page = pages.find((each) => isPage(each.url()))
  if (!page) throw new Error('The window closed.')
  // The host handles the prompt about unsaved work. Without a listener, Playwright would close it.
  page.on('dialog', () => {})
  return { browser, page }
}

/**
 * Signs in with the account of the local service's scenario.
 * @param {import('playwright-core').Page} page
 * @param {string} origin
 */
async function signIn(page, origin) {
  const { token } = await controlService(origin, '/token', {})
  const isReady = () =>
    page.evaluate(async () => {
      const info = await window.desktop?.getSidecar().catch(() => null)
      return Boolean(info)
    })
  await Promise.all([
    until(isReady, 'the sidecar'),
    page.evaluate((jwt) => window.desktop?.setToken(jwt), token),
  ])
}

/**
 * Leads a window that has just opened to a page of the application. `seenRelease` is the day of the newest release notes
 * that its user has read: all of them, unless it is said otherwise; null for none.
 * @typedef {{ signedIn?: boolean, lang?: 'ru' | 'en', theme?: 'light' | 'dark', seenRelease?: string | null,
 *   route?: string }} Entry
 * @param {import('playwright-core').Page} page
 * @param {string} origin where the local service is
 * @param {Entry} [entry]
 */
export async function enter(page, origin, entry = {}) {
  const { signedIn = true, lang = 'ru', theme = 'light', seenRelease = '9999-12-31', route = '/' } = entry
  if (signedIn) await signIn(page, origin)
  await page.evaluate(
    ({ language, mode, hash, seen }) => {
      localStorage.setItem('zelvora_interface_language', language)
      localStorage.setItem('yvo-web-theme', mode)
      if (seen) localStorage.setItem('yvo_whats_new_seen', seen)
      // Changes the address without the router, which would redirect to the sign-in page.
      history.replaceState(null, '', hash)
    },
    { language: lang, mode: theme, hash: `#${route}`, seen: seenRelease },
  )
  if (lang !== 'ru') await controlService(origin, '/settings', { interface_language: lang })
  await page.reload()
  // The sign-in page may have led home just before the reload.
  if (signedIn && new URL(page.url()).hash !== `#${route}`) {
    await page.evaluate((hash) => void (location.hash = hash), route)
  }
}

/**
 * The whole application with neighbours of its own, headless unless asked otherwise: what tests, pictures and
 * measurements drive.
 * @param {Entry & { scenario?: string, headless?: boolean, width?: number, height?: number,
 *   env?: Record<string, string> }} [options]
 */
export async function launchApp(options = {}) {
  const { scenario = 'default' } = options
  const userData = mkdtempSync(join(tmpdir(), 'zelvora-'))
  const service = await startService({ scenario })
  let host = startHost({ ...options, userData, origin: service.origin })
  let view = await attach(userData).catch(async (error) => {
    await Promise.all([stop(host), service.stop()])
    throw error
  })

  const app = {
    userData,
    service,
    scenario,
    get host() {
      return host
    },
    get page() {
      return view.page
    },
    /**
     * Calls the sidecar in the same way as the window.
     * @param {string} path
     * @param {RequestInit} [init]
     * @returns {Promise<any>}
     */
    async sidecar(path, init) {
      const info = await view.page.evaluate(() => window.desktop?.getSidecar())
      if (!info) throw new Error('The window has no bridge.')
      const answer = await fetch(`http://127.0.0.1:${info.port}${path}`, {
        ...init,
        headers: { 'Content-Type': 'application/json', 'X-Local-Token': info.token },
      })
      if (!answer.ok) throw new Error(`sidecar ${path}: ${answer.status} ${await answer.text()}`)
      return answer.json()
    },
    /**
     * Calls the control interface of the local sidecar, which simulates failures and advances tasks; see
     * local/sidecar/control.ts.
     * @param {string} what
     * @param {object} command
     */
    control: (what, command) =>
      app.sidecar(`/__control/${what}`, { method: 'POST', body: JSON.stringify(command) }),
    /** Signs in with the scenario's account. */
    signIn: () => signIn(view.page, service.origin),
    /** Ends the host normally and starts it again with the same data. */
    async restart() {
      await stop(host)
      rmSync(join(userData, 'chromium', 'DevToolsActivePort'), { force: true })
      host = startHost({ ...options, userData, origin: service.origin })
      view = await attach(userData)
    },
    async close() {
      await view.browser.close().catch(() => {})
      await stop(host)
      await service.stop()
      await removeFolder(userData)
    },
  }

  try {
    const { page } = view
    if (options.width || options.height) {
      await page.setViewportSize({ width: options.width ?? 1280, height: options.height ?? 840 })
    }
    await enter(page, service.origin, options)
    return app
  } catch (error) {
    await app.close()
    throw error
  }
}

/**
 * @param {() => boolean | Promise<boolean>} test
 * @param {string} what
 */
export async function until(test, what, timeout = 30_000) {
  for (const end = Date.now() + timeout; Date.now() < end; await sleep(20)) if (await test()) return
  throw new Error(`Waited ${timeout / 1000} s in vain for ${what}.`)
}

/**
 * Deletes a folder as soon as nobody writes to it any more: a browser's processes end one after the other.
 * @param {string} folder
 */
export const removeFolder = (folder) =>
  until(() => {
    try {
      rmSync(folder, { recursive: true, force: true })
      return true
    } catch {
      return false
    }
  }, `${folder} to become free`)

/**
 * Ends a process, by force if it takes too long.
 * @param {import('node:child_process').ChildProcess} child
 */
export async function stop(child) {
  if (child.exitCode !== null || child.signalCode !== null) return
  const ended = new Promise((resolve) => child.once('exit', resolve))
  child.kill('SIGTERM')
  const hard = setTimeout(() => child.kill('SIGKILL'), 6000)
  await ended
  clearTimeout(hard)
}

/**
 * Returns the first line that a program prints, which means that it is ready.
 * @param {import('node:stream').Readable | null} output
 * @param {string} name
 * @returns {Promise<string>}
 */
export function firstLine(output, name) {
  return new Promise((resolve, reject) => {
    let text = ''
    output?.on('data', (/** @type {Buffer} */ chunk) => {
      text += chunk.toString()
      if (text.includes('\n')) resolve(text.slice(0, text.indexOf('\n')))
    })
    output?.on('end', () => reject(new Error(`${name} ended before it was ready.`)))
  })
}
