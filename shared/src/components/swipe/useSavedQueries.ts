import { reactive, readonly, ref, shallowRef } from 'vue'
import { api, type SavedQuery } from '@shared/api'
import { t } from '@shared/i18n'
import { apiErrorCode } from '@shared/lib/apiErrors'
import type { MessageLine } from './useMessageLine'
import type { SwipeSearch } from './useSwipeSearch'

export const PRESET_NAME_LENGTH = 30
/** How many applications a run of the query aims at. */
const TARGET_VACANCIES = 10

/** Search queries that the user keeps under a name, at most five. */
export function useSavedQueries(line: MessageLine, search: SwipeSearch) {
  const savedQueries = shallowRef<readonly SavedQuery[]>([])
  const showAddPreset = ref(false)
  const presetName = ref('')
  const savingPreset = ref(false)
  const removing = reactive(new Set<number>())

  async function load(): Promise<void> {
    savedQueries.value = await api.getSavedQueries()
  }

  function usePreset({ search_query: query }: SavedQuery): void {
    search.searchQuery = query
    void search.search()
  }

  async function addPreset(): Promise<void> {
    const query = search.searchQuery.trim()
    if (!query || savingPreset.value) return
    savingPreset.value = true
    line.clear()
    const name = presetName.value.trim() || query.slice(0, PRESET_NAME_LENGTH)
    try {
      await api.createSavedQuery({ name, search_query: query, target_vacancies: TARGET_VACANCIES })
      presetName.value = ''
      showAddPreset.value = false
      // It is saved, whether or not the list can be read now.
      await load().catch(() => {})
    } catch (failure) {
      if (apiErrorCode(failure) === 'limit_reached') line.say(t('Максимум 5 запросов'), true)
      else line.fail(failure, t('Не удалось сохранить'))
    } finally {
      savingPreset.value = false
    }
  }

  async function removePreset(id: number): Promise<void> {
    if (removing.has(id)) return
    removing.add(id)
    try {
      await api.deleteSavedQuery(id)
      savedQueries.value = savedQueries.value.filter((query) => query.id !== id)
    } catch (failure) {
      line.fail(failure, t('Не удалось удалить пресет'))
    } finally {
      removing.delete(id)
    }
  }

  return reactive({
    savedQueries,
    showAddPreset,
    presetName,
    savingPreset: readonly(savingPreset),
    isRemoving: (id: number) => removing.has(id),
    load,
    usePreset,
    addPreset,
    removePreset,
  })
}
