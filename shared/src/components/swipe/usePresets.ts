import { reactive, readonly, ref } from 'vue'
import type { SavedQuery } from '@shared/api'
import type { SavedQueries } from '@shared/composables/useSavedQueries'
import { t } from '@shared/i18n'
import { apiErrorCode } from '@shared/lib/apiErrors'
import type { MessageLine } from './useMessageLine'
import type { SwipeSearch } from './useSwipeSearch'

export const PRESET_NAME_LENGTH = 30
/** The number of applications for runs that are started from a query saved here. */
const TARGET_VACANCIES = 10

/** Searches with the user's saved queries, and saves the text in the search field as a new one. */
export function usePresets(line: MessageLine, search: SwipeSearch, queries: SavedQueries) {
  const showAddPreset = ref(false)
  const presetName = ref('')
  const savingPreset = ref(false)

  async function addPreset(): Promise<void> {
    const query = search.searchQuery.trim()
    if (!query || savingPreset.value) return
    savingPreset.value = true
    line.clear()
    const name = presetName.value.trim() || query.slice(0, PRESET_NAME_LENGTH)
    try {
      await queries.create({ name, search_query: query, target_vacancies: TARGET_VACANCIES })
      presetName.value = ''
      showAddPreset.value = false
    } catch (failure) {
      if (apiErrorCode(failure) === 'limit_reached') line.say(t('Максимум 5 запросов'), true)
      else line.fail(failure, t('Не удалось сохранить'))
    } finally {
      savingPreset.value = false
    }
  }

  function usePreset({ search_query: query }: SavedQuery): void {
    search.searchQuery = query
    void search.search()
  }

  async function removePreset(id: number): Promise<void> {
    line.clear()
    await queries.remove(id).catch((failure) => line.fail(failure, t('Не удалось удалить пресет')))
  }

  return reactive({
    showAddPreset,
    presetName,
    savingPreset: readonly(savingPreset),
    addPreset,
    usePreset,
    removePreset,
  })
}
