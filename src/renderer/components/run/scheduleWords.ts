/*
 * Words the stored parameters of a LinkedIn schedule for display: its filters, its résumé and the
 * remaining options. Whatever is missing gets a fallback text or is left out, so incomplete
 * parameters don't break the display.
 */
import type { ApplyParams, LinkedInFilters } from '@/lib/SidecarClient'
import { t } from '@shared/i18n'
import { linkedinFiltersSummary } from './filterSummaries'
import { speedLabel } from './launchOptions'

/** Texts about the parameters of a LinkedIn schedule. Any parameter may be missing. */
type Params = Partial<ApplyParams> | null | undefined

const filtersOf = (params: Params) => params?.filters as Partial<LinkedInFilters> | undefined

export function scheduleFiltersText(params: Params): string {
  const filters = filtersOf(params)
  return filters ? linkedinFiltersSummary(filters) : t('Сохранённые фильтры не распознаны')
}

/**
 * Splits at both kinds of slash, so Windows and POSIX paths work: "C:\cv\me.pdf" gives "me.pdf". A
 * missing path, or one that ends in a slash, gives the fallback text.
 */
export const scheduleResumeName = (params: Params): string =>
  params?.resume_path?.split(/[/\\]/).at(-1) || t('Файл не задан: проверим выбранное резюме в анкете')

/** Returns a line for each remaining parameter. */
export function scheduleFilterDetails(params: Params): string[] {
  if (!params) return []
  // Without filters the empty object leaves both values undefined, and their lines become empty
  // strings that the final filter removes.
  const { exclude_keywords: words, blacklisted_companies: companies } = filtersOf(params) ?? {}
  return [
    t('Сопроводительное: {p0}', { p0: params.use_cover_letter ? t('включено') : t('выключено') }),
    words ? t('Исключения: {p0}', { p0: words }) : '',
    companies ? t('Исключённые компании: {p0}', { p0: companies }) : '',
    t('Темп: {p0}', { p0: speedLabel(params.speed) ?? t('Не указан') }),
    t('Случайный пропуск: {p0}', { p0: params.random_skip ? t('включён') : t('выключен') }),
  ].filter(Boolean)
}
