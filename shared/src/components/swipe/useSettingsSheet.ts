import { reactive, readonly, ref, toRef } from 'vue'
import { useSafeNavigate } from '@shared/composables/useSafeNavigate'
import { useUnsavedWork } from '@shared/composables/useUnsavedWork'
import type { SwipeSearch } from './useSwipeSearch'
import type { SwipeSettings } from './useSwipeSettings'

/**
 * Opens and closes the sheet with the settings. They are saved when the sheet closes and when the user leaves the page.
 */
export function useSettingsSheet(settings: SwipeSettings, search: SwipeSearch) {
  const navigate = useSafeNavigate()
  const showFilters = ref(false)
  /** The filters before the user relaxes them for a search that has found too little. Otherwise null. */
  let narrowFilters: string | null = null

  function show(open: boolean, isRelaxing = false): void {
    // That search is repeated with the new filters, so the search field shows its query, not what was typed since.
    if (narrowFilters !== null && narrowFilters !== settings.searchFilters)
      search.searchQuery = search.submittedQuery
    narrowFilters = isRelaxing ? settings.searchFilters : null
    showFilters.value = open
    settings.startAfresh()
    if (!open) settings.dropEmptyLetter()
  }

  async function saveAndCloseFilters(): Promise<boolean> {
    const isSaved = await settings.saveFilters()
    if (isSaved) show(false)
    return isSaved
  }

  function closeFiltersWithoutSaving(): void {
    settings.discard()
    show(false)
  }

  /** Call it when the user closes the sheet with Escape, the close button or a click beside it. */
  function closeFilterSheet(): void {
    if (settings.ready) void saveAndCloseFilters()
    else closeFiltersWithoutSaving()
  }

  async function navigateFromSheet(path: string): Promise<void> {
    if (!settings.ready) closeFiltersWithoutSaving()
    else if (!(await saveAndCloseFilters())) return
    navigate(path)
  }

  useUnsavedWork({
    name: () => `swipe:${settings.account}`,
    dirty: toRef(settings, 'edited'),
    losable: toRef(settings, 'dirty'),
    saving: toRef(settings, 'savingFilters'),
    // No question is needed: if the save fails, the sheet stays open and offers to close it without saving.
    prompt: ref(false),
    mayLeave: saveAndCloseFilters,
    ready: () => settings.ready,
    take: () => settings.form,
    saved: settings.savedForm,
    bringBack(typed) {
      settings.edit(typed)
      show(true)
    },
  })

  return reactive({
    showFilters: readonly(showFilters),
    openFilters: () => show(true),
    relaxFilters: () => show(true, true),
    saveAndCloseFilters,
    closeFiltersWithoutSaving,
    closeFilterSheet,
    navigateFromSheet,
  })
}
