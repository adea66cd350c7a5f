/** Records of the sidecar's LinkedIn features: schedule, letters, networking, and answers to forms. */
import type { ApplyParams } from './runRecords'

export interface LinkedInSchedule {
  enabled: boolean
  /** "HH:MM" */
  time: string
  /** 0 is Monday. */
  days: number[]
  params?: ApplyParams | null
  /** The resume file that the sidecar will use. */
  resume_path?: string | null
}

export interface LinkedInCoverSettings {
  mode: 'ai' | 'fixed' | 'off'
  fixed_cover_letter: string
}

export interface LinkedInDiagnostics {
  files: { name: string }[]
  dir: string
}

export interface DiagnosticsReportAnswer {
  ok: boolean
  /** The report's number. */
  id?: number | string
  error?: string
}

export type NetworkingContactStatus =
  | 'pending'
  | 'confirmed'
  | 'sent'
  | 'accepted'
  | 'followup_confirmed'
  | 'followup_sent'
  | 'followup_uncertain'
  | 'bump_ready'
  | 'bump_confirmed'
  | 'bump_uncertain'
  | 'replied'
  | 'done'
  | 'skipped'
  | 'failed'
  | 'withdrawn'

export interface NetworkingContact {
  id: number | string
  name?: string | null
  headline?: string | null
  profile_url?: string | null
  status: NetworkingContactStatus
  /** The invitation. */
  note?: string | null
  followup?: string | null
  bump?: string | null
}

export interface NetworkingMetrics {
  total: {
    sent: number
    accepted: number
    replied: number
    acceptance_rate: number
    reply_rate: number
  }
  by_sequence: Record<string, unknown>
}

export interface NetworkingQueueSnapshot {
  ok: boolean
  contacts: NetworkingContact[]
  metrics?: NetworkingMetrics
}

export interface NetworkingContactPatch {
  id: NetworkingContact['id']
  status?: 'confirmed' | 'followup_confirmed' | 'bump_confirmed' | 'done' | 'skipped'
  note?: string
  followup?: string
  bump?: string
}

/** What the user found out about a message that may not have been sent. */
export type NetworkingOutcome = 'sent' | 'not_sent' | 'stop'

/** The account to which the answers belong. Only compare it, and send it back unchanged. */
export type AnswerOwner = number | string

/** What the caller has read. The write is refused when the owner or the revision has changed since. */
export interface WriteGuard {
  expected_owner_id: AnswerOwner
  expected_revision: number
}

export interface CandidateQuestionnaire {
  city: string
  country: string
  location: string
  salary_amount: number | null
  salary_currency: string
  salary_period: string
  salary_basis: string
  notice_value: number | null
  notice_unit: string
  /** Full days, 9:00–18:00 CET; null while not stated. */
  cet_available: boolean | null
  experience_years: number | null
  english_level: string
  ai_answers_enabled: boolean
}

interface AnswerOption {
  value: string
  label: string
}

export type LinkedInAnswer = string | boolean | null

/** A question at which an application stopped. */
export interface LinkedInScreeningQuestion {
  id: number | string
  vacancy_url: string
  title: string
  question: {
    label: string
    /** "manual", "select", "radio", "combobox", "checkbox", "textarea", "number"; anything else is a text line. */
    kind: string
    options: AnswerOption[]
    required: boolean
    min?: number | null
    max?: number | null
    step?: number | null
  }
  answer: LinkedInAnswer
  revision: number
  can_remember: boolean
}

export interface SavedLinkedInAnswer {
  key: string
  /** "*" for the same question in every vacancy, else one vacancy. */
  scope: string
  question: { label: string; options: AnswerOption[] }
  answer: LinkedInAnswer
  /** "ai" when the AI answered. */
  source: string
  confidence?: number | null
  revision: number
}

export interface LinkedInAnswerHub {
  owner_id: AnswerOwner
  revision: number
  profile: CandidateQuestionnaire
  questions: LinkedInScreeningQuestion[]
  saved_answers: SavedLinkedInAnswer[]
}

/** The outcome of a run for one vacancy. */
export interface LinkedInVacancyResult {
  title: string
  url: string
  /** A code. */
  reason: string
  /** The employer's application system, when the vacancy must be finished there by hand. */
  ats?: string
}
