import { CLIENT_PLATFORM, clientBuild } from '@shared/api/config'
import type { RequestOptions } from '@shared/api/request'
import type { PlatformKey } from '@shared/constants/platforms'
import { get, query, send } from './call'

interface DesktopMinVersion {
  min_version?: string | null
  download_url?: string | null
}

export interface OnboardingState {
  /** Null or missing: not known. */
  desktop_wizard_done?: boolean | null
  first_apply?: boolean
  /** "connect_hh", "first_apply", "done" or a later value. */
  next_step?: string | null
}

/** What local runs on a job board get from the service. */
export interface AgentSession {
  /** Whether the user has a resume on the service. */
  has_resume?: boolean
}

export interface ApplyConfig {
  query_default?: string
  filters?: {
    min_match_score?: number
    exclude_keywords?: string
    remote_only?: boolean
    work_format?: string[]
    salary_min?: number
    description_keywords?: string
    exclude_in_description?: boolean
  }
  blacklist?: string[]
}

interface FeedbackPayload {
  source: string
  message: string
  context?: Record<string, unknown>
  /** A data URL. */
  screenshot?: string
  /** Stays the same when an unchanged message is sent again. */
  request_id: string
}

interface ClientErrorReport {
  kind: string
  message: string
  info?: string
  path?: string
  stack?: string
}

/** Reports are sent even while the window closes. */
const REPORT = { keepalive: true, timeoutMs: 5000 }

/** Versions, onboarding, local runs, feedback and reports. */
export const windowEndpoints = {
  getDesktopMinVersion: () => get<DesktopMinVersion>('/desktop/min-version', { timeoutMs: 10_000 }),
  getOnboardingState: () => get<OnboardingState>('/onboarding/state'),
  getAgentSession: (platform: PlatformKey, options?: RequestOptions) =>
    get<AgentSession>(`/agent/session${query({ platform })}`, options),
  getApplyConfig: (platform: PlatformKey) => get<ApplyConfig>(`/agent/apply-config${query({ platform })}`),
  completeDesktopOnboarding: () => send('POST', '/onboarding/desktop/complete'),
  submitFeedback: (payload: FeedbackPayload) => send('POST', '/feedback', payload),

  /** Never rejects. */
  trackEvent: async (event: string, metadata?: string | Record<string, unknown>): Promise<void> => {
    try {
      const answer = await send<{ ignored?: boolean }>('POST', '/track/event', { event, metadata }, REPORT)
      if (answer.ignored) console.warn(`Сервис не принимает событие «${event}»`)
    } catch {
      // A lost usage event doesn't matter.
    }
  },
  /** Never rejects, so that a report can't cause another error. */
  reportClientError: async (payload: ClientErrorReport): Promise<void> => {
    const report = { ...payload, app: CLIENT_PLATFORM, build: clientBuild() || undefined }
    try {
      await send('POST', '/track/client-error', report, { ...REPORT, no401Redirect: true })
    } catch {
      // A lost report isn't sent again.
    }
  },
}
