import { type AnswerHub, emptyHub } from '../linkedin/answerHub'
import type { StoredDraft } from '../linkedin/drafts'
import { type OwnProfile, type Refused, sampleProfile } from '../linkedin/ownProfile'
import type { SkipReason, Vacancy } from '../market/Vacancy'
import type { Contact } from '../networking/contacts'

export const BOARDS = ['hh', 'linkedin', 'avito'] as const
export type Board = (typeof BOARDS)[number]

export const BOARD_NAME: Record<Board, string> = { hh: 'hh.ru', linkedin: 'LinkedIn', avito: 'Avito' }

export interface RunSettings {
  speed: 'careful' | 'normal' | 'fast'
  random_skip: boolean
  show_browser: boolean
}

/** The parameters of an apply run. Filters may have keys of newer windows, which are unknown here. */
export interface ApplyParams extends Partial<RunSettings> {
  query: string
  target_vacancies: number
  use_cover_letter?: boolean
  platform?: Board
  filters?: Record<string, unknown>
  resume_path?: string
  external_apply?: boolean
  external_dry_run?: boolean
  easy_apply_dry_run?: boolean
}

export interface NetworkingParams {
  mode: 'discover' | 'execute'
  company?: string
  role?: string
  /** How many people to find. The window sends an empty text when its field is empty. */
  limit?: number | ''
  sequence?: string
  vacancy_title?: string
  dry_run?: boolean
}

interface VacancyResult {
  title: string
  url: string
  reason: string
  ats?: string
}

/** The results of a run so far. The window shows the numbers while it is active. */
export interface Tally {
  applied: number
  skipped: number
  errors: number
  already_applied: number
  skip_reasons: Partial<Record<SkipReason, number>>
  vacancy_results: VacancyResult[]
  check_mode?: true
  checked?: number
  needs_input?: number
  resume_needed?: number
}

export interface NetworkingTally {
  discovered: number
  invites_sent: number
  followups_sent: number
  bumps_sent: number
  dry_run: number
}

export interface Task {
  task_id: string
  kind: 'apply' | 'networking'
  platform: Board
  state:
    | 'queued'
    | 'running'
    | 'cancelling'
    | 'needs_attention'
    | 'completed'
    | 'failed'
    | 'cancelled'
    | 'interrupted'
  state_label: string | null
  progress: number
  stats: Record<string, unknown> | null
  result: Record<string, unknown> | null
  attention: { type: string; message: string } | null
  last_message: string | null
  error: string | null
  waiting_reason: string | null
  payload: { params: ApplyParams | NetworkingParams; hh_account_id?: number }
  created_at: string
  updated_at: string
  started_at: string | null
  finished_at: string | null
}

export interface HhAccount {
  id: number
  is_active: 0 | 1
  label: string
  display_name: string
  hh_email: string
  cover_letter_mode: 'server' | 'fixed' | 'off'
  fixed_cover_letter: string
  blacklisted_companies: string[]
  answer_employer_questions: boolean
}

export const newHhAccount = (id: number, fields: Partial<HhAccount>): HhAccount => ({
  id,
  is_active: 0,
  label: '',
  display_name: '',
  hh_email: '',
  cover_letter_mode: 'server',
  fixed_cover_letter: '',
  blacklisted_companies: [],
  answer_employer_questions: true,
  ...fields,
})

/** The account that HH runs use. */
export const activeHhAccount = ({ hhAccounts }: UserState) =>
  hhAccounts.find(({ is_active: active }) => active) ?? null

export function activateHhAccount({ hhAccounts }: UserState, chosen: HhAccount): void {
  for (const account of hhAccounts) account.is_active = account === chosen ? 1 : 0
}

export interface ReviewItem {
  vid: string
  title: string
  employer: string
  url: string
  salary_text: string
  match_score: number | null
  apply_kind: string | null
  verified: boolean
  params: string
}

export interface Review {
  state: 'idle' | 'collecting' | 'ready' | 'failed'
  items: ReviewItem[]
  error: string | null
  easy_apply_dry_run: boolean
  params: ApplyParams | null
}

export interface LinkedInSchedule {
  enabled: boolean
  time: string
  /** 0 is Monday. */
  days: number[]
  params: ApplyParams | null
}

/** A sent application, as it is reported to the service. */
interface SentApplication {
  platform: Board
  title: string
  employer: string
  url: string
  sent_at: string
}

/** Everything that is stored on this computer for one user of the service. */
export interface UserState {
  tasks: Task[]
  filters: Partial<Record<Board, Record<string, unknown>>>
  runSettings: RunSettings
  /** The boards that the user is signed in to. */
  sessions: Board[]
  /** The boards that restricted the account. Signing in again ends the pause. */
  paused: Board[]
  hhAccounts: HhAccount[]
  /** The last known list of companies that the user excluded on the service. */
  serverBlacklist: string[]
  /** The URLs of vacancies that the user has applied to. */
  applied: string[]
  /** Sent applications that are not yet reported to the service. */
  unreported: SentApplication[]
  /** LinkedIn vacancies whose application was not completed, by URL. */
  stopped: Record<string, Vacancy>
  /** The URLs of LinkedIn vacancies whose application was not confirmed. They get no further one automatically. */
  unconfirmed: string[]
  /** The people of the networking queue, in the order in which they were found. */
  contacts: Contact[]
  review: Review
  lastResult: Record<string, unknown> | null
  schedule: LinkedInSchedule
  linkedinLetter: { mode: 'ai' | 'fixed' | 'off'; fixed_cover_letter: string }
  answers: AnswerHub
  linkedinProfile: OwnProfile
  drafts: StoredDraft[]
  /** What LinkedIn refuses to save in the profile. Tests set it with `/__control/user`. */
  linkedinRefuses: Refused
}

export const idleReview = (): Review => ({
  state: 'idle',
  items: [],
  error: null,
  easy_apply_dry_run: false,
  params: null,
})

export function newUserState(ownerId: number): UserState {
  return {
    tasks: [],
    filters: {},
    runSettings: { speed: 'normal', random_skip: true, show_browser: false },
    sessions: [],
    paused: [],
    hhAccounts: [],
    serverBlacklist: [],
    applied: [],
    unreported: [],
    stopped: {},
    unconfirmed: [],
    contacts: [],
    review: idleReview(),
    lastResult: null,
    schedule: { enabled: false, time: '10:00', days: [0, 1, 2, 3, 4], params: null },
    linkedinLetter: { mode: 'ai', fixed_cover_letter: '' },
    answers: emptyHub(ownerId),
    linkedinProfile: sampleProfile(),
    drafts: [],
    linkedinRefuses: [],
  }
}

export const isUnfinished = (task: Task) => task.finished_at === null
