import { computed, ref } from 'vue'
import { sortedByKey } from '@shared/lib/sortedByKey'
import { isRecord } from '@shared/utils/isRecord'

/** Returns the same text for equal settings. The order of keys doesn't matter, and a missing value equals null. */
export function serializeSettings(value: unknown): string {
  return JSON.stringify(value ?? null, (_key, item: unknown) =>
    isRecord(item) ? sortedByKey(item) : (item ?? null),
  )
}

/**
 * Tracks whether the user has changed a form. Call `markTouched` before a control changes its value: the first call
 * remembers the values to compare with. Whatever controls fill in by themselves before that doesn't count as a change.
 */
export function useDirtyTracker<T>(payload: () => T) {
  const baseline = ref<string>()
  const dirty = computed(
    () => baseline.value !== undefined && serializeSettings(payload()) !== baseline.value,
  )

  function markTouched(): void {
    baseline.value ??= serializeSettings(payload())
  }

  /** Call it after a save, with the values that were sent. */
  function commit(saved: T = payload()): void {
    baseline.value = serializeSettings(saved)
  }

  /** Changes the saved values, for a control that saves by itself. */
  function amend(change: (saved: T) => T): void {
    const before = savedValues()
    if (before !== undefined) commit(change(before))
  }

  /** The saved values; undefined while nothing is compared with them. */
  function savedValues(): T | undefined {
    return baseline.value === undefined ? undefined : (JSON.parse(baseline.value) as T)
  }

  function reset(): void {
    baseline.value = undefined
  }

  return { dirty, markTouched, commit, amend, saved: savedValues, reset }
}
