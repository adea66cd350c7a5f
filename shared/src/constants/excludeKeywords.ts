/**
 * What every exclude-words field says, as Russian source texts: the field passes them through `t`.
 * The list is cut at commas alone, so words parted by blanks make one long phrase that rarely matches.
 */
export const EXCLUDE_KEYWORDS_PLACEHOLDER = 'например: стажёр, senior, 1С'
export const EXCLUDE_KEYWORDS_HINT =
  'Разделяйте запятыми. Несколько слов без запятой — одна фраза: «Java Automation» исключит вакансию, только если в названии есть оба слова.'
export const EXCLUDE_KEYWORDS_WARNING =
  'Похоже на список без запятых — сейчас это одна фраза. Разделите слова запятыми.'

/** Three words or more without a comma. Two are a common form of a job title. */
export function looksLikeUnseparatedList(value: string | null | undefined): boolean {
  const text = (value ?? '').trim()
  return !text.includes(',') && text.split(/\s+/).length >= 3
}
