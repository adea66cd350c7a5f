/**
 * Texts of the fields for excluded words, in Russian: the field passes them through `t`. The list is split only at
 * commas, so words with spaces between them are one long phrase, which rarely matches.
 */
export const EXCLUDE_KEYWORDS_PLACEHOLDER = 'например: стажёр, senior, 1С'
export const EXCLUDE_KEYWORDS_HINT =
  'Разделяйте запятыми. Несколько слов без запятой — одна фраза: «Java Automation» исключит вакансию, только если в названии есть оба слова.'
export const EXCLUDE_KEYWORDS_WARNING =
  'Похоже на список без запятых — сейчас это одна фраза. Разделите слова запятыми.'

/** Whether the text has three words or more and no comma. Two words are often one job title. */
export function looksLikeUnseparatedList(value: string | null | undefined): boolean {
  const text = (value ?? '').trim()
  return !text.includes(',') && text.split(/\s+/).length >= 3
}
