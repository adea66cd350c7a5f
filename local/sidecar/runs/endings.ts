import type { Task } from '../state/UserState'

interface Ending {
  state: Task['state']
  error: string | null
}

/** Ends that leave the task to the user: only they can sign in again or lift a restriction. */
const NEEDS_USER = ['auth_required', 'platform_restricted']
const GOOD = ['target_reached', 'no_more', 'done']

/** The state in which a task ends, by the reason why its run stopped. */
export function endingOf(stopReason: string): Ending {
  if (GOOD.includes(stopReason)) return { state: 'completed', error: null }
  if (stopReason === 'cancelled') return { state: 'cancelled', error: null }
  if (stopReason === 'daily_limit') return { state: 'completed', error: stopReason }
  return { state: NEEDS_USER.includes(stopReason) ? 'needs_attention' : 'failed', error: stopReason }
}
