import { optional, text } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'

/** HH lets a resume be moved up once in this time. */
const PAUSE_MS = 4 * 60 * 60 * 1000

const iso = (time: number | null) => (time === null ? null : new Date(time).toISOString())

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
    endpoint('POST /resume-boost/now', {
      body: { resume_url: optional(text()) },
      answer: ({ body }, { hhAccounts: { active }, boost }) => {
        if (!active?.valid) return { ok: false, error: 'no_session' }
        const isKnown = active.resumes.some(({ url }) => url === body.resume_url)
        if (body.resume_url !== undefined && !isKnown) return { ok: false, error: 'resume_not_found' }
        if (boost.lastAt && boost.lastAt + PAUSE_MS > clock.now())
          return { ok: true, message: 'already_boosted' }
        boost.lastAt = clock.now()
        return { ok: true, message: 'boosted' }
      },
    }),
  ]
}
