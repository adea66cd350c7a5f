import { searchModes } from '@shared/constants/searchModes'
import { t } from '@shared/i18n'
import { hhAccountLabel } from '@shared/lib/hhIdentity'
import { describeRadarGeography } from '@shared/lib/radarGeography'
import { modelsQuery } from '@shared/lib/serverQueries'
import type { LaunchAccount } from './useLaunchAccount'
import type { LaunchForm } from './useLaunchForm'
import type { LaunchResumes } from './useLaunchResumes'
import type { LaunchSettings } from './useLaunchSettings'

export interface LaunchConditions {
  account: LaunchAccount
  settings: LaunchSettings
  resumes: LaunchResumes
  form: LaunchForm
}

/** What the review shows, and the user confirms, before a run starts. */
export interface LaunchReviewSummary {
  query: string
  resume: string
  account: string
  geography: string
  mode: string
  target: number
  letters: string
  filters: string[]
}

export function launchReviewSummary(conditions: LaunchConditions): LaunchReviewSummary {
  const { account, settings, resumes, form } = conditions
  return {
    query: form.query,
    resume: resumes.chosen?.title ?? '',
    account: account.session?.email ? hhAccountLabel(account.session.email) : t('Подключённый аккаунт'),
    geography: describeRadarGeography(settings.filters.area_codes),
    mode: modeText(settings),
    target: form.target ?? 0,
    letters: lettersText(settings),
    filters: form.chips.map(({ label }) => label),
  }
}

function modeText({ filters: { search_mode: mode, strict_fallback: widens } }: LaunchSettings): string {
  const label = searchModes.find(({ value }) => value === mode)?.label ?? ''
  return mode === 'strict' && widens ? `${label}${t(' · с расширением поиска')}` : label
}

function lettersText({ controller: { state } }: LaunchSettings): string {
  if (state.coverLetterMode === 'off') return t('Без письма')
  if (state.coverLetterMode === 'fixed') return t('Сохранённый текст')
  const model = modelsQuery.data.value?.models?.find(({ id }) => id === state.applyModel)
  return [t('AI-письмо'), model?.label].filter(Boolean).join(' · ')
}

/**
 * Returns a text that changes whenever a setting of the run changes. If it differs from the one at the time of the
 * review, the user has to review again.
 */
export function launchFingerprint({ account, settings, resumes, form }: LaunchConditions): string {
  return JSON.stringify({
    session: account.session?.id,
    query: form.query.trim(),
    target: form.target,
    resume: resumes.chosen?.url,
    settings: settings.record.payload(),
    // Use the saved model, not the displayed one: if none is saved, the default is displayed as soon as the list of
    // models has loaded, and that is no change.
    model: settings.model.confirmed,
    aiFilter: settings.aiFilter.enabled,
  })
}
