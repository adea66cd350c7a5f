import { computed, ref } from 'vue'
import { isRecord } from '@shared/utils/isRecord'

const PROBE_DEADLINE_MS = 4000
const PROBE_INTERVAL_MS = 5000
const REPROBE_MS = 10_000
const REPROBE_HIDDEN_MS = 30_000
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

let probe: Probe | undefined
let reprobe: ReturnType<typeof setTimeout> | undefined
let standing: ReturnType<typeof setTimeout> | undefined
let nextProbeAt = 0
let lastHealthUrl = ''
let pageActive = true

/**
 * Checks whether the whole service is down, at most once in five seconds. Resolves when the check has ended, and never
 * rejects.
 */
export function checkServiceAvailability(healthUrl: string): Promise<void> {
  if (probe) return probe.settled
  if (!pageActive || !navigator.onLine) return Promise.resolve()
  const early = nextProbeAt - Date.now()
  // More than the interval is left only if the clock has been put back.
  if (early > 0 && early <= PROBE_INTERVAL_MS) {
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
  reprobe = setTimeout(() => {
    // The clock may have been put back meanwhile.
    nextProbeAt = 0
    void checkServiceAvailability(healthUrl)
  }, wait)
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
