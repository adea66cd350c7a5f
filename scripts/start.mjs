import { mkdtempSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { attach, enter, removeFolder, startHost, startService, stop } from './lib/app.mjs'
import { build } from './lib/build.mjs'
import { DIST, LOCAL_PORT, ROOT } from './lib/paths.mjs'
import { settled } from './lib/settled.mjs'
import { ACCESS_HINT, ensureBrowser, ensurePackages, ensureTestBrowser, fail } from './lib/setup.mjs'

const hasDisplay = Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

ensurePackages()
if (hasDisplay) ensureBrowser()
else ensureTestBrowser()
await build().catch(({ message }) => fail(message))

const scenario = process.env.ZELVORA_SCENARIO || 'default'
const local = process.env.ZELVORA_API_ORIGIN ? null : await startOwnService()
const origin = process.env.ZELVORA_API_ORIGIN ?? local?.origin ?? `http://127.0.0.1:${LOCAL_PORT}`

// People of different scenarios have the same ids.
const folder = scenario === 'default' ? 'zelvora-dev' : `zelvora-dev-${scenario}`
const userData = hasDisplay
  ? join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), folder)
  : mkdtempSync(join(tmpdir(), 'zelvora-'))
const host = startHost({
  userData,
  origin,
  scenario,
  headless: !hasDisplay,
  debug: !hasDisplay,
  args: process.argv.slice(2),
  output: 'inherit',
  // Opening a `zelvora://` link runs this script too.
  env: { ZELVORA_STARTER: `${ROOT}/scripts/start.mjs` },
})
for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM'])) process.on(signal, () => void stop(host))
host.on('exit', async (code) => {
  await local?.stop()
  if (!hasDisplay) await removeFolder(userData)
  process.exit(code ?? 1)
})

if (!hasDisplay) {
  const { browser, page } = await attach(userData)
  // Nobody is known to a real service yet, so its picture shows the sign-in.
  if (!process.env.ZELVORA_API_ORIGIN) await enter(page, origin)
  await settled(page)
  const picture = join(DIST, 'window.png')
  await page.screenshot({ path: picture })
  await browser.close()
  console.log(`There is no display, so the window is not visible. Screenshot: ${picture}`)
  console.log('Press Ctrl+C to end the application.')
}

/**
 * Starts the local service. Returns null if one is already running from an earlier start, which this one then uses
 * too.
 */
async function startOwnService() {
  const asked = fetch(`http://127.0.0.1:${LOCAL_PORT}/__control/scenario`, { redirect: 'manual' })
    .then((answer) => answer.json())
    .catch((failure) => failure)
  // With a program that closes the connection, Node 20 never ends the request, and `AbortSignal.timeout` doesn't keep
  // the process alive.
  const running = await Promise.race([asked, sleep(1000)])
  if (running?.cause?.code === 'ECONNREFUSED')
    // The service has said why it can't start.
    return startService({ port: LOCAL_PORT, scenario, quiet: false }).catch(() => fail(ACCESS_HINT))
  if (typeof running?.scenario !== 'string')
    fail(`The local service needs port ${LOCAL_PORT}, which another program uses. End that program first.`)
  if (running.scenario !== scenario)
    fail(`Zelvora is already open with the scenario “${running.scenario}”. Close it first.`)
  return null
}
