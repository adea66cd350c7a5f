import { reactive } from 'vue'

/** What every part of the launch page reads and writes. */
export interface LaunchState {
  /** The page's message about a failure, in Russian; empty without one. */
  error: string
  /** Raised by every full load of the page. What was begun before it no longer counts. */
  generation: number
  /** A run on the server is followed: its card takes the place of the form. */
  taskActive: boolean
  /** A start is under way, from the form or from a saved query. */
  starting: boolean
}

export const createLaunchState = (): LaunchState =>
  reactive({ error: '', generation: 0, taskActive: false, starting: false })
