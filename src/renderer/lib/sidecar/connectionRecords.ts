/** Records about the sidecar itself, and the messages of its event stream. */
import type { RawTask } from './runRecords'

export interface SidecarHealth {
  ok?: boolean
  /** True while a run is in progress. */
  running?: boolean
  /** "saved" while the sidecar keeps a signed-in browser session for that board. */
  hh_session?: string
  linkedin_session?: string
  avito_session?: string
  /** "installed", "installing", or another value while the browser is missing; absent counts as installed. */
  chromium?: string
  /** An unfinished run can be continued or cancelled. */
  resumable?: boolean
}

/** The service's sign-in token that the sidecar uses. */
export interface SidecarAuthSession {
  has_token?: boolean
  user_id?: number | string | null
  jwt?: string | null
}

export interface BrowserInstallStatus {
  state: 'running' | 'done' | 'error'
  progress?: { percent?: number; total_mb?: number } | null
  chromium?: string
}

/** Events without a `task_id` belong to the single run from before the task scheduler. */
interface RunEvent {
  task_id?: string
  message?: string
}

export interface RunProgressEvent extends RunEvent {
  type: 'progress' | 'run_finished'
  state?: string
  stats?: Record<string, unknown> | null
  progress?: number
  /** With "run_finished" only. */
  result?: Record<string, unknown> | null
}

export interface RunAttentionEvent extends RunEvent {
  type: 'captcha' | 'manual_submit'
}

/** A message of the event stream. Newer sidecars may send other types; listeners get them too. */
export type SidecarStreamEvent =
  | { type: 'task_update'; task: RawTask }
  | RunProgressEvent
  | RunAttentionEvent
  | { type: 'review_progress'; message?: string; found?: number }
  | { type: 'review_ready' }
  | { type: 'review_failed'; error?: string }
  | { type: 'jwt_refreshed' }
  | { type: 'auth_required' }
  | { type: 'oauth_callback'; code?: string; error?: string }
