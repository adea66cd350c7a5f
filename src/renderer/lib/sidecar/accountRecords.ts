/** Records about the sidecar's job-board accounts. */

export interface PlatformLoginStatus {
  /** The sign-in window is still open. */
  running: boolean
  /** The outcome of the last finished sign-in. */
  last?: { ok: boolean; error?: string } | null
}

/** "server" uses the letter settings of the user's web account. */
export type HhCoverLetterMode = 'server' | 'fixed' | 'off'

/** An HH account for local runs. */
export interface HhAccount {
  id: number
  /** 1 for the account that runs use. */
  is_active: number | boolean
  label?: string | null
  display_name?: string
  hh_email?: string
  cover_letter_mode?: HhCoverLetterMode
  fixed_cover_letter?: string
  blacklisted_companies?: string[]
  answer_employer_questions?: boolean | null
}

/** `error`: "run_active", "auth_required", "no_hh_session" or "network". */
export interface FunnelRefreshAnswer {
  ok: boolean
  /** Applications checked on HH. */
  collected?: number
  /** Statuses updated. */
  applied?: number
  error?: string | null
}
