/** Records about runs: tasks, their parameters, filters, settings, and the review queue. */
import type { DescriptionSearchFilters } from '@shared/api'
import type { PlatformKey } from '@shared/constants/platforms'

export type { PlatformKey }

/** The filters of a local run on HH. */
export type HhFilters = DescriptionSearchFilters

export interface LinkedInFilters {
  location: string
  work_format: string
  date_posted: string
  experience: string
  job_type: string
  exclude_keywords: string
  min_match_score: number | null
  /** One company per line. */
  blacklisted_companies: string
  /** Per year, in `salary_currency`. */
  salary_min: number | null
  salary_currency: string
  only_with_salary: boolean
  description_keywords: string
  exclude_in_description: boolean
}

export interface AvitoFilters {
  city: string
  salary_min: number | null
  salary_max: number | null
  work_format: string
  experience: string
  schedule: string
  employment: string
  exclude_keywords: string
}

export interface FiltersByPlatform {
  hh: HhFilters
  linkedin: LinkedInFilters
  avito: AvitoFilters
}

export type PlatformFilters = FiltersByPlatform[PlatformKey]

export interface RunSettings {
  speed: 'careful' | 'normal' | 'fast'
  random_skip: boolean
  show_browser: boolean
}

/** Additional parameters of a LinkedIn run. */
export interface LinkedInRunOptions {
  resume_path?: string
  external_apply?: true
  external_dry_run?: boolean
  easy_apply_dry_run?: true
}

export interface ApplyParams extends RunSettings, LinkedInRunOptions {
  query: string
  target_vacancies: number
  use_cover_letter: boolean
  platform: PlatformKey
  filters: PlatformFilters
}

export type NetworkingParams =
  | {
      mode: 'discover'
      company: string
      role: string
      /** Empty while its field is: the sidecar decides then. */
      limit: number | ''
      sequence: string
      vacancy_title: string
      vacancy_url: string
    }
  | { mode: 'execute'; dry_run: boolean }

/** What the user has to do for a task. */
interface TaskAttention {
  /** A code such as "captcha" or "manual_submit". */
  type?: string
  message?: string
  detail?: string
  title?: string
}

interface TaskTimes {
  created_at?: string | null
  updated_at?: string | null
  started_at?: string | null
  finished_at?: string | null
}

/** A task of the sidecar's scheduler. The sidecar sends more fields than are listed here. */
export interface SidecarTask extends TaskTimes {
  task_id: string
  kind: 'apply' | 'networking'
  platform: PlatformKey
  state: string
  /** The current step inside the state. */
  state_label?: string | null
  /** Per cent. */
  progress: number
  stats?: Record<string, unknown> | null
  result?: Record<string, unknown> | null
  attention?: string | TaskAttention | null
  last_message?: string | null
  /** The machine code of a failure. */
  error?: string | null
  /** The machine code of the reason why a queued task waits. */
  waiting_reason?: string | null
  /** The parameters of the task, directly or under `params`. */
  payload: Record<string, unknown>
  /** Some sidecars put the times here instead. */
  timestamps?: TaskTimes | null
}

/** A task as the sidecar sends it: only its id is certain. */
export type RawTask = Partial<SidecarTask> & { task_id: string }

export interface TaskList {
  ok: boolean
  tasks: RawTask[]
  /** How many tasks may run at once; at least 1. */
  max_parallel: number
}

export type NewTask =
  | { kind: 'apply'; platform: PlatformKey; params: ApplyParams }
  | { kind: 'networking'; platform: PlatformKey; params: NetworkingParams }

export interface TaskAnswer {
  ok: boolean
  task?: RawTask | null
  error?: string
}

/** The answer to a start. After a refusal, `error` is a code. */
export interface StartAnswer {
  ok: boolean
  error?: string
}

export interface RunStatus {
  result?: Record<string, unknown> | null
}

export interface ReviewCollectParams extends LinkedInRunOptions {
  query: string
  target_vacancies: number
  platform: PlatformKey
}

/** One collected vacancy. */
export interface ReviewItem {
  vid: string
  title: string
  employer: string
  url: string
  salary_text: string
  /** Per cent. */
  match_score?: number | null
  /** "external": on the employer's own site; anything else: LinkedIn's built-in form. */
  apply_kind?: string
  verified?: boolean
  /** A line of vacancy parameters. */
  params?: string
}

export type ReviewPhase = 'idle' | 'collecting' | 'ready' | 'failed'

export interface ReviewStatus {
  state: ReviewPhase
  items?: ReviewItem[] | null
  error?: string | null
  /** True when the collection is a LinkedIn check without sending. */
  easy_apply_dry_run?: boolean
}
