/*
 * Translates between a radar as the editor holds it and as the server stores it. `radarPayload`
 * makes what is sent from a draft, with the time in UTC and the filters tidied. `holdsPayload`
 * compares the same payload with a stored radar, so both have to treat empty values alike: a
 * change in one may need its counterpart in the other.
 */
import type {
  OtherAccountRadars,
  Radar,
  RadarFilters,
  RadarList,
  RadarMode,
  RadarPayload,
  RadarSummary,
} from '@shared/api'
import { MARKETING_STATS } from '@shared/constants/marketingStats'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { normalizeErrorCode } from '@shared/lib/errorDetail'
import { RADAR_COPY } from '@shared/pages/radarCopy'
import { buildFilters, radarFiltersModel, serializeFilters } from './radarFilters'
import { isScheduled, type LocalSchedule, toUtc } from './radarSchedule'

/** What the editor holds. */
export interface RadarDraft extends LocalSchedule {
  mode: RadarMode
  name: string
  query: string
  /** The most applications a day. */
  cap: number
  resume: string | null
  /**
   * Counts only for a radar that applies.
   */
  scheduled: boolean
  filters: RadarFilters
}

/**
 * An empty name gives way to the query as well.
 */
export const radarTitle = ({ name, query }: Pick<RadarSummary, 'name' | 'query'>) => name || query

export const parseRadarsResponse = (
  answer: RadarList | null | undefined,
): { radars: Radar[]; otherAccounts: OtherAccountRadars[] } => ({
  radars: answer?.radars ?? [],
  otherAccounts: answer?.other_accounts ?? [],
})

/**
 * Spreading `false` adds nothing, so a selection has no `daily_apply_cap` key at all. Its resume
 * is null and its schedule is on, whatever the draft says.
 */
export function radarPayload(draft: RadarDraft): RadarPayload {
  const applies = draft.mode === 'apply'
  return {
    query: draft.query.trim(),
    mode: draft.mode,
    ...toUtc(draft),
    name: draft.name.trim() || null,
    seed_mode: applies ? 'only_new' : 'apply_current',
    ...(applies && { daily_apply_cap: draft.cap }),
    selected_resume_url: applies ? draft.resume : null,
    filters: buildFilters(draft.filters),
    schedule_enabled: !applies || draft.scheduled,
  }
}

/** Whether the server holds what was sent. It tells when only the answer to a save was lost. */
export function holdsPayload(radar: Radar, sent: RadarPayload): boolean {
  // An empty text becomes null, as `radarPayload` sends it. Otherwise "" and null would look like
  // a difference.
  const held = {
    query: radar.query,
    mode: radar.mode,
    run_hour: radar.run_hour,
    run_minute: radar.run_minute,
    weekdays: radar.weekdays || null,
    name: radar.name || null,
  }
  // A selection is sent without a cap, so the stored one isn't compared. Both sets of filters are
  // serialized, which makes an empty text equal to null.
  return (
    Object.entries(held).every(([key, value]) => sent[key as keyof typeof held] === value) &&
    isScheduled(radar) === sent.schedule_enabled &&
    (sent.mode === 'notify' || radar.daily_apply_cap === sent.daily_apply_cap) &&
    (radar.selected_resume_url || null) === sent.selected_resume_url &&
    serializeFilters(radarFiltersModel(radar)) === serializeFilters(sent.filters)
  )
}

/** Why the server refused to save a radar. */
export function mapError(code: string | null | undefined): string {
  // Normalised first, so that a code followed by a detail, as in "unsafe_resume_url: …", still
  // finds its case.
  switch (normalizeErrorCode(code)) {
    case 'radar_limit':
      return RADAR_COPY.limitError(MARKETING_STATS.maxRadars)
    case 'unsafe_resume_url':
      return t('Не удалось распознать резюме. Открой резюме на {p0} и скопируй ссылку из адресной строки.', {
        p0: HH_SITE,
      })
    case 'bad_min_match_score':
      return t('Порог соответствия должен быть целым числом от 0 до 100.')
    case 'not_found':
      return t('Запуск не найден — обнови страницу.')
    default:
      return RADAR_COPY.saveError
  }
}
