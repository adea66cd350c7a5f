/** The settings that are the same for all HH accounts of a user. */
export interface PersonSettings {
  /**
   * Null here differs from an empty string: the fresh settings start these with null, while the
   * texts that cannot be null start with ''.
   */
  apply_model: string | null
  llm_model: string | null
  use_cover_letter: boolean
  /**
   * Null means that no letter is set, which code must keep apart from a letter of length zero.
   */
  fixed_cover_letter: string | null
  /** For HH accounts without wishes of their own, and while there is no account. */
  cover_letter_prompt: string
  cover_letter_language: string
  answer_employer_questions: boolean
  ignore_ai_cover_letter_filter: boolean
  roast_prompt: string
  interface_language: string | null
  display_name: string
  gender: string
}

/**
 * Holds only primitive values, so a spread copy shares nothing with it. Writing to the constant
 * itself would change what later readers get as fresh.
 */
export const FRESH_SETTINGS: PersonSettings = {
  apply_model: null,
  llm_model: null,
  use_cover_letter: true,
  fixed_cover_letter: null,
  cover_letter_prompt: '',
  cover_letter_language: 'ru',
  answer_employer_questions: true,
  ignore_ai_cover_letter_filter: true,
  roast_prompt: '',
  interface_language: null,
  display_name: '',
  gender: '',
}

/** The search filters of one HH account. */
export interface Filters {
  /**
   * Null until a bound is set. Zero is a number like any other here, so test for null and not for
   * truthiness.
   */
  salary_min: number | null
  salary_max: number | null
  exclude_keywords: string
  description_keywords: string
  remote_only: boolean
  area_codes: string
  schedule_types: string
  work_format: string
  work_schedule_by_days: string
  /**
   * Has three states: null is the fresh value and differs from false, so a plain truthiness test
   * would merge the two.
   */
  accept_temporary: boolean | null
  not_from_agency: boolean
  exclude_in_description: boolean
  industries: string
  experience: string
  search_mode: string
  only_with_salary: boolean
  no_repeat_employer: boolean
  strict_fallback: boolean
  min_match_score: number | null
}

export const FRESH_FILTERS: Filters = {
  salary_min: null,
  salary_max: null,
  exclude_keywords: '',
  description_keywords: '',
  remote_only: false,
  area_codes: '113',
  schedule_types: '',
  work_format: '',
  work_schedule_by_days: '',
  accept_temporary: null,
  not_from_agency: false,
  exclude_in_description: false,
  industries: '',
  experience: '',
  search_mode: 'strict',
  only_with_salary: false,
  no_repeat_employer: false,
  strict_fallback: false,
  min_match_score: null,
}
