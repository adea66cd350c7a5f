import { setTimeout as sleep } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { launchApp } from './lib/app.mjs'
import { build } from './lib/build.mjs'
import { processorTimeOf } from './lib/processes.mjs'

/** By then the page has loaded, and what moves only for a while has come to rest. */
const SETTLE_MS = 15_000
const MEASURE_MS = 15_000
/** The simulated tasks apply about once a second. Real ones pause longer in between, so they are slowed down. */
const TASK_SPEED = '0.1'

/** Returns the processor time of an open window that nobody uses, in percent of one core. */
async function measureIdle(/** @type {Parameters<typeof launchApp>[0]} */ options) {
  const app = await launchApp(options)
  try {
    // DevTools keeps the window busy.
    await app.page.context().browser()?.close()
    await sleep(SETTLE_MS)
    const [used, from] = [processorTimeOf(app.host.pid ?? 0), Date.now()]
    await sleep(MEASURE_MS)
    return ((processorTimeOf(app.host.pid ?? 0) - used) / (Date.now() - from)) * 100
  } finally {
    await app.close()
  }
}

/** Prints how much processor time a window uses while it is only left open. */
export async function reportIdle() {
  await build()
  const shares = await Promise.all([
    measureIdle({ signedIn: false, route: '/login' }),
    measureIdle({ scenario: 'empty', route: '/run' }),
    measureIdle({ scenario: 'busy', route: '/run', env: { ZELVORA_SIDECAR_SPEED: TASK_SPEED } }),
  ])
  const [signIn, idle, running] = shares.map((share) => `${share.toFixed(1)} %`)
  console.log(
    `Processor time of a window left open: ${idle}, with two running tasks ${running}, ` +
      `at the sign-in ${signIn} (aim: about 3 %)`,
  )
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await reportIdle()
