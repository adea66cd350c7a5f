import { computed, readonly, ref } from 'vue'
import { isRecord } from '@shared/utils/isRecord'
import { onServerStateEvent } from './serverStateBus'

const PROBE_DEADLINE_MS = 4000
const PROBE_INTERVAL_MS = 5000
const REPROBE_MS = 10_000
const REPROBE_HIDDEN_MS = 30_000
/** The pause before what broke off is asked for again. It doubles until a page gets its answer. */
const REPEAT_MS = 3000
const REPEAT_MAX_MS = 60_000
/** If the page still exists this long after `beforeunload`, the user has stayed. */
const UNLOAD_GRACE_MS = 1000

interface Probe {
  abort: AbortController
  settled: Promise<void>
}

/** "silent" means that nothing answers: the connection may be gone, too. */
type Health = 'well' | 'ill' | 'silent'

const health = ref<Health>('well')
/** True while the whole service is down. Being offline doesn't change it. */
export const serviceUnavailable = computed(() => health.value !== 'well')
/** True while it is down because nothing answers. */
export const serviceSilent = computed(() => health.value === 'silent')

const repeats = ref(0)
/** Goes up when something is answered again whose connection broke off: pages can ask for it once more. */
export const connectionRepeats = readonly(repeats)

let probe: Probe | undefined
let reprobe: ReturnType<typeof setTimeout> | undefined
let standing: ReturnType<typeof setTimeout> | undefined
let nextProbeAt = 0
let lastHealthUrl = ''
let pageActive = true

/** By address: the next pause, and the timer of the present one. */
const pauses = new Map<string, number>()
const waiting = new Map<string, ReturnType<typeof setTimeout>>()
/** How many questions are under way, and whether one of them has been answered. */
let asked = 0
let isAnyAnswered = false
onServerStateEvent((event) => {
  if (event !== 'session-reset') return
  for (const timer of waiting.values()) clearTimeout(timer)
  waiting.clear()
  pauses.clear()
})

/**
 * Call it when the connection of a request for `address` broke off. `ask` sends one that shows whether it would arrive now.
 * It is repeated, ever more rarely, until there is an answer: only then do the pages ask again, so that nothing moves in
 * vain. With `once` a page asks only once more until it has got an answer.
 */
export function followBrokenConnection(
  address: string,
  ask: () => Promise<Response>,
  { once = false } = {},
): void {
  if (waiting.has(address) || (once && pauses.has(address))) return
  const pause = pauses.get(address) ?? REPEAT_MS
  pauses.set(address, Math.min(pause * 2, REPEAT_MAX_MS))
  const timer = setTimeout(() => void repeat(), pause)
  waiting.set(address, timer)

  async function repeat(): Promise<void> {
    // While the whole service is down, its health tells for all addresses.
    const isDown = serviceUnavailable.value
    if (isDown) recheckServiceAfterReconnect()
    asked++
    const isAnswered = !isDown && (await isComplete(ask()))
    asked--
    if (waiting.get(address) === timer) {
      waiting.delete(address)
      if (isAnswered) isAnyAnswered = true
      else followBrokenConnection(address, ask, { once })
    }
    // Once for all: each page would ask again for each address.
    if (asked > 0 || !isAnyAnswered) return
    isAnyAnswered = false
    repeats.value++
  }
}

const isComplete = (answer: Promise<Response>) =>
  answer
    .then((response) => response.text())
    .then(
      () => true,
      () => false,
    )

/** Call it when a page has got an answer from `address`: after the next break, the pauses begin anew. */
export function recordAnswer(address: string): void {
  pauses.delete(address)
}

/**
 * Checks whether the whole service is down, at most once in five seconds. Resolves when the check has ended, and never
 * rejects.
 */
export function checkServiceAvailability(healthUrl: string): Promise<void> {
  if (probe) return probe.settled
  if (!pageActive || !navigator.onLine) return Promise.resolve()
  const early = nextProbeAt - Date.now()
  if (early > 0) {
    // The service was well a moment ago. If it no longer is, the pages have to learn when it is back.
    if (!serviceUnavailable.value) checkAgain(healthUrl, early)
    return Promise.resolve()
  }
  clearTimeout(reprobe)
  lastHealthUrl = healthUrl
  const abort = new AbortController()
  const current: Probe = { abort, settled: Promise.resolve() }
  probe = current
  current.settled = readHealth(healthUrl, abort).then((found) => {
    // The check was cancelled, because the page is being left.
    if (probe !== current) return
    probe = undefined
    if (navigator.onLine) health.value = found
    nextProbeAt = Date.now() + PROBE_INTERVAL_MS
    if (serviceUnavailable.value) {
      checkAgain(healthUrl, document.hidden ? REPROBE_HIDDEN_MS : REPROBE_MS)
    }
  })
  return current.settled
}

function checkAgain(healthUrl: string, wait: number): void {
  clearTimeout(reprobe)
  reprobe = setTimeout(() => void checkServiceAvailability(healthUrl), wait)
}

async function readHealth(healthUrl: string, abort: AbortController): Promise<Health> {
  const deadline = setTimeout(() => abort.abort(), PROBE_DEADLINE_MS)
  try {
    const response = await fetch(healthUrl, { credentials: 'omit', cache: 'no-store', signal: abort.signal })
    const body: unknown = response.ok ? await response.json() : null
    return isRecord(body) && body.status === 'ok' ? 'well' : 'ill'
  } catch (error) {
    // Something else than JSON is an answer, too.
    return error instanceof SyntaxError ? 'ill' : 'silent'
  } finally {
    clearTimeout(deadline)
  }
}

/** Call it when the network is back: if the service was down, it is checked again at once. */
export function recheckServiceAfterReconnect(): void {
  if (!serviceUnavailable.value || !lastHealthUrl) return
  nextProbeAt = 0
  void checkServiceAvailability(lastHealthUrl)
}

function leavePage(): void {
  pageActive = false
  clearTimeout(standing)
  clearTimeout(reprobe)
  probe?.abort.abort()
  probe = undefined
}

function showPage(): void {
  clearTimeout(standing)
  pageActive = true
  recheckServiceAfterReconnect()
}

// The next check of a hidden window may be half a minute away.
document.addEventListener('visibilitychange', () => {
  if (!document.hidden) recheckServiceAfterReconnect()
})
window.addEventListener('pagehide', leavePage)
window.addEventListener('pageshow', showPage)
window.addEventListener('beforeunload', () => {
  leavePage()
  standing = setTimeout(showPage, UNLOAD_GRACE_MS)
})
