import { computed, onMounted, reactive, shallowReactive } from 'vue'
import { api, ApiError } from '@shared/api'
import { t } from '@shared/i18n'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { requireHhAccount } from '@shared/lib/requireHhAccount'
import { useLoad } from './useLoad'

type NewQuery = Parameters<typeof api.createSavedQuery>[0]

/**
 * The search queries that the user has saved for the active HH account, at most five. They load when the page opens.
 * `create` and `remove` reject only if the server doesn't hold the change: after a lost answer they read the list.
 */
export function useSavedQueries() {
  const list = useLoad(
    () => api.getSavedQueries(),
    () => t('Не удалось загрузить сохранённые запросы'),
    { perHhAccount: true },
  )
  onMounted(list.load)

  /** Those that are being deleted are hidden, so that a refused one is back in its place. */
  const removing = shallowReactive(new Set<number>())
  const items = computed(() => (list.data ?? []).filter(({ id }) => !removing.has(id)))
  /** A query was sent, and neither the answer nor the list came. */
  let isUnsure = false

  async function create(query: NewQuery): Promise<void> {
    await requireHhAccount()
    if (isUnsure && (await isHeld(query))) return
    try {
      await api.createSavedQuery(query)
      await list.refresh()
    } catch (failure) {
      isUnsure = isAnswerLost(failure)
      if (!isUnsure || !(await isHeld(query))) throw failure
    }
  }

  async function isHeld({ name, search_query }: NewQuery): Promise<boolean> {
    if (!(await list.refresh())) return false
    isUnsure = false
    return items.value.some((one) => one.name === name && one.search_query === search_query)
  }

  async function remove(id: number): Promise<void> {
    if (removing.has(id)) return
    removing.add(id)
    try {
      await api.deleteSavedQuery(id).catch(async (failure) => {
        const isGone = failure instanceof ApiError && failure.status === 404
        if (!isGone && !(isAnswerLost(failure) && (await isDeleted(id)))) throw failure
      })
      list.update((all) => all.filter((one) => one.id !== id))
    } finally {
      removing.delete(id)
    }
  }

  const isDeleted = async (id: number) => (await list.refresh()) && !list.data?.some((one) => one.id === id)

  return reactive({
    items,
    loading: computed(() => list.loading),
    error: computed(() => list.error),
    load: list.load,
    refresh: list.refresh,
    create,
    remove,
  })
}

export type SavedQueries = ReturnType<typeof useSavedQueries>
