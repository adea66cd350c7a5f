import { effectScope, readonly, ref, type ShallowRef, shallowRef, watch } from 'vue'
import type { ApplyStatus } from '@shared/api'
import { t } from '@shared/i18n'
import { isTaskAlive } from './applyState'
import {
  abortError,
  readApplyStatus,
  resetApplyStatusRequests,
  waitForApplyStatusRequest,
} from './applyStatusTransport'
import { onServerStateEvent } from './serverStateBus'
import { isAuthenticated } from './session'
import { sharedCall } from './sharedCall'

/**
 * How the user's run on the server stands, as the whole window knows it. Pages that only watch start the slow loop
 * here; a progress card takes a lease, which silences the loop, and polls at its own pace.
 */

const ACTIVE_MS = 5000
const IDLE_MS = 60_000

const status = shallowRef<ApplyStatus | null>(null)
const active = ref(false)
const stale = ref(true)
const refreshing = ref(false)

/** The last status that was read, of the run that goes on or of the last one. */
export const applyStatus: Readonly<ShallowRef<ApplyStatus | null>> = status
/** Whether a run was going on then. No proof that none is: before an irreversible step use `refreshApplyStatusNow`. */
export const applyActive = readonly(active)
/** The status may be out of date. */
export const applyStatusStale = readonly(stale)
/** The loop is reading. */
export const applyStatusRefreshing = readonly(refreshing)

/** Grows when what was known stops counting: answers to older questions are dropped. */
let version = 0
let started = false
let leases = 0
let timer: ReturnType<typeof setTimeout> | undefined
let tick: Promise<boolean> | undefined

/** Reads the status for a reader of its own and for the whole window. */
export async function readApplyStatusSnapshot(signal?: AbortSignal): Promise<ApplyStatus> {
  const asked = version
  const overtaken = () => asked !== version || signal?.aborted === true
  let answer: ApplyStatus
  try {
    answer = await readApplyStatus(signal)
  } catch (error) {
    if (!overtaken()) stale.value = true
    throw error
  }
  if (overtaken()) throw abortError('Session changed')
  take(answer)
  stale.value = false
  return answer
}
export { readApplyStatusSnapshot as readDetailedApplyStatus }

function take(next: ApplyStatus | null): void {
  status.value = next
  active.value = isTaskAlive(next?.state)
}

/** Hands the polling to a progress card; gives the function that hands it back. */
export function acquireDetailedApplyStatusPolling(): () => void {
  if (leases === 0) invalidateApplyStatusSnapshot()
  leases++
  clearTimeout(timer)
  let held = true
  return () => {
    if (!held) return
    held = false
    leases--
    if (leases === 0 && started) void runTick()
  }
}

/** What is known stays on screen, but the answer on its way no longer counts. */
export function invalidateApplyStatusSnapshot(): void {
  resetApplyStatusRequests()
  version++
  stale.value = true
}

/** Call it when the server has accepted a start, so that every page knows before the next read. */
export function recordApplyQueued(): void {
  invalidateApplyStatusSnapshot()
  take({
    state: 'queued',
    progress: 0,
    stats: null,
    get message() {
      return t('Запуск принят в очередь')
    },
  })
}

/** Starts the loop, which then goes on as long as the window does. */
export function ensureApplyStatusPolling(): void {
  if (started) return
  started = true
  // Nobody asks while the window is hidden or signed out: what was missed is made up for at once.
  document.addEventListener('visibilitychange', catchUp)
  effectScope(true).run(() => watch(isAuthenticated, catchUp))
  if (leases === 0) void runTick()
}

const canAsk = () => isAuthenticated() && document.visibilityState !== 'hidden'

function catchUp(): void {
  if (canAsk()) void refreshApplyStatusNow()
}

/** One turn of the loop; tells whether it brought a fresh status. */
function runTick(): Promise<boolean> {
  refreshing.value = true
  return (tick ??= readForLoop().finally(() => {
    tick = undefined
    refreshing.value = false
  }))
}

async function readForLoop(): Promise<boolean> {
  let fresh = false
  if (canAsk()) {
    fresh = await readApplyStatusSnapshot().then(
      () => true,
      () => false,
    )
  }
  clearTimeout(timer)
  if (leases === 0) timer = setTimeout(() => void runTick(), active.value ? ACTIVE_MS : IDLE_MS)
  return fresh
}

/**
 * Asks the server now, and tells whether it answered. False means that nobody knows whether a run is going on: warn,
 * or refuse.
 */
const check = sharedCall(async () => {
  // What began earlier may bring an answer that is out of date already.
  await tick
  await waitForApplyStatusRequest()
  clearTimeout(timer)
  ensureApplyStatusPolling()
  return runTick()
})
export const refreshApplyStatusNow = check.call

onServerStateEvent((event) => {
  if (event !== 'session-reset' && event !== 'hh-session-switched') return
  version++
  take(null)
  stale.value = true
  // A check that is under way asked about the account before.
  check.forget()
  if (event === 'hh-session-switched' && started) void refreshApplyStatusNow()
})
