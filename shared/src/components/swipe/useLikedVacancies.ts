import { computed, onMounted, reactive, shallowReactive } from 'vue'
import { api, type SwipeLike, type SwipeVacancy, type VacancyId } from '@shared/api'
import { useLoad } from '@shared/composables/useLoad'
import { t } from '@shared/i18n'
import { isAnswerLost } from '@shared/lib/isAnswerLost'

const has = (list: readonly SwipeLike[], id: VacancyId) => list.some((like) => like.vacancy_id === id)

/** The vacancies that the user has liked in the swipe feed and not applied to yet, the oldest first. */
export function useLikedVacancies() {
  const list = useLoad(
    () => api.getLikedVacancies(),
    () => t('Не удалось загрузить понравившиеся вакансии'),
    { perHhAccount: true },
  )
  onMounted(list.load)
  /** Vacancies that are being removed are only hidden, so that they reappear in their old place if that fails. */
  const removing = shallowReactive(new Set<VacancyId>())

  /**
   * Asks the server whether a vacancy is liked, after a request whose answer was lost. Returns undefined if that fails,
   * too.
   */
  async function isHeld(id: VacancyId): Promise<boolean | undefined> {
    const now = await api.getLikedVacancies().catch(() => undefined)
    return now && has(now, id)
  }

  /** Throws if the server hasn't saved the like. */
  async function like({ id, title, url, employer, salary = null }: SwipeVacancy): Promise<void> {
    try {
      await api.likeVacancy(id, { title, url, employer, salary })
    } catch (failure) {
      if (!isAnswerLost(failure) || !(await isHeld(id))) throw failure
    }
    // The list has not loaded yet, so load all of it.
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

  /** Hides the vacancy at once. If the server can't remove it, it reappears in its place, and this throws. */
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

  /** Removes vacancies from the list that the server has already removed. */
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
