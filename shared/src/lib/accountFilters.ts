import type { FiltersPayload, SavedFilters, UserSettings } from '@shared/api'
import { DEFAULT_SEARCH_MODE } from '@shared/constants/searchModes'
import { commaItems, setToCsv } from '@shared/utils/commaList'
import { plainCopy } from '@shared/utils/plainCopy'
import { RUSSIA_AREA_CODE } from './launchFiltersDivergence'
import { normalizeSelectedResume } from './resumeSelection'

/** "ai": the AI writes each letter; "fixed": the user's own text; "off": none are sent. */
export type CoverLetterMode = 'ai' | 'fixed' | 'off'

/** The search filters of an HH account, as forms edit them. */
export type AccountFilters = Omit<FiltersPayload, 'use_cover_letter' | 'fixed_cover_letter'>

/** The default filters. */
export const freshFilters = (): AccountFilters => ({
  salary_min: null,
  salary_max: null,
  exclude_keywords: '',
  description_keywords: '',
  remote_only: false,
  area_codes: RUSSIA_AREA_CODE,
  schedule_types: '',
  work_format: '',
  work_schedule_by_days: '',
  accept_temporary: null,
  not_from_agency: false,
  exclude_in_description: false,
  industries: '',
  experience: '',
  search_mode: DEFAULT_SEARCH_MODE,
  only_with_salary: false,
  no_repeat_employer: false,
  strict_fallback: false,
  min_match_score: null,
})

const codes = (choice: unknown) => setToCsv(commaItems(choice))

/** Converts saved filters for a form. Unknown keys are kept, but never sent back. */
export function readFilters(saved: SavedFilters): AccountFilters {
  const known = Object.entries(saved).filter(([, value]) => value !== null && value !== undefined)
  return {
    ...freshFilters(),
    ...(Object.fromEntries(known) as Partial<AccountFilters>),
    work_format: codes(saved.work_format),
    work_schedule_by_days: codes(saved.work_schedule_by_days),
    industries: codes(saved.industries),
    experience: codes(saved.experience),
    search_mode: saved.search_mode || DEFAULT_SEARCH_MODE,
    only_with_salary: Boolean(saved.only_with_salary),
    no_repeat_employer: Boolean(saved.no_repeat_employer),
    strict_fallback: saved.strict_fallback === true,
    // A request that takes the threshold away has -1.
    min_match_score: saved.min_match_score === -1 ? null : (saved.min_match_score ?? null),
  }
}

/** What the forms of the launch page and of the swipe feed edit. */
export interface ApplyForm {
  filters: AccountFilters
  /** The address of the chosen resume on HH. Null means the first one of the account. */
  selectedResume: string | null
  coverLetterMode: CoverLetterMode
  fixedCoverLetter: string
}

type ApplyFormSettings = Pick<
  UserSettings,
  'filters' | 'selected_resume_url' | 'use_cover_letter' | 'fixed_cover_letter'
>

export function readApplyForm(settings: ApplyFormSettings): ApplyForm {
  const letter = readCoverLetter(settings)
  return {
    // Copied, because forms change the filters in place and other pages use the same answer.
    filters: readFilters(plainCopy(settings.filters)),
    selectedResume: normalizeSelectedResume(settings.selected_resume_url),
    coverLetterMode: letter.mode,
    fixedCoverLetter: letter.text,
  }
}

/** Returns the request body for saving the filters. */
export function filtersPayload(
  filters: SavedFilters,
  letter: { mode: CoverLetterMode; text: string },
): FiltersPayload {
  return {
    salary_min: filters.salary_min || null,
    salary_max: filters.salary_max || null,
    // Undefined values aren't sent, so the server keeps its own.
    exclude_keywords: filters.exclude_keywords as string,
    description_keywords: filters.description_keywords ?? '',
    remote_only: filters.remote_only as boolean,
    area_codes: filters.area_codes as string,
    schedule_types: filters.schedule_types as string,
    work_format: codes(filters.work_format),
    work_schedule_by_days: codes(filters.work_schedule_by_days),
    accept_temporary: filters.accept_temporary ?? null,
    not_from_agency: Boolean(filters.not_from_agency),
    exclude_in_description: Boolean(filters.exclude_in_description),
    industries: codes(filters.industries),
    experience: codes(filters.experience),
    search_mode: filters.search_mode || DEFAULT_SEARCH_MODE,
    only_with_salary: Boolean(filters.only_with_salary),
    no_repeat_employer: Boolean(filters.no_repeat_employer),
    strict_fallback: Boolean(filters.strict_fallback),
    min_match_score: filters.min_match_score ?? -1,
    use_cover_letter: letter.mode !== 'off',
    fixed_cover_letter: letter.mode === 'fixed' ? letter.text : '',
  }
}

/** Reads how letters are written. With an empty text of the user's own, the AI writes them. */
export function readCoverLetter(settings: Pick<UserSettings, 'use_cover_letter' | 'fixed_cover_letter'>): {
  mode: CoverLetterMode
  text: string
} {
  if (!settings.use_cover_letter) return { mode: 'off', text: '' }
  const text = settings.fixed_cover_letter ?? ''
  return { mode: text ? 'fixed' : 'ai', text }
}
