import { readonly, shallowRef, watch } from 'vue'

/**
 * Keys for the entries of a list that have none of their own: an edit replaces an entry, and a removal moves the later
 * ones up. Call `remove` together with the removal; all else is found out from the length.
 */
export function useEntryKeys(length: () => number) {
  let last = 0
  const keys = shallowRef<readonly number[]>([])

  watch(
    length,
    (now) => {
      if (now !== keys.value.length)
        keys.value = Array.from({ length: now }, (_, at) => keys.value[at] ?? ++last)
    },
    { immediate: true },
  )

  function remove(index: number): void {
    keys.value = keys.value.toSpliced(index, 1)
  }

  return { keys: readonly(keys), remove }
}
