/*
 * Answers what the pages ask about a signed-in user: figures, sending limits, whether there is a
 * resume, and the filters to start applying with. For the dashboard, the applications pass through
 * `shownApplications` and `activityOf`, `counts` turns the result into totals, and `dashboard`
 * adds the account, the report and the dates. Time is taken from the `Clock` that is passed in.
 */
import { oneOf } from '../../shared/fields'
import { accountLimits } from '../accounts/accountEndpoints'
import { ACCOUNT_BUDGET } from '../accounts/HhAccounts'
import { activityOf, shownApplications } from '../applications/activityOf'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import type { Person } from '../people'
import { savedQueries } from '../radars/savedQueries'
import { FRESH_FILTERS } from '../settings/userSettings'

const DAY_MS = 24 * 60 * 60 * 1000

const platform = { platform: oneOf('hh', 'linkedin', 'avito') }
/**
 * Splitting an empty text gives one empty piece; the filter drops it, so no codes become an empty
 * list.
 */
const list = (codes: string) => codes.split(',').filter(Boolean)

function counts({ funnel, daily, skipped, error }: ReturnType<typeof activityOf>) {
  // The total is the sum of all funnel stages, while skipped and failed ones stay outside it.
  const applied = Object.values(funnel).reduce((sum, count) => sum + count, 0)
  // One positive outcome among three applications makes a conversion of 33. Without applications
  // it is 0, which avoids dividing by zero.
  const positive = funnel.invited + funnel.interview + funnel.offer
  return {
    today: { total: daily.at(-1) ?? 0 },
    stats: {
      total: applied,
      applied,
      skipped,
      error,
      conversion: applied ? Math.round((positive / applied) * 100) : 0,
    },
    funnel,
  }
}

function dashboard(person: Person, clock: Clock) {
  // The report of the present run goes first; the earlier one is used when there is no run or it
  // has no report yet.
  const report = person.run?.report() ?? person.earlierReport
  const account = person.hhAccounts.active
  const activity = activityOf(shownApplications(person), clock)
  // The last entry of `daily` is today, so the index counts back from the end: with 7 entries,
  // index 6 is today and index 0 is six days ago. The dates are in UTC.
  const day = (index: number) =>
    new Date(clock.now() - (activity.daily.length - 1 - index) * DAY_MS).toISOString().slice(0, 10)
  // Days that are all zero are sent as an empty list, not as a row of zeros.
  return {
    ...counts(activity),
    hh_session: account && {
      id: account.id,
      email: account.identity,
      is_valid: account.valid,
      ...accountLimits(account, clock),
    },
    last_apply_report: report,
    daily: activity.daily.some(Boolean)
      ? activity.daily.map((count, index) => ({ date: day(index), count }))
      : [],
    top_employers: activity.employers,
    avg_competition: activity.employers.length ? 64 : null,
    history_context: { owner_id: person.id, ...(account ? { session_id: account.id } : {}) },
    telegram_linked: person.telegramId !== null,
  }
}

/**
 * The week is the last 7 × 24 hours and slides with the clock; it doesn't begin on a Monday. A
 * date that can't be parsed gives NaN, which fails the comparison and isn't counted.
 */
const sentOnLinkedInThisWeek = ({ applications }: Person, clock: Clock) =>
  applications.filter(
    ({ platform: board, status, applied_at: at }) =>
      board === 'linkedin' && status === 'applied' && Date.parse(at) > clock.now() - 7 * DAY_MS,
  ).length

/** Figures, and limits for the home page, the launch page and the filter panels. */
export function homeEndpoints(clock: Clock): Endpoint[] {
  return [
    endpoint('GET /dashboard', { anyClient: true, answer: (_, person) => dashboard(person, clock) }),
    endpoint('GET /limits', {
      anyClient: true,
      // Without an active account, only what was used elsewhere counts for HH.
      answer: (_, person) => ({
        platforms: {
          hh: {
            used: (person.hhAccounts.active?.used ?? 0) + person.usedElsewhere.hh,
            limit: ACCOUNT_BUDGET,
            window_kind: 'rolling',
            window_hours: 24,
          },
          linkedin: {
            used: person.usedElsewhere.linkedin,
            limit: 20,
            window_kind: 'calendar_day',
            window_hours: 24,
          },
          avito: {
            used: person.usedElsewhere.avito,
            limit: null,
            window_kind: 'calendar_day',
            window_hours: 24,
          },
        },
        linkedin_governor: person.linkedInWarmsUp
          ? { daily_limit: 10, week: sentOnLinkedInThisWeek(person, clock), weekly_limit: 50 }
          : null,
      }),
    }),
    endpoint('GET /agent/session', {
      query: platform,
      anyClient: true,
      // `platform` is validated but doesn't change the answer. A resume in any of the accounts is
      // enough, not just in the active one.
      answer: (_, { feed, hhAccounts }) => ({
        has_resume: feed.resumeFile !== null || hhAccounts.all.some(({ resumes }) => resumes.length > 0),
      }),
    }),
    endpoint('GET /agent/apply-config', {
      query: platform,
      anyClient: true,
      answer: (_, person) => {
        const { active } = person.hhAccounts
        // Without an active account the fresh filters stand in, so the answer keeps its shape.
        const filters = active?.filters ?? FRESH_FILTERS
        return {
          query_default: savedQueries(person)[0]?.search_query ?? '',
          filters: {
            min_match_score: filters.min_match_score,
            exclude_keywords: filters.exclude_keywords,
            remote_only: filters.remote_only,
            work_format: list(filters.work_format),
            salary_min: filters.salary_min,
            description_keywords: filters.description_keywords,
            exclude_in_description: filters.exclude_in_description,
          },
          blacklist: active?.blacklist.map((entry) => entry.company_name) ?? [],
        }
      },
    }),
  ]
}
