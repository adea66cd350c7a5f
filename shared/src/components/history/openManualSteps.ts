import type { ApplicationRecord } from '@shared/api'
import {
  appliedAtMs,
  type ManualAction,
  manualActionForApplication,
  manualActionReminderKey,
  pendingManualApplicationActions,
} from '@shared/lib/manualApplicationAction'

/** How many open steps the server lists at most. */
export const MANUAL_PENDING_LIMIT = 100

const DONE_KEY = 'zelvora:manual-hh-actions:done'

/** The steps that the user has finished, by reminder key. */
function readDoneSteps(): ReadonlySet<unknown> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(DONE_KEY) ?? '[]')
    return new Set(Array.isArray(stored) ? stored : [])
  } catch {
    return new Set()
  }
}

/**
 * Returns which of the records have an open step. `listed` is what the server has listed, newest first: it knows later
 * attempts that aren't among these records. Without its list (null), and for records older than a full list, the records
 * themselves decide.
 */
export function openManualSteps(
  records: readonly ApplicationRecord[],
  listed: readonly ApplicationRecord[] | null,
): Map<ApplicationRecord, ManualAction> {
  const done = readDoneSteps()
  const pending = new Set(
    pendingManualApplicationActions(records)
      .map(({ item }) => manualActionReminderKey(item))
      .filter((key) => !done.has(key)),
  )
  const listedKeys = new Set(listed?.map(manualActionReminderKey))
  const isFull = listed !== null && listed.length >= MANUAL_PENDING_LIMIT
  const listedSince = listed === null ? Infinity : isFull ? Math.min(...listed.map(appliedAtMs)) : -Infinity

  const steps = new Map<ApplicationRecord, ManualAction>()
  for (const record of records) {
    const key = manualActionReminderKey(record)
    const isOpen = listedKeys.has(key) || (appliedAtMs(record) < listedSince && pending.has(key))
    const step = isOpen && manualActionForApplication(record)
    if (step) steps.set(record, step)
  }
  return steps
}
