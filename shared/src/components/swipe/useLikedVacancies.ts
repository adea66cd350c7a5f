import { computed, onMounted, reactive, shallowReactive } from 'vue'
import { api, type SwipeLike, type SwipeVacancy, type VacancyId } from '@shared/api'
import { useLoad } from '@shared/composables/useLoad'
import { t } from '@shared/i18n'
import { isAnswerLost } from '@shared/lib/isAnswerLost'

const has = (list: readonly SwipeLike[], id: VacancyId) => list.some((like) => like.vacancy_id === id)

/** The vacancies that the user liked in the swipe feed and hasn't applied to yet, the oldest first. */
export function useLikedVacancies() {
  const list = useLoad(
    () => api.getLikedVacancies(),
    () => t('Не удалось загрузить понравившиеся вакансии'),
    { perHhAccount: true },
  )
  onMounted(list.load)
  /** Those that are being removed are hidden, so that a refused one is back in its place. */
  const removing = shallowReactive(new Set<VacancyId>())

  /** After a request whose answer was lost. Returns undefined when the server can't be asked. */
  async function isHeld(id: VacancyId): Promise<boolean | undefined> {
    const now = await api.getLikedVacancies().catch(() => undefined)
    return now && has(now, id)
  }

  /** Throws when the server hasn't taken the like. */
  async function like({ id, title, url, employer, salary = null }: SwipeVacancy): Promise<void> {
    try {
      await api.likeVacancy(id, { title, url, employer, salary })
    } catch (failure) {
      if (!isAnswerLost(failure) || !(await isHeld(id))) throw failure
    }
    // After a failed load, the server tells what else there is.
    if (!list.data) return void list.refresh()
    const added: SwipeLike = {
      id: 0,
      vacancy_id: id,
      vacancy_title: title,
      vacancy_url: url,
      employer,
      salary,
      added_at: new Date().toISOString(),
      status: 'pending',
    }
    list.update((all) => (has(all, id) ? all : [...all, added]))
  }

  /** Removes it at once. When the server hasn't, it comes back to its place, and this throws. */
  async function remove(id: VacancyId): Promise<void> {
    removing.add(id)
    try {
      await api.unlikeVacancy(id).catch(async (failure) => {
        if (!isAnswerLost(failure) || (await isHeld(id)) !== false) throw failure
      })
      drop([id])
    } finally {
      removing.delete(id)
    }
  }

  /** Removes what the server no longer holds. */
  function drop(ids: readonly VacancyId[]): void {
    list.update((all) => all.filter((like) => !ids.includes(like.vacancy_id)))
  }

  return reactive({
    items: computed(() => (list.data ?? []).filter((like) => !removing.has(like.vacancy_id))),
    error: computed(() => list.error),
    load: list.load,
    refresh: list.refresh,
    like,
    remove,
    drop,
  })
}

export type LikedVacancies = ReturnType<typeof useLikedVacancies>
