import { readonly, shallowRef, watch } from 'vue'

/**
 * Returns `key`s for a `v-for` over entries that have no id. Neither the entries nor their indexes can serve as keys:
 * an edit replaces the entry, and a removal changes the indexes. Call `remove` whenever an entry is removed. New
 * entries are noticed by the length of the list.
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
