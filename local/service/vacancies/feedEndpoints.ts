/*
 * Keeps a user's liked vacancies and their subscriptions to filters, both in the feed of the
 * person who asks. A like is checked against the market but stores the texts that the window sent,
 * so the list can be shown later without looking the vacancy up.
 */
import { record, text } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint, refuse } from '../http/endpoint'
import type { Market } from './Market'

/**
 * Ids 3 and 1 give 4, and an empty list gives 1. Once the highest item is deleted, its id is given
 * out again.
 */
const nextId = (items: { id: number }[]) => Math.max(0, ...items.map(({ id }) => id)) + 1

/** Vacancies that the user likes, and filters whose new vacancies they want to hear of. */
export function feedEndpoints(market: Market, clock: Clock): Endpoint[] {
  return [
    endpoint('GET /vacancies/feed/liked', { answer: (_, { feed }) => ({ items: feed.likes }) }),
    endpoint('POST /vacancies/feed/:id/like', {
      body: {
        title: text({ min: 1, max: 500 }),
        employer: text({ max: 500 }),
        salary: text({ max: 100 }),
        source_url: text({ max: 2000 }),
      },
      answer: ({ params, body }, { feed }) => {
        const id = Number(params.id)
        const vacancy = market.byId(id)
        // byId also finds closed vacancies, hence the look at until. An id that is not a number
        // becomes NaN, matches nothing and gets the same answer.
        if (!vacancy || vacancy.until <= clock.now()) return { ok: false, error: 'Эта вакансия уже закрыта.' }
        // A repeated like succeeds without adding a second entry, and the first one keeps its
        // date.
        if (feed.likes.some((like) => like.parser_vacancy_id === id)) return { ok: true }
        const { title: vacancy_title, ...rest } = body
        const added_at = new Date(clock.now()).toISOString()
        // Put in front, because the list is answered as it stands and has to be newest first.
        feed.likes.unshift({
          id: nextId(feed.likes),
          parser_vacancy_id: id,
          vacancy_title,
          ...rest,
          added_at,
        })
        return { ok: true }
      },
    }),
    endpoint('DELETE /vacancies/feed/:id/like', {
      answer: ({ params }, { feed }) => {
        // Removing a like that does not exist still succeeds, unlike deleting a subscription
        // below.
        feed.likes = feed.likes.filter((like) => like.parser_vacancy_id !== Number(params.id))
        return { ok: true }
      },
    }),
    endpoint('GET /notifications/subscriptions', {
      answer: (_, { feed }) => feed.subscriptions.map(({ id, label }) => ({ id, label })),
    }),
    endpoint('POST /notifications/subscriptions', {
      body: { label: text({ max: 1000 }), filters: record() },
      answer: ({ body }, { feed }) => {
        // An empty record passes the body check, so it is refused here before an id is taken.
        if (Object.keys(body.filters).length === 0)
          throw refuse(422, 'filters_required', 'Выбери хотя бы один фильтр.')
        const id = nextId(feed.subscriptions)
        feed.subscriptions.push({ id, ...body })
        return { ok: true, id }
      },
    }),
    endpoint('DELETE /notifications/subscriptions/:id', {
      answer: ({ params }, { feed }) => {
        const rest = feed.subscriptions.filter(({ id }) => id !== Number(params.id))
        // An equal length means that the filter dropped nothing, so no subscription had this id.
        if (rest.length === feed.subscriptions.length)
          throw refuse(404, 'not_found', 'Эта подписка уже удалена.')
        feed.subscriptions = rest
        return { ok: true }
      },
    }),
  ]
}
