import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { api, type ApplyStatus } from '@shared/api'
import { useSerialPoll } from '@shared/composables/useSerialPoll'
import { isTaskAlive, isTerminalState } from '@shared/lib/applyState'
import {
  acquireDetailedApplyStatusPolling,
  invalidateApplyStatusSnapshot,
  readDetailedApplyStatus,
} from '@shared/lib/applyStatusStore'
import { confettiBurst } from '@shared/lib/confettiBurst'
import { isCancellation } from '@shared/lib/isCancellation'
import { onServerStateEvent } from '@shared/lib/serverStateBus'
import { appendEvent, type TaskEvent } from '@shared/lib/taskEvents'

const POLL_MS = 2000
const KEPT_EVENTS = 6

/**
 * Follows the user's run on the server from its start to its end, and can stop it. `onEnd` is called when a status tells
 * how the run ended, also if that is the first one.
 */
export function useServerRun(onEnd: (status: ApplyStatus) => void) {
  const status = shallowRef<ApplyStatus | null>(null)
  /** The latest messages, the newest first. */
  const events = shallowRef<readonly TaskEvent[]>([])
  const askingToStop = ref(false)
  /** The server has agreed to stop the run, but its new state isn't known yet. */
  const stopping = ref(false)
  const cancelFailed = ref(false)
  const cancelling = computed(() => askingToStop.value || stopping.value)
  let release: (() => void) | undefined

  const poller = useSerialPoll(poll, { intervalMs: POLL_MS, errorThreshold: Infinity })

  async function poll(signal?: AbortSignal): Promise<boolean> {
    if (document.visibilityState === 'hidden') return false
    let next: ApplyStatus
    try {
      next = await readDetailedApplyStatus(signal)
    } catch (error) {
      // The request was dropped because the account or the run has changed. That isn't a lost connection.
      if (isCancellation(error) && !signal?.aborted) return false
      throw error
    }
    const wasAlive = isTaskAlive(status.value?.state)
    status.value = next
    stopping.value = false
    if (isTaskAlive(next.state)) {
      events.value = appendEvent(events.value, next.message, KEPT_EVENTS)
      return false
    }
    if (isTerminalState(next.state)) {
      // The page may remove the card in `onEnd`.
      if (wasAlive && next.state === 'done' && next.stats?.applied)
        confettiBurst({ origin: { x: 0.5, y: 0.5 }, count: 70 })
      onEnd(next)
    }
    releasePolling()
    return true
  }

  function releasePolling() {
    release?.()
    release = undefined
  }

  function forget() {
    status.value = null
    events.value = []
    stopping.value = false
    cancelFailed.value = false
  }

  function start() {
    if (poller.active.value) return
    release ??= acquireDetailedApplyStatusPolling()
    forget()
    poller.start()
  }

  function stop() {
    poller.stop()
    releasePolling()
  }

  /** Reads the status at once. */
  function restart() {
    if (!poller.active.value) return
    poller.stop()
    poller.start()
  }

  /** Asks the server to stop the run. Its end comes with a later status. */
  async function cancel() {
    if (cancelling.value) return
    askingToStop.value = true
    cancelFailed.value = false
    try {
      await api.cancelApply()
      stopping.value = poller.active.value
    } catch {
      cancelFailed.value = true
    }
    askingToStop.value = false
    if (!poller.active.value) return
    invalidateApplyStatusSnapshot()
    restart()
  }

  const catchUp = () => {
    if (document.visibilityState !== 'hidden') restart()
  }
  document.addEventListener('visibilitychange', catchUp)
  const unsubscribe = onServerStateEvent((event) => {
    if (event !== 'session-reset' && event !== 'hh-session-switched') return
    forget()
    if (event === 'session-reset') stop()
  })
  onScopeDispose(() => {
    document.removeEventListener('visibilitychange', catchUp)
    unsubscribe()
    stop()
  })

  return reactive({
    status,
    events,
    cancelling,
    cancelFailed,
    polling: poller.active,
    failedPolls: poller.consecutiveErrors,
    start,
    stop,
    poll,
    cancel,
    forget,
  })
}
