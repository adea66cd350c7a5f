import { computed, reactive, readonly, ref, watch } from 'vue'
import { useHhSwitch } from '@shared/composables/useHhSwitch'
import { useSavedQueries } from '@shared/composables/useSavedQueries'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { useApplyLiked } from './useApplyLiked'
import { useLikedVacancies } from './useLikedVacancies'
import { useMessageLine } from './useMessageLine'
import { usePresets } from './usePresets'
import { useSettingsSheet } from './useSettingsSheet'
import { useSwipeDecisions } from './useSwipeDecisions'
import { useSwipeSearch } from './useSwipeSearch'
import { useSwipeSettings } from './useSwipeSettings'

/** The state of the swipe feed. The page passes it to its components as `feed`. */
export function useSwipeFeed() {
  const line = useMessageLine()
  const settings = useSwipeSettings()
  const isReady = () => settings.ready
  const search = useSwipeSearch(line, isReady)
  const liked = useLikedVacancies()
  const decisions = useSwipeDecisions(line, search, liked)
  const apply = useApplyLiked(liked, decisions.undo, isReady)
  const queries = useSavedQueries()
  const presets = usePresets(line, search, queries)
  const sheet = useSettingsSheet(settings, search)

  /** The page is opening, and the settings that it needs for a search are still loading. */
  const opening = ref(true)
  watch(
    () => settings.settingsHydrationState,
    () => (opening.value = false),
  )
  watch(() => settings.searchFilters, search.takeNewFilters)

  useHhSwitch(() => {
    // The last like or skip belongs to the old account, so it can't be undone any more.
    decisions.undo.forget()
    // If the settings are open, they show a message of their own.
    if (!sheet.showFilters)
      useToast().info(
        t('Теперь активен другой аккаунт HH: здесь его настройки, запросы и понравившиеся вакансии.'),
      )
  })

  /** All loaded cards are used up, and more are loading. */
  const refilling = computed(() => !search.currentCard && search.paginationState === 'loading')
  const ended = computed(
    () => search.searched && !search.currentCard && !search.loading && search.paginationState !== 'loading',
  )
  /** The action whose button is the most prominent on the page. */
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
    presets,
    sheet,
    refilling,
    next,
  })
}

export type SwipeFeed = ReturnType<typeof useSwipeFeed>
