import { computed, reactive, readonly, ref, shallowRef, watch } from 'vue'
import { type LocationQueryRaw, useRoute, useRouter } from 'vue-router'
import type { HistorySlice } from '@shared/api'
import { normalizePlatformFilter, normalizeStatusFilter } from '@shared/lib/applicationFilters'
import { readApplicationHistoryContext, SLICE_KEYS } from '@shared/lib/applicationHistoryContext'

export const MAX_SEARCH_LENGTH = 200

const searchOf = (value: unknown) =>
  typeof value === 'string' ? value.trim().slice(0, MAX_SEARCH_LENGTH) : ''

/**
 * The filters of the history. They are kept in the page's address, so that "Back" returns to the former ones and other
 * pages can link to a filtered history. A "slice" is what the link of a counter on another page adds: the period, the
 * moment and the HH account that were counted.
 */
export function useHistoryFilters() {
  const route = useRoute()
  const router = useRouter()
  const { path } = route
  const query = shallowRef(route.query)
  // When the user leaves, `route` changes to the next page before this one is unmounted. Ignore the query of that page.
  watch(
    () => route.query,
    (next) => {
      if (route.path === path) query.value = next
    },
    { flush: 'sync' },
  )

  const status = computed(() => normalizeStatusFilter(query.value.status))
  const platform = computed(() => normalizePlatformFilter(query.value.platform))
  const search = computed(() => searchOf(query.value.q))
  const slice = computed(() => readApplicationHistoryContext(query.value))
  const typed = ref(search.value)
  watch(search, (applied) => (typed.value = applied))

  const go = (changes: LocationQueryRaw) => router.push({ path, query: { ...query.value, ...changes } })

  function applySearch(): void {
    const text = typed.value.trim()
    // The text hasn't changed, so the address won't either. A new object reloads the list.
    if (text === search.value) query.value = { ...query.value }
    else void go({ q: text || undefined })
  }

  return reactive({
    /** The query of the address. The list reloads whenever this is another object. */
    query,
    status,
    platform,
    search,
    slice: computed(() => slice.value.context),
    sliceInvalid: computed(() => slice.value.invalid),
    hasSlice: computed(() => slice.value.invalid || Object.keys(slice.value.context).length > 0),
    /** The text in the search field. */
    typed: readonly(typed),
    type: (text: string) => (typed.value = text),
    chooseStatus: (value: string | undefined) => go({ status: value }),
    choosePlatform: (value: string | undefined) => go({ platform: value }),
    applySearch,
    clearSearch: () => {
      typed.value = ''
      return go({ q: undefined })
    },
    clearSlice: () => go(Object.fromEntries(SLICE_KEYS.map((key) => [key, undefined]))),
    /**
     * Adds the moment and the account to a slice that has only a period, so that a reload shows the same applications.
     */
    pinSlice: ({ as_of, session_id, owner_id }: HistorySlice) =>
      router.replace({ path, query: { ...query.value, as_of, session_id, owner_id } }),
  })
}

export type HistoryFilters = ReturnType<typeof useHistoryFilters>
