import { reactive, readonly, ref } from 'vue'
import { useSafeNavigate } from '@shared/composables/useSafeNavigate'
import type { SwipeSearch } from './useSwipeSearch'
import type { SwipeSettings } from './useSwipeSettings'

/** Opens and closes the settings. Closing them saves them. */
export function useSettingsSheet(settings: SwipeSettings, search: SwipeSearch) {
  const navigate = useSafeNavigate()
  const showFilters = ref(false)
  /** Opened because the filters left nothing: after a change the search runs again. */
  let relaxFromEmpty = false

  function openFilters(fromEmpty = false): void {
    relaxFromEmpty = fromEmpty
    showFilters.value = true
  }

  function close(): void {
    showFilters.value = false
    settings.endEditing()
  }

  async function saveAndCloseFilters(): Promise<void> {
    const { dirty } = settings
    if (!(await settings.saveFilters())) return
    close()
    if (!dirty || !search.submittedQuery) return
    if (!relaxFromEmpty) return search.takeNewFilters()
    relaxFromEmpty = false
    search.searchQuery = search.submittedQuery
    await search.search()
  }

  function closeFiltersWithoutSaving(): void {
    settings.discard()
    close()
  }

  /** The user has pressed Escape, the close button or the page beside the sheet. */
  function closeFilterSheet(): void {
    if (settings.ready) void saveAndCloseFilters()
    else closeFiltersWithoutSaving()
  }

  async function navigateFromSheet(path: string): Promise<void> {
    if (settings.ready && !(await settings.saveFilters())) return
    close()
    navigate(path)
  }

  return reactive({
    showFilters: readonly(showFilters),
    openFilters,
    saveAndCloseFilters,
    closeFiltersWithoutSaving,
    closeFilterSheet,
    navigateFromSheet,
  })
}
