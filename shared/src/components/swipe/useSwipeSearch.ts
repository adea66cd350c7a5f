import { computed, reactive, readonly, ref, shallowRef } from 'vue'
import {
  api,
  type SwipeSearchAnswer,
  type SwipeVacancy,
  type VacancyId,
  wasAnswered,
  wasNeverSent,
} from '@shared/api'
import { useKeptView } from '@shared/composables/useKeptView'
import { useLatest } from '@shared/composables/useLatest'
import { useReconnect } from '@shared/composables/useReconnect'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { decodeEntities } from '@shared/utils/textOfHtml'
import type { MessageLine } from './useMessageLine'

/** After that many pages without a new vacancy, the user decides whether to search on. */
const MAX_EMPTY_AUTO_PAGES = 3
/** The next page is loaded when only that many cards are left. */
const REFILL_AT = 3

/**
 * `exhausted`: there are no more pages. `stalled`: there are, but the last ones had no new vacancy, and the user
 * decides whether to search on.
 */
type PaginationState = 'idle' | 'loading' | 'error' | 'stalled' | 'exhausted'

/** Searches for vacancies on HH and keeps the cards that the user has not decided about yet. */
export function useSwipeSearch(line: MessageLine, isReady: () => boolean) {
  const { searchQuery } = useKeptView('swipe-search', { searchQuery: ref('') })
  const submittedQuery = ref('')
  const items = shallowRef<readonly SwipeVacancy[]>([])
  const paginationState = ref<PaginationState>('idle')
  const searched = ref(false)
  const loading = ref(false)
  /** The error message if the first page could not be loaded. */
  const searchError = ref('')
  const searchGeneration = ref(0)
  /** One request at a time: for a new search, or for its next page. */
  const requests = useLatest()
  const seenVacancyIds = new Set<VacancyId>()
  const hadCards = ref(false)
  let nextPage = 0
  let emptyAutoPages = 0
  /** Why the last request failed; null if it didn't. */
  let lastFailure: unknown = null
  /** The page has sent it by itself, after a failure. A search by the user takes its place. */
  let isRepeated = false

  async function search(): Promise<void> {
    const query = searchQuery.value.trim()
    if (!isReady() || !query || (loading.value && !isRepeated)) return
    searchGeneration.value++
    line.clear()
    submittedQuery.value = query
    seenVacancyIds.clear()
    hadCards.value = false
    items.value = []
    searched.value = true
    await loadFirst()
  }

  async function loadFirst(): Promise<void> {
    const isCurrent = requests.begin()
    loading.value = true
    searchError.value = ''
    lastFailure = null
    isRepeated = false
    paginationState.value = 'idle'
    emptyAutoPages = 0
    let answer: SwipeSearchAnswer | undefined
    let reason = t('Не удалось найти вакансии. Попробуй другой запрос.')
    try {
      answer = await api.searchVacancies(submittedQuery.value, 0)
    } catch (failure) {
      reason = failureText(failure, t('Ошибка поиска'))
      lastFailure = failure
    }
    if (!isCurrent()) return
    loading.value = false
    if (answer && !isRefused(answer)) takePage(answer, 0)
    else searchError.value = reason
  }

  async function loadMore(): Promise<void> {
    if (loading.value || searchError.value || ['loading', 'exhausted'].includes(paginationState.value)) return
    const isCurrent = requests.begin()
    const requestedPage = nextPage
    lastFailure = null
    isRepeated = false
    paginationState.value = 'loading'
    try {
      const answer = await api.searchVacancies(submittedQuery.value, requestedPage)
      if (!isCurrent()) return
      if (isRefused(answer)) paginationState.value = 'error'
      else takePage(answer, requestedPage)
    } catch (failure) {
      if (!isCurrent()) return
      paginationState.value = 'error'
      lastFailure = failure
    }
  }

  function takePage(answer: SwipeSearchAnswer, requestedPage: number): void {
    const received = (answer.items ?? []).map(asText)
    const fresh = uniqueVacancies(received)
    items.value = [...items.value, ...fresh]
    if (fresh.length > 0) hadCards.value = true
    const hasMore = applyFeedCursor(answer, received.length, requestedPage)
    settlePage(hasMore, fresh.length)
  }

  /** Remembers which page comes next. Returns false if there is none. */
  function applyFeedCursor(answer: SwipeSearchAnswer, received: number, requestedPage: number): boolean {
    const { next_page: next, has_more: hasMore } = answer
    nextPage = typeof next === 'number' && next > requestedPage ? next : requestedPage + 1
    return typeof hasMore === 'boolean' ? hasMore : received > 0
  }

  /** Removes vacancies that this search has already shown. Pages overlap when new vacancies appear on HH. */
  function uniqueVacancies(candidates: readonly SwipeVacancy[]): SwipeVacancy[] {
    return candidates.filter(({ id }) => {
      const isNew = !seenVacancyIds.has(id)
      seenVacancyIds.add(id)
      return isNew
    })
  }

  function settlePage(hasMore: boolean, freshCount: number): void {
    if (!hasMore) {
      paginationState.value = 'exhausted'
      return
    }
    if (freshCount > 0) emptyAutoPages = 0
    if (items.value.length === 0 && emptyAutoPages >= MAX_EMPTY_AUTO_PAGES) {
      paginationState.value = 'stalled'
      return
    }
    paginationState.value = 'idle'
    if (items.value.length > 0) return
    emptyAutoPages++
    void loadMore()
  }

  function searchFurther(): void {
    emptyAutoPages = 0
    void loadMore()
  }

  function refill(): void {
    if (items.value.length <= REFILL_AT) void loadMore()
  }

  /** Removes a card after the user's decision, and loads more cards when few are left. */
  function drop(id: VacancyId): void {
    items.value = items.value.filter((card) => card.id !== id)
    refill()
  }

  /**
   * Call it when the filters have changed. The current card stays, and the others are replaced by vacancies that fit
   * the new filters.
   */
  function takeNewFilters(): void {
    if (!submittedQuery.value) return
    const [current, ...unseen] = items.value
    for (const { id } of unseen) seenVacancyIds.delete(id)
    if (!current) return void loadFirst()
    items.value = [current]
    nextPage = 0
    emptyAutoPages = 0
    paginationState.value = 'idle'
    void loadMore()
  }

  useReconnect(async (isBack) => {
    // What the server itself couldn't do, it may do after an outage.
    const isFinal = isRepeated || wasAnswered(lastFailure)
    if (!isUnanswered(lastFailure) || (isFinal && !isBack)) return
    const isNextPage = paginationState.value === 'error'
    if (!isNextPage && !searchError.value) return
    const loaded = isNextPage ? loadMore() : loadFirst()
    isRepeated = true
    await loaded
  })

  return reactive({
    searchQuery,
    submittedQuery: readonly(submittedQuery),
    items,
    currentCard: computed(() => items.value[0]),
    paginationState: readonly(paginationState),
    /** The user has searched at least once since the page opened. */
    searched: readonly(searched),
    /** The current search has found at least one vacancy. */
    hadCards: readonly(hadCards),
    /** The first page of a search is loading. */
    loading: readonly(loading),
    searchError: readonly(searchError),
    searchGeneration: readonly(searchGeneration),
    /** The number of cards; null until it is known. */
    searchResultCount: computed(() => {
      if (!searched.value || (items.value.length === 0 && paginationState.value === 'loading')) return null
      return items.value.length
    }),
    search,
    loadMore,
    searchFurther,
    drop,
    takeNewFilters,
  })
}

export type SwipeSearch = ReturnType<typeof useSwipeSearch>

const isUnanswered = (failure: unknown) => isAnswerLost(failure) || wasNeverSent(failure)

const isRefused = ({ error, items }: SwipeSearchAnswer) => Boolean(error) || items === undefined

/** The server sometimes sends texts with HTML entities such as `&amp;`. */
const asText = (vacancy: SwipeVacancy): SwipeVacancy => ({
  ...vacancy,
  title: decodeEntities(vacancy.title),
  employer: decodeEntities(vacancy.employer),
  salary: vacancy.salary && decodeEntities(vacancy.salary),
  area: vacancy.area && decodeEntities(vacancy.area),
})
