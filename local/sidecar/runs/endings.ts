import type { Task } from '../state/UserState'

interface Ending {
  state: Task['state']
  error: string | null
}

/** Stop reasons that only the user can resolve. */
const NEEDS_USER = ['auth_required', 'platform_restricted']
const GOOD = ['target_reached', 'no_more', 'done']

/** Returns a task's final state for the stop reason of its run. */
export function endingOf(stopReason: string): Ending {
  if (GOOD.includes(stopReason)) return { state: 'completed', error: null }
  if (stopReason === 'cancelled') return { state: 'cancelled', error: null }
  if (stopReason === 'daily_limit') return { state: 'completed', error: stopReason }
  return { state: NEEDS_USER.includes(stopReason) ? 'needs_attention' : 'failed', error: stopReason }
}
