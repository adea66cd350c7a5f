/*
 * Turns the filter settings of HH, Avito and LinkedIn into one line of text each. Every summary
 * builds a list of parts in display order, where a filter that isn't set yields a falsy value, and
 * joins the rest. If nothing remains, a fixed text takes the place of the empty line. Codes are
 * translated through the label tables on the way, and long lists are mostly reduced to their
 * number of items.
 */
import type { AvitoFilters, HhFilters, LinkedInFilters } from '@/lib/SidecarClient'
import { companyKey } from '@shared/components/filters/useCompanyBlacklist'
import { t } from '@shared/i18n'
import { commaItems, csvToSet } from '@shared/utils/commaList'
import { numberText } from '@shared/utils/localeText'

/** One-line summaries of each board's filters. A code without a label is shown as it is. */

type Names = Readonly<Record<string, string>>

const WORK_FORMAT_RU: Names = {
  REMOTE: 'Удалённо',
  ON_SITE: 'На месте',
  HYBRID: 'Гибрид',
  FIELD_WORK: 'Разъездной',
}
const LINKEDIN_WORK_FORMAT_RU: Names = { REMOTE: 'Удалённо', HYBRID: 'Гибрид', ON_SITE: 'В офисе' }
const DATE_POSTED_RU: Names = { day: 'за сутки', week: 'за неделю', month: 'за месяц' }
const LINKEDIN_EXPERIENCE_RU: Names = {
  1: 'Стажировка',
  2: 'Начальный',
  3: 'Средний',
  4: 'Senior',
  5: 'Директор',
  6: 'Топ-менеджмент',
}
const JOB_TYPE_RU: Names = {
  F: 'Полная',
  P: 'Частичная',
  C: 'Контракт',
  T: 'Временная',
  I: 'Стажировка',
}

/**
 * Drops empty strings and zeros as well as null, false and undefined. That is why callers can
 * write `count && text`: a count of 0 removes its part instead of printing "0".
 */
const joined = (parts: (string | false | null | undefined | 0)[]) => parts.filter(Boolean).join(' · ')
/**
 * Labels are looked up when the summary is built, so the text follows the language `t` uses then.
 * "HYBRID" and "NEW" give "Гибрид/NEW"; no codes give an empty string, which callers treat as not
 * set.
 */
const named = (codes: Iterable<string>, names: Names) =>
  [...codes].map((code) => t(names[code] ?? code)).join('/')

/** Splits a list of the LinkedIn filters, which users separate with commas or line breaks. */
export const csvItems = (value: unknown): string[] =>
  typeof value === 'string' ? commaItems(value.replaceAll('\n', ',')) : []

/** `excluded` is the number of excluded companies, or null when the list of the web account failed to load. */
export function hhFiltersSummary(filters: HhFilters, excluded: number | null): string {
  const formats = named(csvToSet(filters.work_format), WORK_FORMAT_RU)
  // Both word lists are added up, and only commas separate items here: "a, ,b" counts as 2 and
  // "c\nd" as 1, which makes 3.
  const words = commaItems(filters.exclude_keywords).length + commaItems(filters.description_keywords).length
  return (
    joined([
      formats || (filters.remote_only && t('Удалённо')),
      filters.salary_min && t('от {p0} ₽', { p0: numberText(filters.salary_min) }),
      words && t('слова: {p0}', { p0: words }),
      excluded === null
        ? t('ЧС кабинета не загружен')
        : excluded && t('исключено компаний: {p0}', { p0: excluded }),
    ]) || t('Зарплата, опыт, формат, гео, слова')
  )
}

/** Returns the number of different companies in all lists, ignoring letter case and extra spaces. */
export function countCompanies(...lists: readonly string[][]): number {
  // Names are compared by their key, and empty keys are removed first, so blank entries don't add
  // a company.
  return new Set(lists.flat().map(companyKey).filter(Boolean)).size
}

export function avitoFiltersSummary(filters: AvitoFilters): string {
  const { city, salary_min: salary, work_format, experience, schedule, employment } = filters
  // These four filters are shown only as a total of chosen codes, not by name: schedule "a,b" and
  // employment "c" give 3.
  const chosen = [work_format, experience, schedule, employment].flatMap((codes) => [...csvToSet(codes)])
  const words = commaItems(filters.exclude_keywords).length
  return (
    joined([
      city,
      salary && t('от {p0} ₽', { p0: numberText(salary) }),
      chosen.length && t('фильтры: {p0}', { p0: chosen.length }),
      words && t('минус-слова: {p0}', { p0: words }),
    ]) || t('Город, зарплата, формат, график, минус-слова')
  )
}

/**
 * Accepts partial filters, since a stored schedule may lack some fields; a missing field just
 * leaves out its part. The minimum score is therefore tested by type and not by truth: 0 is a real
 * setting and gives "соответствие от 0%", while a missing score gives nothing.
 */
export function linkedinFiltersSummary(filters: Partial<LinkedInFilters>): string {
  const experience = csvItems(filters.experience)
  const jobTypes = csvItems(filters.job_type)
  const excluded = csvItems(filters.exclude_keywords).length
  const wanted = csvItems(filters.description_keywords)
  const companies = csvItems(filters.blacklisted_companies).length
  return (
    joined([
      filters.location?.trim(),
      named(csvItems(filters.work_format), LINKEDIN_WORK_FORMAT_RU),
      filters.date_posted && named([filters.date_posted], DATE_POSTED_RU),
      experience.length && t('уровень: {p0}', { p0: named(experience, LINKEDIN_EXPERIENCE_RU) }),
      jobTypes.length && t('занятость: {p0}', { p0: named(jobTypes, JOB_TYPE_RU) }),
      excluded &&
        t('минус-слова: {p0}{p1}', {
          p0: excluded,
          p1: filters.exclude_in_description ? t(' (и в описании)') : '',
        }),
      filters.salary_min &&
        t('от {p0} {p1}', { p0: numberText(filters.salary_min), p1: filters.salary_currency || 'USD' }),
      filters.only_with_salary && t('только с зарплатой'),
      wanted.length && t('описание: {p0}', { p0: wanted.join(', ') }),
      typeof filters.min_match_score === 'number' &&
        t('соответствие от {p0}%', { p0: filters.min_match_score }),
      companies && t('исключено компаний: {p0}', { p0: companies }),
    ]) || t('Фильтры не заданы')
  )
}
