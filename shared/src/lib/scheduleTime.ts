/**
 * The server stores schedules in UTC; users see them in local time. All conversions use the current offset, so after a
 * change to summer or winter time a schedule shows an hour later or earlier. Monday is 0.
 */

export interface TimeOfDay {
  hour: number
  minute: number
}

const DAY_MINUTES = 24 * 60

/** Minutes to add to local time to get UTC. */
const zoneOffset = () => new Date().getTimezoneOffset()

/** The remainder, which is never negative. */
const wrap = (value: number, size: number) => ((value % size) + size) % size

function timeOfDay(minutes: number): TimeOfDay {
  const total = wrap(minutes, DAY_MINUTES)
  return { hour: Math.floor(total / 60), minute: total % 60 }
}

export const utcToLocalHM = (hour: number, minute = 0) => timeOfDay(hour * 60 + minute - zoneOffset())

export const localToUtcHM = (hour: number, minute = 0) => timeOfDay(hour * 60 + minute + zoneOffset())

/** How the date moves from local time to UTC: -1, 0 or 1. */
export function dayShiftToUtc(hour: number, minute = 0): number {
  const total = hour * 60 + minute + zoneOffset()
  if (total < 0) return -1
  return total >= DAY_MINUTES ? 1 : 0
}

const shiftWeekdays = (days: readonly number[], shift: number) => days.map((day) => wrap(day + shift, 7))

export const localToUtcWeekdays = (days: readonly number[], hour: number, minute = 0) =>
  shiftWeekdays(days, dayShiftToUtc(hour, minute))

export function utcToLocalWeekdays(days: readonly number[], utcHour: number, utcMinute = 0): number[] {
  const local = utcToLocalHM(utcHour, utcMinute)
  return shiftWeekdays(days, -dayShiftToUtc(local.hour, local.minute))
}

/** "HH:MM" */
export function utcToLocalStr(hour: number, minute = 0): string {
  const local = utcToLocalHM(hour, minute)
  return [local.hour, local.minute].map((part) => String(part).padStart(2, '0')).join(':')
}

/** For schedules with whole hours. In a time zone with a half-hour offset the result is rounded. */
export const localToUtcHourRounded = (hour: number) => wrap(Math.round(hour + zoneOffset() / 60), 24)
