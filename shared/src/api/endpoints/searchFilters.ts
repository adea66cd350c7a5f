/**
 * What narrows a search on HH. The account's settings, radars and local runs each keep a record of it.
 * Lists hold codes, joined by commas without spaces; an empty text is no restriction.
 */
export interface SearchFilters {
  /** Roubles a month. */
  salary_min: number | null
  salary_max: number | null
  only_with_salary: boolean
  /** Empty means Russia. */
  area_codes: string
  experience: string
  work_format: string
  work_schedule_by_days: string
  industries: string
  /** null: no preference; false: only a labour contract; true: a civil-law contract as well. */
  accept_temporary: boolean | null
  /** Leaves out recruiting agencies. */
  not_from_agency: boolean
  /** "strict", "normal" or "wide". */
  search_mode: string
  exclude_keywords: string
  /** Looks for `exclude_keywords` in the description, too. */
  exclude_in_description: boolean
  /** The lowest match with the resume, 0 to 100. */
  min_match_score: number | null
}

/** A record that also looks into descriptions. It carries two older keys, which are sent back as they came. */
export interface DescriptionSearchFilters extends SearchFilters {
  description_keywords: string
  /** Older form of the work format "REMOTE". */
  remote_only: boolean
  /** Older form of `work_schedule_by_days`. */
  schedule_types: string
}
