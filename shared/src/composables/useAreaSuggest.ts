/*
 * Each change of the query restarts a timer, and when it runs out `ask` fetches, parses and
 * publishes the suggestions. Requests may overlap, so an answer or failure counts only while its
 * request is the newest.
 */
import { getCurrentScope, type MaybeRefOrGetter, onScopeDispose, ref, shallowRef, toValue, watch } from 'vue'
import { api } from '@shared/api'
import { type AreaSuggestion, parseSuggestResponse } from '@shared/lib/areas'
import { useLatest } from './useLatest'

interface AreaSuggestOptions {
  debounceMs?: number
  minChars?: number
  fetcher?: (text: string) => Promise<unknown>
}

/** Suggests areas of the HH board for the typed text. It sends a request when the user pauses. */
export function useAreaSuggest(
  query: MaybeRefOrGetter<string>,
  { debounceMs = 300, minChars = 2, fetcher = api.suggestAreas }: AreaSuggestOptions = {},
) {
  const results = shallowRef<readonly AreaSuggestion[]>([])
  const loading = ref(false)
  const error = ref(false)
  const latest = useLatest()
  let timer: ReturnType<typeof setTimeout> | undefined

  async function ask() {
    const text = toValue(query).trim()
    // Begun before the length check, so that shortening the text also discards a request that is
    // still running.
    const isCurrent = latest.begin()
    error.value = false
    // With `minChars` 2, "М " trims to one letter: the old results go and nothing is sent.
    loading.value = text.length >= minChars
    if (!loading.value) {
      results.value = []
      return
    }
    try {
      const answer = await fetcher(text)
      if (!isCurrent()) return
      results.value = parseSuggestResponse(answer)
    } catch {
      if (!isCurrent()) return
      results.value = []
      error.value = true
    }
    loading.value = false
  }

  const stop = watch(
    () => toValue(query),
    () => {
      clearTimeout(timer)
      timer = setTimeout(() => void ask(), debounceMs)
    },
    { immediate: true },
  )

  function dispose() {
    stop()
    clearTimeout(timer)
    latest.cancel()
    loading.value = false
  }
  // Outside a scope, the caller has to call `dispose`.
  if (getCurrentScope()) onScopeDispose(dispose)

  return { results, loading, error, dispose }
}
