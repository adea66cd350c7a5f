import type { ApplyParams, LinkedInSchedule } from '@/lib/SidecarClient'
import { sortedByKey } from '@shared/lib/sortedByKey'
import { isRecord } from '@shared/utils/isRecord'

/** What the user edits of a schedule. */
export type ScheduleTimes = Pick<LinkedInSchedule, 'enabled' | 'time' | 'days'>

export const DEFAULT_SCHEDULE: ScheduleTimes = { enabled: false, time: '10:00', days: [0, 1, 2, 3, 4] }

/** One text for equal values: the members of every object are in the order of their names. */
export function scheduleFingerprint(value: unknown): string {
  return JSON.stringify(value, (_, member: unknown) => (isRecord(member) ? sortedByKey(member) : member))
}

/** Exactly what is stored: the days in order, and no parameters while the schedule is off. */
export const scheduleSnapshot = ({ enabled, time, days }: ScheduleTimes, params?: ApplyParams | null) =>
  scheduleFingerprint({ enabled, time, days: inOrder(days), params: (enabled && params) || null })

export const inOrder = (days: readonly number[]) => [...new Set(days)].sort()

export const isScheduleTime = (time: unknown): time is string =>
  typeof time === 'string' && /^\d\d:\d\d$/.test(time)

/** The stored times, or the usual ones in place of what can't be read. */
export const readScheduleTimes = ({ enabled, time, days }: Partial<LinkedInSchedule>): ScheduleTimes => ({
  enabled: Boolean(enabled),
  time: isScheduleTime(time) ? time : DEFAULT_SCHEDULE.time,
  days: inOrder(Array.isArray(days) ? days : DEFAULT_SCHEDULE.days),
})
