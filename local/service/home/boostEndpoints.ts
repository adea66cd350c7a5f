/*
 * Serves the switch, the hours and the immediate boost of resumes. The handlers share the user's
 * `boost` record: the switch and the hours are only stored here, while a boost on demand stamps
 * `lastAt`, from which the next permitted time is worked out. Failed conditions come back as `ok:
 * false` with a code, not as thrown errors.
 */
import { listOf, nullable, optional, text, whole } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'

/** HH lets a resume be moved up once in this time. */
const PAUSE_HOURS = 4
const PAUSE_MS = PAUSE_HOURS * 60 * 60 * 1000
const WORK_MS = 800

const iso = (time: number | null) => (time === null ? null : new Date(time).toISOString())

/** Whether HH allows these hours of a day: there is at least one, and they are far enough apart. */
function arePossible(hours: number[]): boolean {
  const sorted = hours.toSorted((a, b) => a - b)
  const [first] = sorted
  if (first === undefined) return false
  // The last hour is compared with the first one of the next day, so the gap also holds across
  // midnight. For 1 and 22 that is 25 - 22 = 3, too short; 2 and 22 give 4 and pass. A duplicate
  // leaves a gap of 0 and fails, and a single hour gets 24.
  return sorted.every((hour, index) => (sorted[index + 1] ?? first + 24) - hour >= PAUSE_HOURS)
}

/** Moving the user's resumes to the top of HH's search. */
export function boostEndpoints(clock: Clock): Endpoint[] {
  return [
    endpoint('GET /resume-boost', {
      answer: (_, { hhAccounts, boost }) => ({
        enabled: boost.enabled,
        has_session: Boolean(hhAccounts.active?.valid),
        boost_hours: boost.hours,
        last_boost: iso(boost.lastAt),
        next_available: iso(boost.lastAt && boost.lastAt + PAUSE_MS),
      }),
    }),
    /** Flips the switch. */
    endpoint('PUT /resume-boost', {
      answer: (_, { boost }) => {
        boost.enabled = !boost.enabled
        return { enabled: boost.enabled }
      },
    }),
    endpoint('PUT /resume-boost/hours', {
      body: { hours: nullable(listOf(whole(0, 23))) },
      answer: ({ body }, { boost }) => {
        // Null skips the check and is stored as no hours, whereas an empty list is refused.
        if (body.hours && !arePossible(body.hours)) return { ok: false, error: 'hours_invalid' }
        boost.hours = body.hours
        return { ok: true }
      },
    }),
    endpoint('POST /resume-boost/now', {
      body: { resume_url: optional(text()) },
      answer: async ({ body }, { hhAccounts: { active }, boost }) => {
        if (!active?.valid) return { ok: false, error: 'no_session' }
        const isKnown = active.resumes.some(({ url }) => url === body.resume_url)
        if (body.resume_url !== undefined && !isKnown) return { ok: false, error: 'resume_not_found' }
        // A call within the pause succeeds without touching `lastAt`, so repeating it doesn't
        // postpone the next boost. Exactly four hours later the sum equals the present time and
        // the boost goes ahead.
        if (boost.lastAt && boost.lastAt + PAUSE_MS > clock.now())
          return { ok: true, message: 'already_boosted' }
        await clock.pause(WORK_MS)
        // The clock is read again, so the four hours count from the end of the work.
        boost.lastAt = clock.now()
        return { ok: true, message: 'boosted' }
      },
    }),
  ]
}
