/*
 * Routes three read-only requests to the shared market search: a page of vacancies, the facets,
 * and overall figures. The first two check their numeric parameters before anything is converted,
 * so the search and the paging get plain digits.
 */
import { type Call, Refusal, Router } from '../../shared/http'
import type { Clock } from '../clock'
import type { Market } from './Market'
import { facetsOf, figuresOf, pageOf, searchMarket } from './searchMarket'

const WHOLE_NUMBERS = ['page', 'per_page', 'salary_min', 'salary_max', 'top_n']

function checkNumbers({ query }: Call): void {
  // An absent parameter is fine, but an empty one, a sign, a fraction or more than nine digits is
  // refused.
  const wrong = WHOLE_NUMBERS.filter((key) => query.has(key) && !/^\d{1,9}$/.test(query.get(key) ?? ''))
  // Zero passes the pattern, yet pages count from 1.
  if (query.get('page') === '0') wrong.push('page')
  if (wrong.length === 0) return
  const detail = wrong.map((key) => ({
    loc: ['query', key],
    type: 'int_parsing',
    msg: 'Not a valid integer',
  }))
  throw new Refusal(422, { detail })
}

/** The public vacancy index below `/parser-api`. It knows no users. */
export function publicIndex(market: Market, clock: Clock): Router {
  return new Router()
    .on('GET', '/parser-api/vacancies', (call) => {
      checkNumbers(call)
      const found = searchMarket(market.open(), call.query)
      return { items: pageOf(found, call.query).map(({ shown }) => shown), total: found.length }
    })
    .on('GET', '/parser-api/vacancies/facets', (call) => {
      checkNumbers(call)
      return facetsOf(market.open(), Number(call.query.get('top_n') ?? 30))
    })
    .on('GET', '/parser-api/stats', () => figuresOf(market.open(), clock.now()))
}
