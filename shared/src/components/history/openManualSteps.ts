import type { ApplicationRecord } from '@shared/api'
import {
  appliedAtMs,
  type ManualAction,
  manualActionForApplication,
  manualActionReminderKey,
  pendingManualApplicationActions,
} from '@shared/lib/manualApplicationAction'

/** The server's list of open steps never has more entries than this. */
export const MANUAL_PENDING_LIMIT = 100

const DONE_KEY = 'zelvora:manual-hh-actions:done'

/** Returns the keys of the steps that the user has marked as done on this computer. */
function readDoneSteps(): ReadonlySet<unknown> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(DONE_KEY) ?? '[]')
    return new Set(Array.isArray(stored) ? stored : [])
  } catch {
    return new Set()
  }
}

/**
 * Returns the records for which the user still has to do a step on HH. `listed` is the server's list of open steps, the
 * newest first. It is more reliable than the records, because it takes account of later attempts that aren't among
 * them. The records alone decide if the list is missing (null), or if they are older than a list that has reached its
 * limit.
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
