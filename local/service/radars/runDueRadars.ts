import { commaItems } from '../../../shared/src/utils/commaList'
import type { Person } from '../people'
import { startRun } from '../runs/startRun'
import { vacanciesToApply } from '../runs/vacanciesToApply'
import type { Service } from '../Service'
import { searchHh } from '../vacancies/searchHh'
import { findVacancies } from './findVacancies'
import { accountOf, type Radar } from './radar'

const DAY_MS = 24 * 60 * 60 * 1000

const OUTCOMES: Record<string, string> = {
  cancelled: 'cancelled',
  hh_limit_paused: 'hh_limit',
  daily_limit: 'hh_limit',
}

/** What radars need of the service. */
export type RadarWorld = Pick<Service, 'clock' | 'market'>

/**
 * Starts the radars whose minute has come since the last call. There is no timer: the service calls it before it answers
 * a request of that user.
 */
export function runDueRadars(person: Person, world: RadarWorld): void {
  const now = world.clock.now()
  for (const radar of person.radars) {
    countRun(radar)
    const scheduled = radar.is_active && radar.schedule_enabled
    const paused = scheduled && !accountOf(person, radar)?.valid
    radar.paused_at = paused ? (radar.paused_at ?? new Date(now).toISOString()) : null
    if (!scheduled || paused) radar.seenUntil = now
    else if (latestSlot(radar, now) > radar.seenUntil) run(radar, person, world)
  }
}

function run(radar: Radar, person: Person, world: RadarWorld): void {
  if (radar.mode === 'notify') {
    const fitting = searchHh(world.market.open(), radar.query, { ...radar.filters })
    radar.items.unshift(...findVacancies(radar.query, radar.items, fitting))
  } else {
    const { error } = startRadar(radar, person, world)
    radar.last_run_outcome = error === 'already_active' ? 'busy' : error ? 'hh_limit' : null
    // It tries again at the next request.
    if (error === 'already_active') return
  }
  radar.seenUntil = world.clock.now()
}

/** Starts a run with the radar's query, now. */
export function startRadar(
  radar: Radar,
  person: Person,
  { clock, market }: RadarWorld,
  target = radar.daily_apply_cap,
) {
  const { id, name, query, filters } = radar
  const account = accountOf(person, radar)
  const seed = {
    query,
    target,
    vacancies: vacanciesToApply(person, account, market, query, { ...filters }),
    settings: {
      resume: radar.selected_resume_url ?? undefined,
      minScore: filters.min_match_score,
      aiFilter: filters.ai_relevance,
    },
    radar: { id, name: name || query },
  }
  const answer = startRun(person, clock, seed, account)
  if (answer.ok) radar.run = person.run
  return answer
}

/** Adds the applications of a run that has ended. */
function countRun(radar: Radar): void {
  const report = radar.run?.report()
  if (!report) return
  const { state, stats } = report
  radar.run = null
  radar.applies_total += stats.applied
  radar.last_run_outcome =
    state !== 'done'
      ? (OUTCOMES[state] ?? 'error')
      : stats.applied
        ? null
        : stats.processed_vacancies
          ? 'processed'
          : 'no_new'
}

/** The last time until `now` that the schedule names. */
function latestSlot({ run_hour: hour, run_minute: minute, weekdays }: Radar, now: number): number {
  const days = commaItems(weekdays).map(Number)
  let slot = Math.floor(now / DAY_MS) * DAY_MS + (hour * 60 + minute) * 60_000
  while (slot > now || (days.length && !days.includes((new Date(slot).getUTCDay() + 6) % 7))) slot -= DAY_MS
  return slot
}
