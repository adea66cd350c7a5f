import { type MaybeRefOrGetter, onScopeDispose, reactive, readonly, toRefs, toValue, watch } from 'vue'
import { api, type CountPreview, type DescriptionSearchFilters, type SavedFilters } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'

const DEBOUNCE_MS = 800
export const MAX_BUSY_RETRIES = 2
/** Whoever shows it passes it through `t`. */
const FAILED = 'Не удалось посчитать вакансии. Оценка недоступна.'

/** The filters that a search on HH knows. A record, so that the compiler notices a missing one. */
const COUNTED: Record<Exclude<keyof DescriptionSearchFilters, 'min_match_score'>, true> = {
  salary_min: true,
  salary_max: true,
  remote_only: true,
  area_codes: true,
  schedule_types: true,
  work_format: true,
  work_schedule_by_days: true,
  experience: true,
  search_mode: true,
  only_with_salary: true,
  description_keywords: true,
  exclude_keywords: true,
  accept_temporary: true,
  not_from_agency: true,
  exclude_in_description: true,
  industries: true,
}
const HH_FILTER_KEYS = Object.keys(COUNTED) as (keyof typeof COUNTED)[]

interface CountRequest {
  query: string
  filters?: Record<string, unknown>
}

interface VacancyCountPreviewOptions {
  debounceMs?: number
  fetcher?: (request: CountRequest) => Promise<CountPreview>
  /** Nothing is counted while it is false. */
  enabled?: MaybeRefOrGetter<boolean>
}

const NOTHING = { count: null, freshCount: null, culprit: null, error: '' }

function requestOf(query: string, filters: SavedFilters | null | undefined): CountRequest {
  if (!filters) return { query }
  const known = HH_FILTER_KEYS.filter((key) => key in filters)
  return { query, filters: Object.fromEntries(known.map((key) => [key, filters[key]])) }
}

/**
 * How many vacancies the server would find for a query and filters that are being edited. It asks when the typing
 * pauses, and never twice at once: what changes during a request is asked after it.
 */
export function useVacancyCountPreview(
  query: MaybeRefOrGetter<string>,
  filters?: MaybeRefOrGetter<SavedFilters | null | undefined>,
  {
    debounceMs = DEBOUNCE_MS,
    fetcher = api.getVacancyCountPreview,
    enabled = true,
  }: VacancyCountPreviewOptions = {},
) {
  const state = reactive<{
    count: number | null
    freshCount: number | null
    /** What leaves nothing, when `count` is 0 and the server knows it. */
    culprit: NonNullable<CountPreview['culprit']> | null
    error: string
    /** From the moment a count is due until its answer is there. */
    loading: boolean
  }>({ ...NOTHING, loading: false })

  const latest = useLatest()
  let timer: ReturnType<typeof setTimeout> | undefined
  let asking = false
  /** Another count is due when the running request ends. */
  let askAgain = false
  let busyRetries = 0
  let disposed = false

  const isDue = () => !disposed && toValue(enabled) && toValue(query).trim() !== ''

  function schedule(delay: number): void {
    clearTimeout(timer)
    timer = setTimeout(() => void ask(), delay)
  }

  function restart(delay: number): void {
    if (disposed) return
    latest.cancel()
    clearTimeout(timer)
    busyRetries = 0
    const due = isDue()
    askAgain = due && asking
    Object.assign(state, NOTHING, { loading: due })
    if (due) schedule(delay)
  }

  async function ask(): Promise<void> {
    if (!isDue()) return
    if (asking) {
      askAgain = true
      return
    }
    asking = true
    const isCurrent = latest.begin()
    const answer = await fetcher(requestOf(toValue(query).trim(), toValue(filters))).catch(() => null)
    asking = false
    if (isCurrent()) take(answer)
    if (askAgain && !disposed) {
      askAgain = false
      schedule(debounceMs)
    } else state.loading = false
  }

  function take(answer: CountPreview | null): void {
    const { ok, count, fresh_count: fresh, culprit, error } = answer ?? {}
    if (ok && typeof count === 'number') {
      state.count = count
      state.freshCount = typeof fresh === 'number' ? fresh : null
      state.culprit = (count === 0 && culprit) || null
    } else if (error === 'busy' && busyRetries < MAX_BUSY_RETRIES) {
      busyRetries++
      askAgain = true
    } else state.error = FAILED
  }

  function dispose(): void {
    disposed = true
    askAgain = false
    clearTimeout(timer)
    latest.cancel()
    state.loading = false
  }

  watch([() => toValue(query), () => toValue(filters), () => toValue(enabled)], () => restart(debounceMs), {
    deep: true,
    immediate: true,
  })
  onScopeDispose(dispose)

  return reactive({ ...toRefs(readonly(state)), refresh: () => restart(0), dispose })
}
