import { computed, onMounted, onScopeDispose, reactive, readonly, ref, shallowRef } from 'vue'
import { api, type MarketStats } from '@shared/api'
import { useKeptView } from '@shared/composables/useKeptView'
import { useLoad } from '@shared/composables/useLoad'
import { useSavedQueries } from '@shared/composables/useSavedQueries'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { SOURCE_OPTIONS } from './marketOptions'

/** Several changes of the filters in a row lead to one request. */
const PAUSE_MS = 250

interface Analysis {
  query: string
  /** In the order in which they were chosen. */
  sources: readonly string[]
  days: number
  stats: MarketStats | null
}

const LISTS = [
  'by_month',
  'best_days',
  'source_distribution',
  'experience',
  'schedule',
  'top_skills',
  'top_employers',
] as const satisfies readonly (keyof MarketStats)[]

/** Empty lists may come as null. */
const withLists = (stats: MarketStats): MarketStats => ({
  ...stats,
  ...Object.fromEntries(LISTS.map((list) => [list, (stats[list] as unknown[] | null) ?? []])),
})

/** What the service knows about the vacancies that fit a query. */
export function useMarketAnalysis() {
  const { query, sources, days, isAsked } = useKeptView('market', {
    query: ref(''),
    sources: shallowRef<readonly string[]>(SOURCE_OPTIONS.map(({ value }) => value)),
    days: ref(90),
    /** The user has asked for an analysis of this query, so that changes of the filters repeat it. */
    isAsked: ref(false),
  })
  const saved = useSavedQueries()
  const waiting = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined

  const analysis = useLoad(
    async (): Promise<Analysis> => {
      const asked = { query: query.value.trim(), sources: sources.value, days: days.value }
      const limited = asked.sources.length < SOURCE_OPTIONS.length ? [...asked.sources] : null
      const { error, stats } = await api.getMarketStats(asked.query, limited, asked.days)
      if (error || stats === undefined) throw new Error(error ?? '')
      return { ...asked, stats: stats && withLists(stats) }
    },
    (failure) => failureText(failure, t('Ошибка загрузки')),
    { onDemand: true },
  )

  /** Removes the result, which belongs to another query or other filters. */
  function invalidate(): void {
    clearTimeout(timer)
    waiting.value = false
    analysis.reset()
  }

  function analyze(): void {
    if (!query.value.trim()) return
    invalidate()
    isAsked.value = true
    void analysis.load()
  }

  function type(text: string): void {
    invalidate()
    isAsked.value = false
    query.value = text
  }

  function filtersChanged(): void {
    invalidate()
    if (!isAsked.value || !query.value.trim()) return
    waiting.value = true
    timer = setTimeout(analyze, PAUSE_MS)
  }

  function toggleSource(id: string): void {
    const others = sources.value.filter((source) => source !== id)
    if (others.length === 0) return
    sources.value = others.length < sources.value.length ? others : [...others, id]
    filtersChanged()
  }

  function setPeriod(period: number): void {
    if (period === days.value) return
    days.value = period
    filtersChanged()
  }

  onMounted(() => {
    if (isAsked.value) analyze()
  })
  onScopeDispose(() => clearTimeout(timer))

  return reactive({
    query: readonly(query),
    sources,
    days: readonly(days),
    saved,
    loading: computed(() => waiting.value || analysis.loading),
    error: computed(() => analysis.error),
    /** The latest answer, with what was asked. */
    result: computed(() => analysis.data),
    type,
    toggleSource,
    setPeriod,
    analyze,
    /** For queries that the page offers. */
    analyzeThis: (text: string) => {
      type(text)
      analyze()
    },
  })
}

export type MarketAnalysis = ReturnType<typeof useMarketAnalysis>
