import { retainedOperation } from '@shared/api/retainedOperations'
import { timeoutFor } from '@shared/api/timeouts'
import { announced, type Envelope, get, idempotencyKey, path, query, send } from './call'
import type { DescriptionSearchFilters } from './searchFilters'

/** The account's search filters, with its cover letter, as a save sends them. A save writes "no threshold" as -1. */
export interface FiltersPayload extends DescriptionSearchFilters {
  /** At most one application to an employer within a run. */
  no_repeat_employer: boolean
  /** Widens a "strict" search when it finds too few vacancies. */
  strict_fallback: boolean
  use_cover_letter: boolean
  fixed_cover_letter: string
}

type ChoiceKey = 'work_format' | 'work_schedule_by_days' | 'industries' | 'experience'
type FilterKey = Exclude<keyof FiltersPayload, 'use_cover_letter' | 'fixed_cover_letter' | ChoiceKey>

/** The filters as the server gives them back: keys may be missing, and choices may come as lists. */
export type SavedFilters = { [K in FilterKey]?: FiltersPayload[K] | null } & {
  [K in ChoiceKey]?: string | string[] | null
} & {
  ai_relevance?: boolean | null
}

/** What a user keeps beside the filters. Unset texts come back as null. */
export interface AccountSettings {
  use_cover_letter: boolean
  fixed_cover_letter: string | null
  apply_model: string | null
  llm_model: string | null
  selected_resume_url: string | null
  answer_employer_questions: boolean | null
  /** The inverse of the AI relevance filter: false means that the filter is on. */
  ignore_ai_cover_letter_filter: boolean | null
  cover_letter_prompt: string | null
  cover_letter_language: string | null
  roast_prompt: string | null
  interface_language: string | null
  display_name: string | null
  gender: string | null
}

export interface UserSettings extends Partial<AccountSettings> {
  filters: SavedFilters
  /** The HH account whose filters these are. */
  hh_session_id?: number | null
}

/** A save holds only the keys that it changes. */
export type SettingsPatch = Partial<FiltersPayload & Omit<AccountSettings, keyof FiltersPayload>> & {
  /** Sent beside `selected_resume_url`: the account for which the resume was chosen. */
  expected_hh_session_id?: number
}

/** The server answers a refused save with status 200; keys that it accepts are written all the same. */
export interface SettingsSaveResult {
  ok?: boolean
  error?: string | null
  /** "no_active_session": the filters were not written, since no HH account is active. */
  reason?: string | null
}

export interface NotificationPrefs {
  schedule_complete: boolean
  new_vacancies: boolean
}

export interface BlacklistEntry {
  id: number
  company_name: string
}

/** The AI replies in job-board chats. */
export interface RobotReplyStatus {
  enabled: boolean
  has_session: boolean
  /** Replies per chat, 1 to 10. */
  max_messages: number
  prompt?: string | null
}

const LOCATION_TIMEOUT = { timeoutMs: 8000 }

export const settingsEndpoints = {
  getSettings: () => get<UserSettings>('/settings'),
  /** Announces the change after a refusal too: the server may have written other keys of the same save. */
  updateSettings: (data: SettingsPatch) =>
    announced('settings-mutated', send<SettingsSaveResult>('PUT', '/settings', data)),

  /** Passed on as the job board gives it: read it with `parseSuggestResponse`. */
  suggestAreas: (text: string) => get<unknown>(`/locations/suggest${query({ text })}`, LOCATION_TIMEOUT),
  getArea: (id: string) => get<{ name?: string }>(path`/locations/${id}`, LOCATION_TIMEOUT),

  getNotificationPrefs: () => get<NotificationPrefs | null>('/notifications'),
  updateNotificationPrefs: (data: NotificationPrefs) => send<Envelope>('PUT', '/notifications', data),

  getBlacklist: (hhSessionId?: number | null) =>
    get<{ items?: BlacklistEntry[] }>(`/blacklist${query({ hh_session_id: hhSessionId })}`),
  addToBlacklist: (company: string, hhSessionId?: number | null) =>
    send<Envelope>('POST', '/blacklist', { company, hh_session_id: hhSessionId ?? undefined }),
  removeFromBlacklist: (id: number, hhSessionId?: number | null) =>
    send<Envelope>('DELETE', path`/blacklist/${id}` + query({ hh_session_id: hhSessionId })),

  getRobotReplyStatus: () => get<RobotReplyStatus>('/robot-reply'),
  /** The server flips the switch and tells the new state. */
  toggleRobotReply: () => send<{ enabled: boolean }>('PUT', '/robot-reply'),
  setRobotReplyMaxMessages: (max_messages: number) =>
    send<Envelope>('PUT', '/robot-reply/max-messages', { max_messages }),
  setRobotReplyPrompt: (prompt: string) => send<Envelope>('PUT', '/robot-reply/prompt', { prompt }),

  generateFixedCoverLetter: (
    resumeText?: string | null,
    model?: string | null,
    operationId?: string | null,
    language?: string,
  ) => {
    const body = { resume_text: resumeText || null, model: model || null, language }
    return retainedOperation('cover-letter', body, operationId, (id) =>
      send<Envelope & { letter?: string | null }>('POST', '/cover-letter-prompt/fixed', body, {
        headers: idempotencyKey(id),
        timeoutMs: timeoutFor('/cover-letter-prompt/fixed'),
      }),
    )
  },
}
