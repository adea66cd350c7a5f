import { reactive, shallowRef } from 'vue'
import { api, type SwipeLike, type SwipeVacancy, type VacancyId } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import { isAnswerLost } from '@shared/lib/isAnswerLost'

type Edit = (list: readonly SwipeLike[]) => readonly SwipeLike[]

const has = (list: readonly SwipeLike[], id: VacancyId) => list.some((like) => like.vacancy_id === id)
const without =
  (id: VacancyId): Edit =>
  (list) =>
    list.filter((like) => like.vacancy_id !== id)
const withLike =
  (like: SwipeLike, at = Infinity): Edit =>
  (list) =>
    has(list, like.vacancy_id) ? list : list.toSpliced(at, 0, like)

/** The vacancies that the user liked in the swipe feed and hasn't applied to yet, the oldest first. */
export function useLikedVacancies() {
  const items = shallowRef<readonly SwipeLike[]>([])
  const latest = useLatest()
  const removing = new Set<VacancyId>()
  /** Made since the list was last asked for, so that an answer without them doesn't undo them. */
  let sinceRequest: Edit[] = []

  function change(edit: Edit): void {
    items.value = edit(items.value)
    sinceRequest.push(edit)
  }

  async function load(): Promise<void> {
    const isCurrent = latest.begin()
    sinceRequest = [...removing].map(without)
    const list = await api.getLikedVacancies()
    if (isCurrent())
      items.value = sinceRequest.reduce<readonly SwipeLike[]>((shown, edit) => edit(shown), list)
  }

  /** After a request whose answer was lost. Returns undefined when the server can't be asked. */
  async function isHeld(id: VacancyId): Promise<boolean | undefined> {
    const list = await api.getLikedVacancies().catch(() => undefined)
    return list && has(list, id)
  }

  /** Throws when the server hasn't taken the like. */
  async function like({ id, title, url, employer, salary }: SwipeVacancy): Promise<void> {
    try {
      await api.likeVacancy(id, { title, url, employer, salary: salary ?? null })
    } catch (failure) {
      if (!isAnswerLost(failure) || !(await isHeld(id))) throw failure
    }
    change(
      withLike({
        id: 0,
        vacancy_id: id,
        vacancy_title: title,
        vacancy_url: url,
        employer,
        salary: salary ?? null,
        added_at: new Date().toISOString(),
        status: 'pending',
      }),
    )
  }

  /** Removes it at once. When the server hasn't, it comes back to its place, and this throws. */
  async function remove(id: VacancyId): Promise<void> {
    const at = items.value.findIndex((one) => one.vacancy_id === id)
    const removed = items.value[at]
    removing.add(id)
    change(without(id))
    try {
      await api.unlikeVacancy(id)
    } catch (failure) {
      if (isAnswerLost(failure) && (await isHeld(id)) === false) return
      if (removed) change(withLike(removed, at))
      throw failure
    } finally {
      removing.delete(id)
    }
  }

  return reactive({
    items,
    load,
    like,
    remove,
    /** Removes what the server no longer holds. */
    drop: (ids: readonly VacancyId[]) => ids.forEach((id) => change(without(id))),
  })
}

export type LikedVacancies = ReturnType<typeof useLikedVacancies>
