import { computed, reactive, readonly, ref, shallowRef } from 'vue'
import { api, type SwipeSearchAnswer, type SwipeVacancy, type VacancyId } from '@shared/api'
import { useKeptView } from '@shared/composables/useKeptView'
import { useLatest } from '@shared/composables/useLatest'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { decodeEntities } from '@shared/utils/textOfHtml'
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
  /** Of the search, or of its next page: there is one at a time. */
  const requests = useLatest()
  const seenVacancyIds = new Set<VacancyId>()
  const hadCards = ref(false)
  let nextPage = 0
  let emptyAutoPages = 0

  async function search(): Promise<void> {
    const query = searchQuery.value.trim()
    if (!isReady() || !query || loading.value) return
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
    paginationState.value = 'idle'
    emptyAutoPages = 0
    let answer: SwipeSearchAnswer | undefined
    let reason = t('Не удалось найти вакансии. Попробуй другой запрос.')
    try {
      answer = await api.searchVacancies(submittedQuery.value, 0)
    } catch (failure) {
      reason = failureText(failure, t('Ошибка поиска'))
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
    paginationState.value = 'loading'
    try {
      const answer = await api.searchVacancies(submittedQuery.value, requestedPage)
      if (!isCurrent()) return
      if (isRefused(answer)) paginationState.value = 'error'
      else takePage(answer, requestedPage)
    } catch {
      if (isCurrent()) paginationState.value = 'error'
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

  /** The server searches with other filters now. The current card stays, and what comes next is what fits now. */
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

const isRefused = ({ error, items }: SwipeSearchAnswer) => Boolean(error) || items === undefined

/** Titles and names come with HTML entities now and then. */
const asText = (vacancy: SwipeVacancy): SwipeVacancy => ({
  ...vacancy,
  title: decodeEntities(vacancy.title),
  employer: decodeEntities(vacancy.employer),
})
