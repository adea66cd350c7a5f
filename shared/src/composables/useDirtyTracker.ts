import { computed, ref } from 'vue'
import { sortedByKey } from '@shared/lib/sortedByKey'
import { isRecord } from '@shared/utils/isRecord'

/** One text for equal settings: the order of keys doesn't count, and a missing value equals null. */
export function serializeSettings(value: unknown): string {
  return JSON.stringify(value ?? null, (_key, item: unknown) =>
    isRecord(item) ? sortedByKey(item) : (item ?? null),
  )
}

/**
 * Tells whether a form differs from its state before the user's first touch. Call `markTouched` before a
 * control changes its value; what controls fill in by themselves until then is no change of the user's.
 */
export function useDirtyTracker<T>(payload: () => T) {
  const baseline = ref<string>()
  const dirty = computed(
    () => baseline.value !== undefined && serializeSettings(payload()) !== baseline.value,
  )

  function markTouched(): void {
    baseline.value ??= serializeSettings(payload())
  }

  /** Call it when `saved` is what the server holds now. */
  function commit(saved: T = payload()): void {
    baseline.value = serializeSettings(saved)
  }

  /** Changes what counts as saved, if anything does yet: for values that were saved on their own. */
  function amend(change: (saved: T) => T): void {
    if (baseline.value !== undefined) commit(change(JSON.parse(baseline.value) as T))
  }

  function reset(): void {
    baseline.value = undefined
  }

  return { dirty, markTouched, commit, amend, reset }
}
