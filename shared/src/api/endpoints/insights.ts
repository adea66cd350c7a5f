/*
 * Reads the user's results and the job market: the daily reply report, market statistics,
 * achievements and skill tests. The endpoints build a query or body and leave the transport to the
 * helpers of `./call`. These differ in how a refusal arrives: `get` rejects on `ok: false`,
 * whereas the list of skill tests and the start of one use `exchange` and return the refusal to
 * the caller. A started test is then followed through its status endpoint.
 */
import { type CallContext, type Envelope, exchange, get, listAnswer, query } from './call'
import type { NamedCount } from './serverRuns'

export interface ReplyEvent {
  id: number | string
  /** "reply", "invited", "interview", "offer" or "declined". */
  kind: string
  happened_at: string
  vacancy_title?: string | null
  employer?: string | null
  account_label?: string | null
  /** "manual" if the user has set the status. */
  source?: string | null
  /** An older status, not a change of this day. */
  is_snapshot?: boolean
  question_text?: string | null
  answer_text?: string | null
  url?: string | null
}

export interface ReplyReportAccount {
  /** Null for events without an account. */
  id: number | null
  label: string
  historical?: boolean
}

/**
 * A page of the report. Its `as_of` is the value to pass back as `asOf` for the next page, while
 * `has_more` is set.
 */
export interface DailyReplyReport {
  items?: ReplyEvent[]
  has_more?: boolean
  as_of?: string
  accounts?: ReplyReportAccount[]
  summary?: Record<
    'replies' | 'conversations' | 'invited' | 'interview' | 'offer' | 'declined' | 'total' | 'historical',
    number
  > | null
  history_started_at?: string | null
}

/**
 * Empty, zero, null and false values are all left out of the request. `{ kind: '', session_id: 0,
 * unassigned: true }` sends just `unassigned=true`.
 */
interface ReplyReportFilters {
  kind?: string | null
  session_id?: number | string | null
  unassigned?: boolean
}

export interface MonthTotal {
  month: string
  total: number
  /** The month has not ended yet. */
  partial?: boolean
}

export interface TopSalaryVacancy {
  id: number | string
  title: string
  company?: string | null
  upstream_source?: string | null
  salary_min?: number | null
  salary_max?: number | null
  currency?: string | null
  source_url?: string | null
}

export interface MarketStats {
  total_found: number
  with_salary_count: number
  salary_min: number | null
  salary_median: number | null
  salary_max: number | null
  competition_level?: string | null
  by_month: MonthTotal[]
  best_days: NamedCount[]
  source_distribution: NamedCount[]
  experience: NamedCount[]
  schedule: NamedCount[]
  top_skills: NamedCount[]
  top_employers: NamedCount[]
  top_salary_vacancies?: TopSalaryVacancy[] | null
}

/**
 * `get` rejects only on `ok: false`, so an answer with just an `error` resolves. Check `error` and
 * `stats` before using the numbers.
 */
export interface MarketAnalysis {
  error?: string | null
  stats?: MarketStats | null
}

export interface Achievement {
  id: number | string
  name: string
  desc: string
  /** "streak" counts days in a row; all others are plain counters. */
  kind: string
  current: number
  target: number
  unlocked: boolean
}

export interface AchievementsOverview {
  unlocked_count: number
  total_count: number
  streak: number
  groups: { name: string; items: Achievement[] }[]
}

export interface SkillTestVariant {
  level: string
  kind: string
  level_label: string
  kind_label: string
  passed?: boolean
  /** Only "failed" and "unknown" matter. */
  last_status?: string | null
}

/**
 * `index` and `name` go back to the server together when a test is started, with the `level` and
 * `kind` of the chosen variant.
 */
export interface SkillTest {
  index: number
  name: string
  variants: SkillTestVariant[]
}

export interface SkillTestStatus {
  state?: string
  progress?: number
  message?: string | null
  /** A PNG in Base64. */
  screenshot?: string | null
  stats?: {
    test_name?: string
    passed_status?: string
    questions_answered?: number
    result_text?: string
  } | null
}

export const insightEndpoints = {
  /** Pass the first page's time as `asOf`, so that further pages continue the same list. */
  getDailyReplyReport: (
    day: string,
    offset = 0,
    limit = 50,
    asOf?: string | null,
    { kind, session_id, unassigned }: ReplyReportFilters = {},
  ) =>
    get<DailyReplyReport>(
      `/robot-reply/report${query({
        day,
        offset,
        limit,
        as_of: asOf || undefined,
        kind: kind || undefined,
        session_id: session_id || undefined,
        unassigned: unassigned || undefined,
      })}`,
    ),
  // Sources are joined into one parameter: `['hh', 'avito']` becomes `sources=hh%2Cavito`. An
  // empty list joins to an empty string and is left out, as are null `days`; zero days would be
  // sent.
  getMarketStats: (text: string, sources?: string[] | null, days?: number | null) =>
    get<MarketAnalysis>(`/market${query({ query: text, sources: sources?.join(',') || undefined, days })}`),
  // `listAnswer` makes this reject when the answer names an error or isn't an object, so the
  // caller never takes such an answer for an overview.
  getAchievements: async () => listAnswer(await get<AchievementsOverview>('/achievements')),
  getSkillTests: () => exchange<Envelope & { items?: SkillTest[] | null }>('GET', '/skill-tests'),
  startSkillTest: (testIndex: number, testName: string, level: string, kind: string) =>
    exchange<Envelope>('POST', '/skill-tests/start', {
      test_index: testIndex,
      test_name: testName,
      level,
      kind,
    }),
  getSkillTestStatus: (context?: CallContext) => get<SkillTestStatus>('/skill-tests/status', context),
}
