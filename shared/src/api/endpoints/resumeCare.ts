import { timeoutFor } from '@shared/api/timeouts'
import { type CallContext, type Envelope, get, query, send } from './call'

/** The service can move the resume up in HH's search results. */
export interface ResumeBoostStatus {
  enabled: boolean
  has_session: boolean
  /** Whole UTC hours; null means every 4 hours. */
  boost_hours: number[] | null
  last_boost?: string | null
  next_available?: string | null
}

/** The user whose list it is, so that it isn't saved to another account. */
interface OwnerContext extends CallContext {
  ownerId?: number | string | null
}

export const resumeCareEndpoints = {
  getResumeChecklist: ({ ownerId, signal }: OwnerContext = {}) =>
    get<{ checked?: string[] }>(`/resume-checklist${query({ owner_id: ownerId })}`, { signal }),
  updateResumeChecklist: (checked: string[], { ownerId, signal }: OwnerContext = {}) =>
    send<Envelope | null>(
      'PUT',
      '/resume-checklist',
      { checked, owner_id: ownerId ?? undefined },
      { signal },
    ),

  getResumeBoostStatus: () => get<ResumeBoostStatus>('/resume-boost'),
  /** Switches it on or off, and returns the new state. */
  toggleResumeBoost: () => send<{ enabled: boolean }>('PUT', '/resume-boost'),
  setBoostHours: (hours: number[] | null) => send('PUT', '/resume-boost/hours', { hours }),
  /** `message` is "already_boosted" if HH has moved the resume up recently. */
  boostResumeNow: (resumeUrl?: string | null) =>
    send<Envelope>(
      'POST',
      '/resume-boost/now',
      { resume_url: resumeUrl || undefined },
      { timeoutMs: timeoutFor('/resume-boost/now') },
    ),
}
