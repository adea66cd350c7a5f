import { reactive, ref, watch } from 'vue'
import { isTaskActive, isTaskQueued, useRunStore } from '@/stores/run'
import { isRecord } from '@shared/utils/isRecord'
import { quietly } from '@shared/utils/quietly'
import type { PlatformKey, SidecarTask } from './SidecarClient'

/**
 * Whether a board's session has expired. Only its last run shows this: the sidecar still reports the session as saved.
 * Runs stay in the list after the user has signed in again, so the time of the sign-in is remembered here, like them
 * across restarts.
 */

const SIGN_INS_KEY = 'zelvora_board_sign_ins'

const store = useRunStore()
const signIns = reactive(storedSignIns())
/** When a run without a task last ended because of an expired session. */
const refusals = reactive<Partial<Record<PlatformKey, number>>>({})
/** When another HH account became active. It has a session of its own. */
const hhAccountChosenAt = ref(0)

watch(
  () => store.hhAccounts.active?.id,
  (id, before) => {
    if (id !== undefined && before !== undefined) hhAccountChosenAt.value = Date.now()
  },
  { flush: 'sync' },
)
watch(
  () => store.state.result,
  (result) => {
    const isOfTask = store.state.running && !store.legacyRunActive
    if (!isOfTask && result?.stop_reason === 'auth_required') refusals[store.state.platform] = Date.now()
  },
  { flush: 'sync', immediate: true },
)

function storedSignIns(): Partial<Record<string, unknown>> {
  const stored: unknown = quietly(() => JSON.parse(localStorage.getItem(SIGN_INS_KEY) ?? '') as unknown)
  return isRecord(stored) ? stored : {}
}

export function isSessionExpired(platform: PlatformKey): boolean {
  const refusedAt = Math.max(refusals[platform] ?? 0, lastTaskRefusal(platform))
  return refusedAt > Math.max(signInTime(platform), platform === 'hh' ? hhAccountChosenAt.value : 0)
}

/** Returns whether the user has signed in to the task's board after the task ended. */
export const hasNewSession = (task: SidecarTask) => endOf(task) > 0 && signInTime(task.platform) > endOf(task)

const signInTime = (platform: PlatformKey) => Number(signIns[platform]) || 0

/** Call it when the user has signed in to a board. */
export function noteNewSession(platform: PlatformKey): void {
  signIns[platform] = Date.now()
  quietly(() => localStorage.setItem(SIGN_INS_KEY, JSON.stringify(signIns)))
}

/** Returns when the board's last task ended because of an expired session, or 0 if it didn't. */
function lastTaskRefusal(platform: PlatformKey): number {
  const begun = store.tasks.filter((task) => task.platform === platform && !isTaskQueued(task))
  if (begun.some(isTaskActive)) return 0
  const last = begun.reduce<SidecarTask | undefined>(
    (latest, task) => (latest && endOf(latest) > endOf(task) ? latest : task),
    undefined,
  )
  const hasExpired = last?.error === 'auth_required' || last?.result?.stop_reason === 'auth_required'
  return last && hasExpired ? endOf(last) : 0
}

const endOf = ({ finished_at: finished, timestamps }: SidecarTask) =>
  Date.parse(finished ?? timestamps?.finished_at ?? '') || 0
