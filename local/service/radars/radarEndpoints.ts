/*
 * Serves the HTTP requests that list, add, change, delete, run and move a user's radars. Bodies
 * are checked in two steps: the field tables check the keys of the body, then `problemOf` checks
 * the resume address and the filters, which the tables take only as a record. The state is
 * `person.radars`, and `accountOf` decides whose a radar is, so those of a removed account count
 * as the active one's. Refusals come in two forms: an answer with `ok: false` and a code, or a
 * thrown error with an HTTP status.
 */
import {
  anything,
  flag,
  nullable,
  oneOf,
  optional,
  problemsOfBody,
  record,
  text,
  whole,
} from '../../shared/fields'
import { Refusal } from '../../shared/http'
import { type Endpoint, endpoint, refuse } from '../http/endpoint'
import type { Person } from '../people'
import {
  accountOf,
  MAX_RADARS,
  newRadar,
  nextRadarId,
  type Radar,
  type RadarFilters,
  radarsOf,
} from './radar'
import { type RadarWorld, startRadar } from './runDueRadars'

const codes = () => text({ max: 4000 })
const roubles = () => nullable(whole(1, 10_000_000))

/**
 * Applied by `problemOf` to the nested object, not by the endpoint to its body. The score takes
 * any value here so that a bad one gets the code `bad_min_match_score` instead of a 422.
 */
const FILTERS = {
  salary_min: roubles(),
  salary_max: roubles(),
  exclude_keywords: text({ max: 500 }),
  search_mode: oneOf('strict', 'normal', 'wide'),
  only_with_salary: flag(),
  ai_relevance: flag(),
  min_match_score: anything(),
  area_codes: nullable(codes()),
  work_format: codes(),
  work_schedule_by_days: codes(),
  experience: codes(),
  accept_temporary: nullable(flag()),
  not_from_agency: flag(),
  exclude_in_description: flag(),
  industries: codes(),
}

const SCHEDULE = {
  run_hour: whole(0, 23),
  run_minute: whole(0, 59),
  weekdays: nullable(text({ pattern: /^[0-6](,[0-6])*$/ })),
  schedule_enabled: flag(),
}

const RADAR = {
  query: text({ min: 1, max: 1000 }),
  mode: oneOf('notify', 'apply'),
  ...SCHEDULE,
  name: nullable(text({ max: 100 })),
  seed_mode: oneOf('only_new', 'apply_current'),
  daily_apply_cap: optional(whole(1, 100)),
  selected_resume_url: nullable(text({ max: 500 })),
  filters: record(),
}

/** The same keys, of which a request may send some. `is_active` alone switches a radar on or off. */
const CHANGES = {
  query: optional(RADAR.query),
  mode: optional(RADAR.mode),
  run_hour: optional(RADAR.run_hour),
  run_minute: optional(RADAR.run_minute),
  weekdays: optional(RADAR.weekdays),
  schedule_enabled: optional(RADAR.schedule_enabled),
  name: optional(RADAR.name),
  seed_mode: optional(RADAR.seed_mode),
  daily_apply_cap: RADAR.daily_apply_cap,
  selected_resume_url: optional(RADAR.selected_resume_url),
  filters: optional(RADAR.filters),
  is_active: optional(flag()),
}

const refused = (error: string, message?: string) => ({ ok: false, error, ...(message && { message }) })

/**
 * An id that isn't a number becomes NaN, which equals no id, so the radar counts as not found.
 */
const radarOf = ({ radars }: Person, id: string | undefined) =>
  radars.find((radar) => radar.id === Number(id))

/** Returns the error code for values that have the right type and still can't be saved. */
function problemOf(resume: string | null | undefined, filters: Record<string, unknown> | undefined) {
  // Null, undefined and an empty string pass, since then no resume is chosen. At most one
  // subdomain label may stand before the host.
  if (resume && !/^https:\/\/([\w-]+\.)?hh\.ru\/resume\/\w+/.test(resume))
    return 'unsafe_resume_url: not an address of a resume'
  // A PUT may leave the filters out, and the radar then keeps its old ones.
  if (!filters) return null
  const problems = problemsOfBody(FILTERS, filters)
  if (problems.length) throw new Refusal(422, { detail: problems })
  const score = filters.min_match_score as number | null
  // Null passes, and so do whole numbers from 0 to 100. 101, 50.5 and the string "80" don't.
  return score === null || (Number.isInteger(score) && score >= 0 && score <= 100)
    ? null
    : 'bad_min_match_score'
}

/**
 * Flattens a radar for the list: its filter `salary_min` becomes `filter_salary_min`. Keys set to
 * undefined drop out in JSON, which keeps `run` and `seenUntil` internal. The account id is that
 * of the account in use now, which differs from the stored one once that account was removed.
 */
function listed(person: Person, radar: Radar) {
  const account = accountOf(person, radar)
  return {
    ...radar,
    filters: undefined,
    items: undefined,
    run: undefined,
    seenUntil: undefined,
    is_active: Number(radar.is_active),
    hh_session_id: account?.id ?? null,
    pause_reason: radar.paused_at ? (account ? 'session_expired' : 'no_account') : '',
    account_label: account?.label ?? '',
    account_login: account?.identity ?? '',
    ...Object.fromEntries(Object.entries(radar.filters).map(([key, value]) => [`filter_${key}`, value])),
  }
}

/**
 * Groups the radars of the accounts that aren't active, and skips accounts without radars. A radar
 * whose account was removed isn't among them, because `accountOf` gives it to the active one.
 */
function otherAccounts(person: Person) {
  const { all, active } = person.hhAccounts
  return all
    .filter((account) => account !== active)
    .map((account) => ({ account, radars: radarsOf(person, account) }))
    .filter(({ radars }) => radars.length > 0)
    .map(({ account, radars }) => ({
      hh_session_id: account.id,
      account_label: account.label,
      account_login: account.identity,
      is_valid: account.valid,
      radars_total: radars.length,
      radars_paused: radars.filter((radar) => radar.paused_at).length,
      radars: radars.map(({ id, name, query, mode, is_active, paused_at }) => ({
        id,
        name,
        query,
        mode,
        is_active: Number(is_active),
        paused_at,
      })),
    }))
}

/** Saved searches. `runDueRadars` runs them at their minute. */
export function radarEndpoints(world: RadarWorld): Endpoint[] {
  const { clock } = world
  return [
    endpoint('GET /radars', {
      answer: (_, person) => ({
        radars: radarsOf(person, person.hhAccounts.active).map((radar) => listed(person, radar)),
        other_accounts: otherAccounts(person),
      }),
    }),
    endpoint('POST /radars', {
      body: RADAR,
      answer: ({ body: { filters, ...body } }, person) => {
        const { active } = person.hhAccounts
        const problem = problemOf(body.selected_resume_url, filters)
        if (problem) return refused(problem)
        // Radars taken over from removed accounts count too. With ten in place, the next is
        // refused.
        if (radarsOf(person, active).length >= MAX_RADARS) return refused('radar_limit')
        const id = nextRadarId(person)
        // The cast relies on `problemOf` having checked the filters above.
        const saved = { ...body, filters: filters as unknown as RadarFilters }
        // `newRadar` sets `seenUntil` to now, so a minute that is already over today doesn't start
        // a run at once.
        person.radars.push(newRadar(id, active, clock.now(), saved))
        return { ok: true, id }
      },
    }),
    endpoint('PUT /radars/:id', {
      body: CHANGES,
      // Sent filters replace the old object whole, they aren't merged into it. Every successful
      // change, even of the name, moves `seenUntil` to now, so a radar that was still waiting as
      // "busy" gives up that run until its next scheduled time.
      answer: ({ params, body: { filters, ...changes } }, person) => {
        const radar = radarOf(person, params.id)
        if (!radar) return refused('not_found')
        const problem = problemOf(changes.selected_resume_url, filters)
        if (problem) return refused(problem)
        // A time that is already over today counts from tomorrow.
        Object.assign(radar, changes, filters && { filters }, { seenUntil: clock.now() })
        return { ok: true }
      },
    }),
    endpoint('DELETE /radars/:id', {
      answer: ({ params }, person) => {
        const radar = radarOf(person, params.id)
        if (!radar) throw refuse(404, 'not_found', 'Этот запуск уже удалён.')
        person.radars = person.radars.filter((other) => other !== radar)
        return { ok: true }
      },
    }),
    endpoint('POST /radars/:id/run', {
      operation: true,
      mayLackBody: true,
      body: { target_vacancies: optional(whole(1, 100)) },
      answer: ({ params, body }, person) => {
        const radar = radarOf(person, params.id)
        if (!radar) return refused('not_found', 'Запуск не найден.')
        if (radar.mode === 'notify') return refused('not_apply_radar', 'Подборка не отправляет отклики.')
        // Neither `is_active` nor the schedule matters here, and `seenUntil` stays as it is, so a
        // run by hand doesn't replace the scheduled one. Without `target_vacancies` the target is
        // the radar's `daily_apply_cap`.
        return startRadar(radar, person, world, body.target_vacancies)
      },
    }),
    endpoint('POST /radars/:id/move-to-active', {
      answer: ({ params }, person) => {
        const { active } = person.hhAccounts
        const radar = radarOf(person, params.id)
        if (!radar) return refused('not_found')
        if (!active) return refused('no_active_account')
        // This compares the account in use, not the stored id, so a radar already taken over from
        // a removed account needs no move.
        if (accountOf(person, radar) === active) return refused('already_on_active_account')
        if (radarsOf(person, active).length >= MAX_RADARS) return refused('radar_limit')
        // It must not apply from another account before the user has looked at it.
        const scheduled = radar.mode === 'apply' && radar.schedule_enabled
        // Read before it is cleared below, because the answer says whether there was one.
        const resume = radar.selected_resume_url
        radar.hh_session_id = active.id
        radar.selected_resume_url = null
        // A "notify" radar keeps its schedule, as it sends nothing.
        if (scheduled) radar.schedule_enabled = false
        return { ok: true, schedule_disabled: scheduled, resume_reset: Boolean(resume) }
      },
    }),
    endpoint('GET /radars/:id/items', {
      answer: ({ params }, person) => {
        const radar = radarOf(person, params.id)
        if (!radar) throw refuse(404, 'not_found', 'Этот запуск уже удалён.')
        return { items: radar.items }
      },
    }),
  ]
}
