import { timeoutFor } from '@shared/api/timeouts'
import { type CallContext, type Envelope, get, query, send } from './call'

/** Raising the HH resume in the board's search. */
export interface ResumeBoostStatus {
  enabled: boolean
  has_session: boolean
  /** Whole UTC hours; null means every 4 hours. */
  boost_hours: number[] | null
  last_boost?: string | null
  next_available?: string | null
}

/** The signed-in user, so that a list never lands in somebody else's account. */
export interface OwnerContext extends CallContext {
  ownerId?: number | string | null
}

export const resumeCareEndpoints = {
  getResumeChecklist: ({ ownerId, signal }: OwnerContext = {}) =>
    get<{ checked?: string[] }>(`/resume-checklist${query({ owner_id: ownerId })}`, { signal }),
  updateResumeChecklist: (checked: string[], { ownerId, signal }: OwnerContext = {}) =>
    send<Envelope>('PUT', '/resume-checklist', { checked, owner_id: ownerId ?? undefined }, { signal }),

  getResumeBoostStatus: () => get<ResumeBoostStatus>('/resume-boost'),
  /** The server flips the switch and tells the new state. */
  toggleResumeBoost: () => send<{ enabled: boolean }>('PUT', '/resume-boost'),
  setBoostHours: (hours: number[] | null) => send<Envelope>('PUT', '/resume-boost/hours', { hours }),
  /** `message` "already_boosted": HH had raised the resume recently. */
  boostResumeNow: (resumeUrl?: string | null) =>
    send<Envelope>(
      'POST',
      '/resume-boost/now',
      { resume_url: resumeUrl || undefined },
      { timeoutMs: timeoutFor('/resume-boost/now') },
    ),
}
