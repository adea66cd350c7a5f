/*
 * Adds and removes likes through the shared `feedLikes` store. Both directions go through
 * `change`, which lets one change per vacancy run at a time and reports a failure only if the like
 * is still as it was before.
 */
import { reactive } from 'vue'
import { type FeedLike, leavesOutcomeUnknown, type Vacancy, type VacancyId } from '@shared/api'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { feedLikes } from '@shared/lib/feedLikes'
import { formatSalary } from '@shared/lib/vacancyFormat'

/** Ids of vacancies whose like is being changed. Further clicks on them do nothing. */
const changing = reactive(new Set<VacancyId>())

async function change(id: VacancyId, send: () => Promise<void>, fallback: string): Promise<void> {
  if (changing.has(id)) return
  changing.add(id)
  // Read before sending, because the `catch` block compares the state after the failure with it.
  const wasLiked = feedLikes.isLiked(id)
  try {
    await send()
  } catch (failure) {
    // The server may have made the change although its answer was lost: its list tells.
    if (leavesOutcomeUnknown(failure)) await feedLikes.refresh().catch(() => {})
    // If the reload shows the like that was asked for, `wasLiked` is false and `isLiked` is true,
    // so the user sees no error.
    if (feedLikes.isLiked(id) === wasLiked) useToast().error(failureText(failure, fallback))
  } finally {
    changing.delete(id)
  }
}

export const isLikeChanging = (id: VacancyId): boolean => changing.has(id)

export const removeLike = ({ parser_vacancy_id: id }: Pick<FeedLike, 'parser_vacancy_id'>): Promise<void> =>
  change(id, () => feedLikes.unlike(id), t('Не удалось убрать из понравившихся. Попробуй ещё раз'))

export function toggleLike(vacancy: Vacancy): Promise<void> {
  const { id, title } = vacancy
  // A click on a liked vacancy removes the like, with that direction's own error text.
  if (feedLikes.isLiked(id)) return removeLike({ parser_vacancy_id: id })
  const candidate = {
    parserVacancyId: id,
    title,
    employer: vacancy.company ?? '',
    salary: formatSalary(vacancy),
    sourceUrl: vacancy.source_url ?? '',
  }
  return change(
    id,
    () => feedLikes.like(candidate),
    t('Не удалось добавить в понравившиеся. Попробуй ещё раз'),
  )
}
