import { nullable, optional, text } from '../../shared/fields'
import { ACCOUNT_BUDGET } from '../accounts/HhAccounts'
import { appliedVacancies } from '../applications/latestAttempts'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import type { Person } from '../people'
import { startRun } from '../runs/startRun'
import { isExcluded } from '../settings/blacklistEndpoints'
import { FRESH_FILTERS } from '../settings/userSettings'
import type { Market } from './Market'
import { searchHh } from './searchHh'
import { type SwipeMemory, swipeOf } from './SwipeMemory'

const PAGE = 10
const FIRST_PAGE_MS = 1300
const NEXT_PAGE_MS = 400
/** A run takes no more of the liked vacancies than this; the others stay in the list. */
const LIKES_PER_RUN = 5

/** Those that the user hasn't applied to, without those that a run is about to apply to. */
function openLikes(person: Person): SwipeMemory['likes'] {
  const applied = appliedVacancies(person)
  return swipeOf(person).likes.filter(
    ({ vacancy_id: id, vacancy_url: url }) => !applied.has(id) && !person.run?.hasTaken(url),
  )
}

/** Applies to the vacancies that were liked first, as many as the account may still send. */
function applyToLiked(person: Person, clock: Clock) {
  const { hhAccounts } = person
  const likes = openLikes(person)
  if (likes.length === 0) return { ok: false, error: 'no_liked' }
  const left = ACCOUNT_BUDGET - (hhAccounts.active?.used ?? 0)
  const taken = likes.slice(0, Math.min(LIKES_PER_RUN, Math.max(1, left)))
  const started = startRun(person, clock, {
    query: 'Понравившиеся вакансии',
    target: taken.length,
    vacancies: taken.map((like) => ({
      title: like.vacancy_title,
      employer: like.employer,
      url: like.vacancy_url,
    })),
    chosen: true,
  })
  return started.ok ? { ok: true, count: taken.length } : started
}

/**
 * The swipe feed: a search on HH without what the user has decided on or applied to, their decisions, and applying.
 */
export function swipeEndpoints(market: Market, clock: Clock): Endpoint[] {
  return [
    /**
     * Pages are cut before decided vacancies are left out, so some are short or empty. Each repeats the last vacancy of
     * the page before, as HH does when a new one has appeared meanwhile.
     */
    endpoint('GET /vacancies', {
      query: { query: text({ min: 1, max: 1000 }), page: optional(text({ pattern: /^\d{1,4}$/ })) },
      answer: async ({ query }, person) => {
        const { hhAccounts } = person
        const swipe = swipeOf(person)
        const page = Number(query.page ?? 0)
        await clock.pause(page ? NEXT_PAGE_MS : FIRST_PAGE_MS)
        const found = searchHh(market.open(), query.query, {
          ...(hhAccounts.active?.filters ?? FRESH_FILTERS),
        })
        const items = found.slice(Math.max(0, page * PAGE - 1), (page + 1) * PAGE)
        const applied = appliedVacancies(person)
        return {
          items: items.filter(
            ({ id, employer }) =>
              !swipe.decided.includes(id) && !applied.has(id) && !isExcluded(hhAccounts.active, employer),
          ),
          has_more: found.length > (page + 1) * PAGE,
          next_page: page + 1,
        }
      },
    }),
    endpoint('GET /vacancies/liked', { answer: (_, person) => ({ items: openLikes(person) }) }),
    endpoint('POST /vacancies/:id/like', {
      body: {
        title: text({ min: 1, max: 500 }),
        url: text({ max: 2000 }),
        employer: text({ max: 500 }),
        salary: optional(nullable(text({ max: 100 }))),
      },
      answer: ({ params, body }, person) => {
        const swipe = swipeOf(person)
        const id = params.id ?? ''
        if (!swipe.decided.includes(id)) swipe.decided.push(id)
        if (swipe.likes.some((like) => like.vacancy_id === id)) return { ok: true }
        swipe.likes.push({
          id: ++swipe.lastLike,
          vacancy_id: id,
          vacancy_title: body.title,
          vacancy_url: body.url,
          employer: body.employer,
          salary: body.salary ?? '',
          added_at: new Date(clock.now()).toISOString(),
          status: 'pending',
        })
        return { ok: true }
      },
    }),
    endpoint('POST /vacancies/:id/skip', {
      answer: ({ params }, person) => {
        const swipe = swipeOf(person)
        if (params.id && !swipe.decided.includes(params.id)) swipe.decided.push(params.id)
        return { ok: true }
      },
    }),
    /** Also takes back a skip. */
    endpoint('DELETE /vacancies/:id/like', {
      answer: ({ params }, person) => {
        const swipe = swipeOf(person)
        swipe.decided = swipe.decided.filter((id) => id !== params.id)
        swipe.likes = swipe.likes.filter((like) => like.vacancy_id !== params.id)
        return { ok: true }
      },
    }),
    endpoint('POST /vacancies/apply-liked', {
      operation: true,
      answer: (_, person) => applyToLiked(person, clock),
    }),
  ]
}
