import { computed, reactive } from 'vue'
import { api, type ResumeBoostStatus, type UserSettings } from '@shared/api'
import type { CoverLetterMode } from '@shared/lib/accountFilters'
import { aiFilterEnabledFromIgnoreFlag } from '@shared/lib/aiFilterSetting'
import { letterMode } from '@shared/lib/letterMode'
import { settingsQuery } from '@shared/lib/serverQueries'
import { useLoad } from './useLoad'

export interface LettersSummary {
  coverMode: CoverLetterMode
  aiFilter: boolean
}

export interface BoostSummary {
  enabled: boolean
  /** The user has an HH account whose resume can be raised. */
  hasSession: boolean
  /** At hours that the user has chosen. */
  scheduled: boolean
}

/** One part of the summary. Its failure is silent: `value` stays null. */
function source<T>(read: () => Promise<T>) {
  const answer = useLoad(read, () => '')
  return reactive({
    loading: computed(() => answer.loading),
    value: computed(() => answer.data),
    fill: answer.load,
  })
}

async function readHh() {
  const items = await api.getHhSessions()
  return { total: items.length, invalid: items.filter((session) => !session.is_valid).length }
}

const summarizeLetters = (settings: UserSettings): LettersSummary => ({
  coverMode: letterMode(settings),
  aiFilter: aiFilterEnabledFromIgnoreFlag(settings.ignore_ai_cover_letter_filter),
})

const summarizeBoost = (status: ResumeBoostStatus): BoostSummary => ({
  enabled: status.enabled,
  hasSession: status.has_session,
  scheduled: status.boost_hours !== null,
})

/** The state of the user's settings in a few words. Each part loads, and fails, by itself. */
export function useAccountSummary() {
  const hh = source(readHh)
  const ai = source(async () => summarizeLetters(await settingsQuery.ensure()))
  const boost = source(async () => summarizeBoost(await api.getResumeBoostStatus()))

  async function load(): Promise<void> {
    await Promise.all([hh.fill(), ai.fill(), boost.fill()])
  }

  return { hh, ai, boost, load }
}
