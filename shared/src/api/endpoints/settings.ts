import { ApiError } from '@shared/api/ApiError'
import { retainedOperation } from '@shared/api/retainedOperations'
import { timeoutFor } from '@shared/api/timeouts'
import {
  accepted,
  announced,
  type Envelope,
  exchange,
  forActiveAccount,
  get,
  getItems,
  idempotencyKey,
  path,
  query,
  send,
} from './call'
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

/** The filters in the server's answer: keys may be missing, and lists of codes may be arrays. */
export type SavedFilters = { [K in FilterKey]?: FiltersPayload[K] | null } & {
  [K in ChoiceKey]?: string | string[] | null
} & {
  ai_relevance?: boolean | null
}

/** The other settings. Texts that aren't set are null. */
export interface AccountSettings {
  use_cover_letter: boolean
  fixed_cover_letter: string | null
  apply_model: string | null
  llm_model: string | null
  selected_resume_url: string | null
  answer_employer_questions: boolean | null
  /** False means that the AI relevance filter is on. */
  ignore_ai_cover_letter_filter: boolean | null
  cover_letter_prompt: string | null
  cover_letter_language: string | null
  roast_prompt: string | null
  interface_language: string | null
  display_name: string | null
  gender: string | null
}

/** How employers can reach the user, from the user's profile. */
export interface ProfileContact {
  /** The user name, with or without the "@". */
  telegram?: string | null
  email?: string | null
}

export interface UserSettings extends Partial<AccountSettings> {
  filters: SavedFilters
  /** The HH account whose filters these are. */
  hh_session_id?: number | null
  profile_contact?: ProfileContact | null
}

/** Contains only the keys to change. */
export type SettingsPatch = Partial<FiltersPayload & Omit<AccountSettings, keyof FiltersPayload>> & {
  /** The HH account for which `selected_resume_url` was chosen. */
  expected_hh_session_id?: number
}

/** The answer to a save, also to a refused one. The server saves the keys that it accepts in any case. */
export interface SettingsSaveResult {
  ok?: boolean
  error?: string | null
  /** "no_active_session": the filters weren't saved, because no HH account is active. */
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
  /** Rejects when the answer has no filters: forms would show defaults, and save them over the user's own. */
  getSettings: async () => {
    const settings = await get<UserSettings | null>('/settings')
    if (!settings?.filters) throw new ApiError('', { status: 200, body: settings })
    return settings
  },
  /** Notifies the window even after a refusal, because the server may have saved some of the keys. */
  updateSettings: (data: SettingsPatch) =>
    announced('settings-mutated', exchange<SettingsSaveResult>('PUT', '/settings', data)),

  /** Returns the job board's own answer: read it with `parseSuggestResponse`. */
  suggestAreas: (text: string) => get<unknown>(`/locations/suggest${query({ text })}`, LOCATION_TIMEOUT),
  getArea: (id: string) => get<{ name?: string }>(path`/locations/${id}`, LOCATION_TIMEOUT),

  getNotificationPrefs: () => get<NotificationPrefs | null>('/notifications'),
  updateNotificationPrefs: (data: NotificationPrefs) => send('PUT', '/notifications', data),

  getBlacklist: (hhSessionId?: number | null) =>
    getItems<BlacklistEntry>(`/blacklist${query({ hh_session_id: hhSessionId })}`),
  addToBlacklist: (company: string, hhSessionId?: number | null) =>
    send<Envelope | null>('POST', '/blacklist', { company, hh_session_id: hhSessionId ?? undefined }),
  removeFromBlacklist: (id: number, hhSessionId?: number | null) =>
    send('DELETE', path`/blacklist/${id}` + query({ hh_session_id: hhSessionId })),

  getRobotReplyStatus: () => get<RobotReplyStatus>('/robot-reply'),
  /** Switches it on or off, and returns the new state. */
  toggleRobotReply: () => send<{ enabled: boolean }>('PUT', '/robot-reply'),
  setRobotReplyMaxMessages: (max_messages: number) =>
    send('PUT', '/robot-reply/max-messages', { max_messages }),
  setRobotReplyPrompt: (prompt: string) => send('PUT', '/robot-reply/prompt', { prompt }),

  generateFixedCoverLetter: (
    resumeText?: string | null,
    model?: string | null,
    operationId?: string | null,
    language?: string,
  ) => {
    const body = { resume_text: resumeText || null, model: model || null, language }
    const work = retainedOperation('cover-letter', forActiveAccount(body), operationId, (id) =>
      exchange<Envelope & { letter?: string | null }>('POST', '/cover-letter-prompt/fixed', body, {
        headers: idempotencyKey(id),
        timeoutMs: timeoutFor('/cover-letter-prompt/fixed'),
      }),
    )
    return accepted(work)
  },
}
