import type { DescriptionSearchFilters } from '@shared/api'
import { t } from '@shared/i18n'
import { RUSSIA_AREA_CODE } from '@shared/lib/launchFiltersDivergence'
import { numberText } from '@shared/utils/localeText'

type Filters = Partial<DescriptionSearchFilters>

/** With ordinary spaces, at which a line may break. */
const amount = (value: number) => numberText(value).replace(/[\u00a0\u202f]/g, ' ')

function salaryText({ salary_min: from, salary_max: to }: Filters): string {
  if (from && to) return t('зарплата {p0}–{p1} ₽', { p0: amount(from), p1: amount(to) })
  if (from) return t('зарплата от {p0} ₽', { p0: amount(from) })
  return to ? t('зарплата до {p0} ₽', { p0: amount(to) }) : ''
}

/** Names the saved filters that narrow a search on HH. Nobody remembers them when nothing was found. */
export function describeActiveFilters(filters: Filters): string[] {
  const { search_mode: mode, area_codes: areas } = filters
  return [
    (!mode || mode === 'strict') && t('точный режим поиска'),
    salaryText(filters),
    areas && areas !== RUSSIA_AREA_CODE && t('выбранные города'),
    filters.work_format && t('формат работы'),
    (filters.schedule_types || filters.work_schedule_by_days) && t('график работы'),
    filters.experience && t('опыт'),
    filters.exclude_keywords && t('минус-слова'),
    filters.only_with_salary && t('только с зарплатой'),
  ].filter((label): label is string => Boolean(label))
}
