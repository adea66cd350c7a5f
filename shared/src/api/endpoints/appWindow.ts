import { CLIENT_PLATFORM, clientBuild } from '@shared/api/config'
import { get, send } from './call'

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

/** Versions, onboarding, feedback and reports. */
export const windowEndpoints = {
  getDesktopMinVersion: () => get<DesktopMinVersion>('/desktop/min-version', { timeoutMs: 10_000 }),
  getOnboardingState: () => get<OnboardingState>('/onboarding/state'),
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
