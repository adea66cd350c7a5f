import { commaItems } from '../../../shared/src/utils/commaList'
import type { Clock } from '../clock'
import type { Person } from '../people'
import { startRun } from '../runs/startRun'
import { findVacancies } from './findVacancies'
import { accountOf, type Radar } from './radar'

const DAY_MS = 24 * 60 * 60 * 1000

const OUTCOMES: Record<string, string> = {
  cancelled: 'cancelled',
  hh_limit_paused: 'hh_limit',
  daily_limit: 'hh_limit',
}

/**
 * Starts the radars whose minute has come since the last call. There is no timer: the service calls it before it answers
 * a request of that user.
 */
export function runDueRadars(person: Person, clock: Clock): void {
  const now = clock.now()
  for (const radar of person.radars) {
    countRun(radar)
    const scheduled = radar.is_active && radar.schedule_enabled
    const paused = scheduled && !accountOf(person, radar)?.valid
    radar.paused_at = paused ? (radar.paused_at ?? new Date(now).toISOString()) : null
    if (!scheduled || paused) radar.seenUntil = now
    else if (latestSlot(radar, now) > radar.seenUntil) run(radar, person, clock)
  }
}

function run(radar: Radar, person: Person, clock: Clock): void {
  if (radar.mode === 'notify') {
    radar.items.unshift(...findVacancies(radar.query, radar.items.length))
  } else {
    const { error } = startRadar(radar, person, clock)
    radar.last_run_outcome = error === 'already_active' ? 'busy' : error ? 'hh_limit' : null
    // It tries again at the next request.
    if (error === 'already_active') return
  }
  radar.seenUntil = clock.now()
}

/** Starts a run with the radar's query, now. */
export function startRadar(radar: Radar, person: Person, clock: Clock, target = radar.daily_apply_cap) {
  const answer = startRun(person, clock, { query: radar.query, target }, accountOf(person, radar))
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
    state === 'done' ? (stats.applied ? null : 'processed') : (OUTCOMES[state] ?? 'error')
}

/** The last time until `now` that the schedule names. */
function latestSlot({ run_hour: hour, run_minute: minute, weekdays }: Radar, now: number): number {
  const days = commaItems(weekdays).map(Number)
  let slot = Math.floor(now / DAY_MS) * DAY_MS + (hour * 60 + minute) * 60_000
  while (slot > now || (days.length && !days.includes((new Date(slot).getUTCDay() + 6) % 7))) slot -= DAY_MS
  return slot
}
