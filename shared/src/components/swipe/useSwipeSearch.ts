import { computed, reactive, readonly, ref, shallowRef } from 'vue'
import { api, type SwipeSearchAnswer, type SwipeVacancy, type VacancyId } from '@shared/api'
import { useKeptView } from '@shared/composables/useKeptView'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import type { MessageLine } from './useMessageLine'

/** So many pages in a row are asked for unasked while they bring nothing new. */
const MAX_EMPTY_AUTO_PAGES = 3
/** The next page is asked for when no more cards than this are left. */
const REFILL_AT = 3

/**
 * `exhausted`: there are no more pages. `stalled`: there are, but the last ones brought nothing new, and the user decides
 * whether to go on.
 */
type PaginationState = 'idle' | 'loading' | 'error' | 'stalled' | 'exhausted'

/** The search on HH, and the deck of cards that it fills page by page. */
export function useSwipeSearch(line: MessageLine, isReady: () => boolean) {
  const { searchQuery } = useKeptView('swipe-search', { searchQuery: ref('') })
  const submittedQuery = ref('')
  const items = shallowRef<readonly SwipeVacancy[]>([])
  const paginationState = ref<PaginationState>('idle')
  const searched = ref(false)
  const loading = ref(false)
  /** Why the first page couldn't be loaded. */
  const searchError = ref('')
  const searchGeneration = ref(0)
  const seenVacancyIds = new Set<VacancyId>()
  const hadCards = ref(false)
  /** The last page that was taken in; -1 before the first. */
  let page = -1
  let nextPage = 1
  /** The filters have changed: what they find begins with the first page again. */
  let isOutdated = false
  let emptyAutoPages = 0

  const isCurrentSearch = (generation: number, query: string) =>
    generation === searchGeneration.value && query === submittedQuery.value

  async function search(): Promise<void> {
    const query = searchQuery.value.trim()
    if (!isReady() || !query || loading.value) return
    const generation = ++searchGeneration.value
    loading.value = true
    line.clear()
    searchError.value = ''
    submittedQuery.value = query
    page = -1
    isOutdated = false
    paginationState.value = 'idle'
    seenVacancyIds.clear()
    hadCards.value = false
    items.value = []
    searched.value = true
    try {
      const answer = await api.searchVacancies(query, 0)
      if (!isCurrentSearch(generation, query)) return
      if (isRefused(answer)) {
        searchError.value = t('Не удалось найти вакансии. Попробуй другой запрос.')
        return
      }
      emptyAutoPages = 0
      takePage(answer, 0)
    } catch (failure) {
      if (isCurrentSearch(generation, query)) searchError.value = failureText(failure, t('Ошибка поиска'))
    } finally {
      if (isCurrentSearch(generation, query)) loading.value = false
    }
  }

  async function loadMore(): Promise<void> {
    if (page < 0 || !submittedQuery.value || ['loading', 'exhausted'].includes(paginationState.value)) return
    const generation = searchGeneration.value
    const query = submittedQuery.value
    const committedPage = page
    const requestedPage = isOutdated ? 0 : nextPage
    isOutdated = false
    const isCurrent = () => isCurrentSearch(generation, query) && page === committedPage
    paginationState.value = 'loading'
    try {
      const answer = await api.searchVacancies(query, requestedPage)
      if (!isCurrent()) return
      if (isRefused(answer)) paginationState.value = 'error'
      else takePage(answer, requestedPage)
    } catch {
      if (isCurrent()) paginationState.value = 'error'
    }
  }

  function takePage(answer: SwipeSearchAnswer, requestedPage: number): void {
    const received = answer.items ?? []
    const fresh = uniqueVacancies(received)
    page = requestedPage
    items.value = [...items.value, ...fresh]
    if (fresh.length > 0) hadCards.value = true
    const hasMore = applyFeedCursor(answer, received.length, requestedPage)
    settlePage(hasMore || isOutdated, fresh.length)
  }

  /** Returns whether there are more pages. */
  function applyFeedCursor(answer: SwipeSearchAnswer, received: number, requestedPage: number): boolean {
    const { next_page: next, has_more: hasMore } = answer
    nextPage = typeof next === 'number' && next > requestedPage ? next : requestedPage + 1
    return typeof hasMore === 'boolean' ? hasMore : received > 0
  }

  /** Leaves out what this search has already shown: pages overlap when new vacancies appear. */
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

  /** Removes a card that was decided on, and asks for more cards in time. */
  function drop(id: VacancyId): void {
    items.value = items.value.filter((card) => card.id !== id)
    refill()
  }

  /** For changed filters: the cards stay, and the next ones are those that fit now. */
  function takeNewFilters(): void {
    isOutdated = true
    emptyAutoPages = 0
    if (paginationState.value !== 'loading') paginationState.value = 'idle'
    refill()
  }

  return reactive({
    searchQuery,
    submittedQuery: readonly(submittedQuery),
    items,
    currentCard: computed(() => items.value[0]),
    paginationState: readonly(paginationState),
    /** Stays true once the user has searched. */
    searched: readonly(searched),
    /** The present search has found something. */
    hadCards: readonly(hadCards),
    /** The first page of a search is awaited. */
    loading: readonly(loading),
    searchError: readonly(searchError),
    searchGeneration: readonly(searchGeneration),
    /** Null while it isn't known. */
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

const isRefused = ({ error, items }: SwipeSearchAnswer) => Boolean(error) || !Array.isArray(items)
