/*
 * Converts a radar's schedule between the computer's time and UTC, in which it is stored, and
 * names its days. `toUtc` and `toLocal` undo each other. Both shift the days along with the time,
 * since a new hour may fall on another day.
 */
import type { Radar, RadarSchedule } from '@shared/api'
import { t } from '@shared/i18n'
import {
  localToUtcHM,
  localToUtcWeekdays,
  type TimeOfDay,
  utcToLocalHM,
  utcToLocalWeekdays,
} from '@shared/lib/scheduleTime'
import { commaItems } from '@shared/utils/commaList'

/** When a radar runs, in the computer's time. No days means every day; Monday is 0. */
export interface LocalSchedule extends TimeOfDay {
  days: number[]
}

export const WORKDAYS: readonly number[] = [0, 1, 2, 3, 4]

export const dayLabels = () => [t('Пн'), t('Вт'), t('Ср'), t('Чт'), t('Пт'), t('Сб'), t('Вс')]

/**
 * Sorts a copy, as `sort` would change the caller's list.
 */
const ascending = (days: readonly number[]) => [...days].sort((one, other) => one - other)

export const isWorkdays = (days: readonly number[]) => ascending(days).join() === WORKDAYS.join()

/** A radar without a schedule runs only when the user starts it. */
export const isScheduled = ({ schedule_enabled: enabled }: Pick<Radar, 'schedule_enabled'>) =>
  enabled !== false && enabled !== 0

/**
 * Keeps the order of the text and drops whatever isn't a whole number from 0 to 6.
 */
export function parseWeekdays(text: string | null | undefined): number[] {
  return commaItems(text)
    .map(Number)
    .filter((day) => Number.isInteger(day) && day >= 0 && day <= 6)
}

/**
 * Sorted, so that the same days give the same text, which `holdsPayload` compares as it is.
 */
export const weekdaysToString = (days: readonly number[]) => (days.length ? ascending(days).join() : null)

export function toLocal({ run_hour: hour, run_minute: minute, weekdays }: RadarSchedule): LocalSchedule {
  // The days are shifted by the stored UTC time, not by the converted one: in UTC+3, 22:30 on day
  // 6 becomes 1:30 on day 0.
  return { ...utcToLocalHM(hour, minute), days: utcToLocalWeekdays(parseWeekdays(weekdays), hour, minute) }
}

export function toUtc({ hour, minute, days }: LocalSchedule): Omit<RadarSchedule, 'schedule_enabled'> {
  const utc = localToUtcHM(hour, minute)
  return {
    run_hour: utc.hour,
    run_minute: utc.minute,
    weekdays: weekdaysToString(localToUtcWeekdays(days, hour, minute)),
  }
}

export function weekdaysLabel(days: readonly number[]): string {
  if (!days.length) return t('Ежедневно')
  // Checked before the list is made, so five workdays get the short form, while [6, 0] gives "Пн,
  // Вс".
  if (isWorkdays(days)) return t('Пн–Пт')
  const labels = dayLabels()
  return ascending(days)
    .map((day) => labels[day])
    .join(', ')
}

/** The name of the computer's time zone, such as "Europe/Moscow". */
export const timeZone = () => new Intl.DateTimeFormat().resolvedOptions().timeZone

/** "09:05" */
export const clockText = ({ hour, minute }: TimeOfDay) =>
  [hour, minute].map((part) => String(part).padStart(2, '0')).join(':')
