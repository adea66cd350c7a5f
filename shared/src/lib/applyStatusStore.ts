import { effectScope, readonly, ref, type ShallowRef, shallowRef, watch } from 'vue'
import { type ApplyStatus, forgetOperations } from '@shared/api'
import { useReconnect } from '@shared/composables/useReconnect'
import { t } from '@shared/i18n'
import { isTaskAlive } from './applyState'
import {
  abortError,
  readApplyStatus,
  resetApplyStatusRequests,
  waitForApplyStatusRequest,
} from './applyStatusTransport'
import { dashboardQuery } from './serverQueries'
import { onServerStateEvent } from './serverStateBus'
import { isAuthenticated } from './session'
import { sharedCall } from './sharedCall'

/**
 * The status of the user's run on the server, shared by the whole window. Most pages start the slow polling loop here.
 * A progress card polls faster by itself; the loop pauses as long as the card exists.
 */

const ACTIVE_MS = 5000
const IDLE_MS = 60_000

const status = shallowRef<ApplyStatus | null>(null)
const active = ref(false)
const stale = ref(true)
const refreshing = ref(false)

/** The latest status, of the current run or the last one. */
export const applyStatus: Readonly<ShallowRef<ApplyStatus | null>> = status
/** Whether a run was going at that time. Before an irreversible step use `refreshApplyStatusNow`. */
export const applyActive = readonly(active)
/** The status may be out of date. */
export const applyStatusStale = readonly(stale)
/** The loop's request is under way. */
export const applyStatusRefreshing = readonly(refreshing)

/** Raised whenever the status is reset or replaced: answers to earlier requests are then ignored. */
let version = 0
let started = false
let leases = 0
let timer: ReturnType<typeof setTimeout> | undefined
let tick: Promise<boolean> | undefined

/** Requests the status, returns it, and updates the shared one. */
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
  const wasActive = active.value
  status.value = next
  active.value = isTaskAlive(next?.state)
  // The dashboard contains the report of the last run.
  if (wasActive && !active.value) dashboardQuery.invalidate()
  // A run that goes on settles each start whose answer was lost: the next start must be a new one.
  if (active.value) forgetOperations('apply', 'radar-run', 'liked-apply')
}

/** Pauses the loop while a progress card polls by itself. Returns the function that resumes it. */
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

/** Marks the status as out of date and ignores a request under way. Pages keep showing the old status. */
export function invalidateApplyStatusSnapshot(): void {
  resetApplyStatusRequests()
  version++
  stale.value = true
}

/** Asks the server whether a run is going on. Returns undefined when it doesn't answer. */
export async function isRunGoing(): Promise<boolean | undefined> {
  // A request under way may have left before the run began.
  invalidateApplyStatusSnapshot()
  const status = await readApplyStatusSnapshot().catch(() => null)
  return status ? isTaskAlive(status.state) : undefined
}

/** Call it when the server has accepted a start: every page shows the run at once, without waiting for the next poll. */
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

/** Starts the polling loop, which runs until the window closes. */
export function ensureApplyStatusPolling(): void {
  if (started) return
  started = true
  // The loop skips its requests while the window is hidden or the user is signed out, and catches up here.
  document.addEventListener('visibilitychange', catchUp)
  effectScope(true).run(() => {
    watch(isAuthenticated, catchUp)
    // The loop's next request may be a minute away.
    useReconnect((isBack) => {
      if (isBack || stale.value) catchUp()
    })
  })
  if (leases === 0) void runTick()
}

const canAsk = () => isAuthenticated() && document.visibilityState !== 'hidden'

function catchUp(): void {
  if (canAsk()) void refreshApplyStatusNow()
}

/** One step of the loop. Returns true when it updated the status. */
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
 * Requests the status now and returns true when the server has answered. After false it isn't known whether a run is
 * going: warn the user, or refuse.
 */
const check = sharedCall(async () => {
  // A request from before this call may return an older status.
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
  // A check under way belongs to the previous account.
  check.forget()
  if (event === 'hh-session-switched' && started) void refreshApplyStatusNow()
})
