import { computed, onMounted, reactive, readonly, ref } from 'vue'
import { useApplyLiked } from './useApplyLiked'
import { useLikedVacancies } from './useLikedVacancies'
import { useMessageLine } from './useMessageLine'
import { useSavedQueries } from './useSavedQueries'
import { useSettingsSheet } from './useSettingsSheet'
import { useSwipeDecisions } from './useSwipeDecisions'
import { useSwipeSearch } from './useSwipeSearch'
import { useSwipeSettings } from './useSwipeSettings'

/** The state of the swipe feed, one composable for each duty. The page's parts get all of it as `feed`. */
export function useSwipeFeed() {
  const line = useMessageLine()
  const settings = useSwipeSettings()
  const isReady = () => settings.ready
  const search = useSwipeSearch(line, isReady)
  const liked = useLikedVacancies()
  const decisions = useSwipeDecisions(line, search, liked)
  const apply = useApplyLiked(liked, decisions.undo, isReady)
  const queries = useSavedQueries(line, search)
  const sheet = useSettingsSheet(settings, search)

  const opening = ref(true)
  onMounted(async () => {
    await Promise.allSettled([settings.loadSettings(), liked.load(), queries.load()])
    opening.value = false
  })

  /** More cards are on their way, and none is left. */
  const refilling = computed(() => !search.currentCard && search.paginationState === 'loading')
  const ended = computed(
    () => search.searched && !search.currentCard && !search.loading && search.paginationState !== 'loading',
  )
  /** What brings the user on from here: the one filled button of the page. */
  const next = computed(() => {
    if (search.currentCard || refilling.value) return 'like'
    return ended.value && !search.searchError && liked.items.length > 0 ? 'apply' : 'search'
  })

  return reactive({
    opening: readonly(opening),
    line,
    settings,
    search,
    liked,
    decisions,
    apply,
    queries,
    sheet,
    refilling,
    next,
  })
}

export type SwipeFeed = ReturnType<typeof useSwipeFeed>
