/*
 * Lists past attempts, exports them and starts a run that repeats failed ones. The list narrows
 * what shownApplications returns for one account, then cuts out a page and strips the service's
 * own fields with shown. It returns the context it used, so that later pages can ask for the same
 * moment and account. The export writes the HTTP response itself instead of returning data.
 */
import { oneOf, optional, text } from '../../shared/fields'
import { HANDLED } from '../../shared/http'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import { startRun } from '../runs/startRun'
import { shownApplications } from './activityOf'
import type { Application, StoredApplication } from './Application'
import { csvOf } from './csvOf'
import { latestAttempts } from './latestAttempts'
import { manualSteps } from './manualSteps'

const HOUR_MS = 60 * 60 * 1000
/**
 * The keys must be the same as the values allowed for period in the query, since they are looked
 * up directly.
 */
const PERIODS_MS = { '24h': 24 * HOUR_MS, '7d': 7 * 24 * HOUR_MS }
const MAX_PAGE = 100
/** One run repeats at most this many. */
const MAX_RETRIED = 100

const digits = text({ pattern: /^\d+$/ })
/**
 * Demands a zone, because Date.parse would read a date and time without one as local time.
 */
const time = text({ pattern: /^\d{4}-\d\d-\d\dT.+(Z|[+-]\d\d:\d\d)$/ })

/** The answer leaves out what is undefined. */
const shown = (stored: StoredApplication) => ({
  ...stored,
  accountId: undefined,
  movedByUser: undefined,
  earlier: undefined,
})

/**
 * A vacancy number must match in full, so 123 doesn't find 1234, while title and employer match by
 * any part. The line break between them keeps a search from matching across the end of one and the
 * start of the other.
 */
function matches({ vacancy_title, employer, vacancy_id }: Application, search: string): boolean {
  const wanted = search.toLocaleLowerCase('ru')
  return vacancy_id === wanted || `${vacancy_title}\n${employer}`.toLocaleLowerCase('ru').includes(wanted)
}

/** The history of applications, page by page and as a file, and what is left to do in it. */
export function historyEndpoints(clock: Clock): Endpoint[] {
  return [
    endpoint('GET /applications', {
      query: {
        status: optional(oneOf('applied', 'skipped', 'error')),
        platform: optional(oneOf('hh', 'linkedin', 'avito')),
        query: optional(text({ min: 1, max: 200 })),
        period: optional(oneOf('24h', '7d')),
        as_of: optional(time),
        session_id: optional(digits),
        owner_id: optional(digits),
        limit: digits,
        offset: digits,
      },
      answer: ({ query }, person) => {
        const { status, platform, query: search, period } = query
        // Falls back to 0 if there is neither a given nor an active account. Passing undefined
        // instead would make shownApplications choose its own default.
        const accountId = Number(query.session_id ?? person.hhAccounts.active?.id ?? 0)
        const asOf = query.as_of ?? new Date(clock.now()).toISOString()
        // Without as_of and period there is no upper bound, so even an attempt dated after the
        // present moment is listed. With 24h and an as_of at noon on the 10th, attempts count from
        // just after noon on the 9th up to and including noon on the 10th.
        const until = query.as_of || period ? Date.parse(asOf) : Infinity
        const since = period ? until - PERIODS_MS[period] : 0
        const found = shownApplications(person, accountId).filter((application) => {
          const at = Date.parse(application.applied_at)
          return (
            (!status || application.status === status) &&
            (!platform || application.platform === platform) &&
            (!search || matches(application, search)) &&
            since < at &&
            at <= until
          )
        })
        const offset = Number(query.offset)
        return {
          items: found.slice(offset, offset + Math.min(Number(query.limit), MAX_PAGE)).map(shown),
          history_context: { period, as_of: asOf, session_id: accountId, owner_id: person.id },
        }
      },
    }),
    endpoint('GET /applications/manual-actions', {
      query: { limit: digits },
      answer: ({ query }, person) => ({
        items: manualSteps(person).slice(0, Number(query.limit)).map(shown),
      }),
    }),
    endpoint('POST /applications/retry-errors', {
      answer: (_, person) => {
        const vacancies = latestAttempts(person)
          .filter(({ status }) => status === 'error')
          .slice(0, MAX_RETRIED)
          .map(({ vacancy_title: title, employer, vacancy_url: url }) => ({ title, employer, url }))
        // Counted after the cut: with 130 failures the run gets 100 as its target, and the same
        // number is returned.
        const count = vacancies.length
        if (!count) return { ok: false, error: 'no_errors' }
        const seed = { query: 'Повтор ошибок', target: count, vacancies, chosen: true }
        const answer = startRun(person, clock, seed)
        // If the run can't start, its own answer goes to the client in place of the count.
        return answer.ok ? { ok: true, count } : answer
      },
    }),
    endpoint('GET /applications/export', {
      // Unlike the list, the file has the applications of every account and status, and no page
      // limit.
      answer: ({ response }, person) => {
        response
          .writeHead(200, {
            'Content-Type': 'text/csv; charset=utf-8',
            'Content-Disposition': 'attachment; filename="applications.csv"',
          })
          .end(csvOf(person.applications))
        // Tells the caller that the response has already been sent.
        return HANDLED
      },
    }),
  ]
}
