/** The states in which a run on the server has ended. */
export const TERMINAL_STATES: readonly string[] = [
  'done',
  'error',
  'failed',
  'cancelled',
  'session_expired',
  'no_resume',
  'hh_limit_paused',
  'daily_limit',
]

const ALIVE_STATES: readonly string[] = ['queued', 'running', 'captcha']

export function isTerminalState(state: string | undefined): boolean {
  return state !== undefined && TERMINAL_STATES.includes(state)
}

/** Whether the run is still going. Any state that is neither alive nor terminal means that there is no run. */
export function isTaskAlive(state: string | undefined): boolean {
  return state !== undefined && ALIVE_STATES.includes(state)
}
