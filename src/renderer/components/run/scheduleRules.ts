import type { ApplyParams, LinkedInSchedule } from '@/lib/SidecarClient'
import { sortedByKey } from '@shared/lib/sortedByKey'
import { isRecord } from '@shared/utils/isRecord'

/** The part of a schedule that the user edits directly. */
type ScheduleTimes = Pick<LinkedInSchedule, 'enabled' | 'time' | 'days'>

export const DEFAULT_SCHEDULE: ScheduleTimes = { enabled: false, time: '10:00', days: [0, 1, 2, 3, 4] }

/** Returns the same text for equal values: keys are sorted at every level. */
export function scheduleFingerprint(value: unknown): string {
  return JSON.stringify(value, (_, member: unknown) => (isRecord(member) ? sortedByKey(member) : member))
}

/** Returns what a save sends: sorted days, and no parameters while the schedule is off. */
export const scheduleSnapshot = ({ enabled, time, days }: ScheduleTimes, params?: ApplyParams | null) =>
  scheduleFingerprint({ enabled, time, days: inOrder(days), params: (enabled && params) || null })

export const inOrder = (days: readonly number[]) => [...new Set(days)].sort()

export const isScheduleTime = (time: unknown): time is string =>
  typeof time === 'string' && /^\d\d:\d\d$/.test(time)

/** Returns the stored times, with defaults for missing or invalid ones. */
export const readScheduleTimes = ({ enabled, time, days }: Partial<LinkedInSchedule>): ScheduleTimes => ({
  enabled: Boolean(enabled),
  time: isScheduleTime(time) ? time : DEFAULT_SCHEDULE.time,
  days: inOrder(Array.isArray(days) ? days : DEFAULT_SCHEDULE.days),
})
