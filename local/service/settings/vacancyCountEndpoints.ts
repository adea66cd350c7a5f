/*
 * Serves the preview count of a vacancy search: it waits a moment, refuses some requests as busy,
 * and otherwise gives countVacancies the open vacancies, the query, the filters and the addresses
 * already applied to.
 */
import { optional, record, text } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import type { Market } from '../vacancies/Market'
import { countVacancies } from './countVacancies'

const COUNTING_MS = 350
/** One in so many requests is refused as busy. */
const BUSY_EVERY = 7

export function vacancyCountEndpoints(market: Market, clock: Clock): Endpoint[] {
  // Kept in the closure, so all users share one count: requests 7, 14 and 21 are refused, whoever
  // sends them.
  let asked = 0
  return [
    endpoint('POST /vacancies/count-preview', {
      body: { query: text({ min: 1, max: 1000 }), filters: optional(record()) },
      answer: async ({ body }, { applications }) => {
        await clock.pause(COUNTING_MS)
        if (++asked % BUSY_EVERY === 0) return { ok: false, error: 'busy' }
        const applied = new Set(applications.map(({ vacancy_url: url }) => url))
        return { ok: true, ...countVacancies(market.open(), body.query, body.filters ?? {}, applied) }
      },
    }),
  ]
}
