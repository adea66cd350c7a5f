/*
 * Shows some of the user's radars as saved queries: those of the active HH account that apply to
 * vacancies and have no schedule. They have no store of their own, so listing, creating and
 * deleting all work on person.radars. One filter, queryRadars, decides what is listed, what counts
 * towards the limit and what can be deleted here.
 */
import { text, whole } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint, refuse } from '../http/endpoint'
import type { Person } from '../people'
import { FRESH_FILTERS } from '../settings/userSettings'
import { MAX_RADARS, newRadar, nextRadarId, radarFilters, radarsOf } from './radar'

const MAX_SAVED_QUERIES = 5

/** The radars that the user starts by hand are the saved queries. */
const queryRadars = (person: Person) =>
  radarsOf(person, person.hhAccounts.active).filter(
    ({ mode, schedule_enabled: scheduled }) => mode === 'apply' && !scheduled,
  )

export const savedQueries = (person: Person) =>
  queryRadars(person).map(({ id, name, query, daily_apply_cap, filters }) => ({
    id,
    name: name || query,
    search_query: query,
    target_vacancies: daily_apply_cap,
    filter_area_codes: filters.area_codes ?? '',
  }))

export function savedQueryEndpoints(clock: Clock): Endpoint[] {
  return [
    endpoint('GET /saved-queries', { answer: (_, person) => ({ items: savedQueries(person) }) }),
    endpoint('POST /saved-queries', {
      body: {
        name: text({ min: 1, max: 100 }),
        search_query: text({ min: 1, max: 1000 }),
        target_vacancies: whole(1, 100),
      },
      answer: ({ body }, person) => {
        const { active } = person.hhAccounts
        // Two limits apply: five saved queries, and MAX_RADARS for the account's radars of either
        // kind. Scheduled radars can therefore use up the room while there are fewer than five
        // queries.
        if (queryRadars(person).length >= MAX_SAVED_QUERIES || radarsOf(person, active).length >= MAX_RADARS)
          return { ok: false, error: 'limit_reached' }
        const radar = newRadar(nextRadarId(person), active, clock.now(), {
          name: body.name,
          query: body.search_query,
          daily_apply_cap: body.target_vacancies,
          schedule_enabled: false,
          filters: radarFilters(active?.filters ?? FRESH_FILTERS),
        })
        person.radars.push(radar)
        return { ok: true, id: radar.id }
      },
    }),
    endpoint('DELETE /saved-queries/:id', {
      answer: ({ params }, person) => {
        // Searching only the saved queries keeps scheduled radars from being deleted by this
        // route: their ids get a 404. So does an id that isn't a number, because NaN equals
        // nothing.
        const radar = queryRadars(person).find(({ id }) => id === Number(params.id))
        if (!radar) throw refuse(404, 'not_found', 'Этот запрос уже удалён.')
        person.radars = person.radars.filter((other) => other !== radar)
        return { ok: true }
      },
    }),
  ]
}
