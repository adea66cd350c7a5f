import { reactive, readonly, ref, shallowRef } from 'vue'
import { api, type SavedQuery } from '@shared/api'
import { t } from '@shared/i18n'
import { accepted } from '@shared/lib/accepted'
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
    savedQueries.value = (await api.getSavedQueries()).items ?? []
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
      const answer = await api.createSavedQuery({
        name,
        search_query: query,
        target_vacancies: TARGET_VACANCIES,
      })
      if (answer.ok === false) {
        const isFull = answer.error === 'limit_reached'
        line.say(isFull ? t('Максимум 5 запросов') : t('Не удалось сохранить'), true)
        return
      }
      presetName.value = ''
      showAddPreset.value = false
      // It is saved, whether or not the list can be read now.
      await load().catch(() => {})
    } catch (failure) {
      line.fail(failure, t('Ошибка'))
    } finally {
      savingPreset.value = false
    }
  }

  async function removePreset(id: number): Promise<void> {
    if (removing.has(id)) return
    removing.add(id)
    const fallback = t('Не удалось удалить пресет')
    try {
      await accepted(api.deleteSavedQuery(id), fallback)
      savedQueries.value = savedQueries.value.filter((query) => query.id !== id)
    } catch (failure) {
      line.fail(failure, fallback)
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
