import { setTimeout as sleep } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { attach, launchApp, until } from './lib/app.mjs'
import { build } from './lib/build.mjs'
import { openStoreInWindow } from './lib/storeInWindow.mjs'

const TASKS = 200
const EVENTS = 5000

/** Makes the sidecar send many events at once. @param {{ port: number, token: string }} info */
const sendBurst = ({ port, token }) =>
  fetch(`http://127.0.0.1:${port}/__control/events`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', 'X-Local-Token': token },
    body: JSON.stringify({ tasks: TASKS, events: EVENTS }),
  })

/** Runs in the page: records the time of every frame and its distance from the previous one. */
const WATCH_FRAMES = `(() => {
  window.frameLog = []
  let last = performance.now()
  requestAnimationFrame(function frame(now) {
    frameLog.push([Date.now(), now - last])
    last = now
    requestAnimationFrame(frame)
  })
})()`

/** Runs in the page: counts the events, and those that arrive in the wrong order. */
const WATCH_EVENTS = `(() => {
  const seen = (window.seen = { events: 0, disorder: 0 })
  const applied = {}
  store.onEvent((event) => {
    if (event.type !== 'progress') return
    seen.events++
    if (event.stats.applied !== (applied[event.task_id] ?? 0) + 1) seen.disorder++
    applied[event.task_id] = event.stats.applied
  })
})()`

/**
 * Measures how the window copes with a burst of sidecar events: its longest frame, compared with an idle window,
 * and how many events the store loses or mixes up.
 */
async function benchStore() {
  await build()
  const app = await launchApp({ scenario: 'empty' })
  try {
    const { info, ...frames } = await watchFrames(app)
    const { page } = await attach(app.userData)
    const inWindow = await openStoreInWindow(page)
    await inWindow('store.init().then(Boolean)')
    await inWindow(WATCH_EVENTS)
    await sendBurst(info)
    const ended = `store.tasks.filter(({ state }) => state === 'completed').length === ${2 * TASKS}`
    await until(() => inWindow(ended), 'the end of the burst', 30_000)
    const { events, disorder } = /** @type {{ events: number, disorder: number }} */ (await inWindow('seen'))
    return { ...frames, lost: EVENTS - events, disorder }
  } finally {
    await app.close()
  }
}

/** @param {Awaited<ReturnType<typeof launchApp>>} app */
async function watchFrames({ page, userData }) {
  await until(() => page.evaluate('document.fonts.status === "loaded"'), 'the page')
  const info = /** @type {{ port: number, token: string }} */ (await page.evaluate('desktop.getSidecar()'))
  await page.evaluate(WATCH_FRAMES)
  // DevTools is notified of every message, which slows the window down more than the messages themselves.
  await page.context().browser()?.close()
  await sleep(500)
  const rest = Date.now()
  await sleep(1000)
  const burst = Date.now()
  await sendBurst(info)
  await sleep(2000)
  const end = Date.now()
  const view = await attach(userData)
  const frames = /** @type {[at: number, ms: number][]} */ (await view.page.evaluate('frameLog'))
  await view.browser.close()
  /** @param {number} from @param {number} to */
  const longest = (from, to) =>
    Math.round(Math.max(...frames.filter(([at]) => at > from && at < to).map(([, ms]) => ms)))
  return { info, restMs: longest(rest, burst), burstMs: longest(burst, end) }
}

/** Prints the result. Lost or mixed-up events make the benchmark fail. */
export async function reportStore() {
  const { restMs, burstMs, lost, disorder } = await benchStore()
  console.log(`A burst of ${EVENTS} events over ${TASKS} tasks: ${lost} lost, ${disorder} out of order`)
  console.log(`Longest frame ${burstMs} ms (aim: at most 50), at rest ${restMs} ms`)
  if (lost + disorder > 0) process.exitCode = 1
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await reportStore()
