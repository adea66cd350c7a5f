import { reactive, readonly, ref } from 'vue'
import { answersRepeat, api, forgetOperations, type VacancyId } from '@shared/api'
import { t } from '@shared/i18n'
import { apiErrorCode, operationErrorText } from '@shared/lib/apiErrors'
import { isRunGoing } from '@shared/lib/applyStatusStore'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { requireHhAccount } from '@shared/lib/requireHhAccount'
import type { SwipeUndo } from '@shared/lib/swipeUndo'
import type { LikedVacancies } from './useLikedVacancies'
import { useMessageLine } from './useMessageLine'

/** Removes liked vacancies, and applies to all of them in one run on the server. */
export function useApplyLiked(liked: LikedVacancies, undo: SwipeUndo, isReady: () => boolean) {
  /**
   * Messages about the list have a line of their own, because in a narrow window the one below the search field may be
   * out of sight.
   */
  const line = useMessageLine()
  const applying = ref(false)
  /** The progress of the run is visible. */
  const applied = ref(false)
  const startedRuns = ref(0)

  async function removeLiked(id: VacancyId): Promise<void> {
    const last = undo.lastDismissed
    if (last?.kind === 'like' && last.card.id === id) undo.forget()
    line.clear()
    try {
      await liked.remove(id)
    } catch (failure) {
      line.fail(failure, t('Не удалось удалить из понравившихся'))
    }
  }

  function showRun(): void {
    // The last like can't be undone any more: its application is on its way.
    undo.forget(true)
    applied.value = true
    startedRuns.value++
  }

  async function applyAll(): Promise<void> {
    if (!isReady() || applying.value || liked.items.length === 0) return
    applying.value = true
    line.clear()
    try {
      await requireHhAccount()
      await startRun()
    } catch (failure) {
      line.fail(failure, t('Ошибка'))
    } finally {
      applying.value = false
    }
  }

  async function startRun(): Promise<void> {
    let asked = liked.items.map((like) => like.vacancy_id)
    /**
     * Returns whether the run has begun. It removes its vacancies from the list, the oldest first, and may already have
     * ended.
     */
    const hasTaken = async () =>
      (await liked.refresh()) && !liked.items.some((like) => like.vacancy_id === asked[0])
    const request = () =>
      api.applyLiked().catch(async (failure) => {
        if (isAnswerLost(failure) && ((await isRunGoing()) || (await hasTaken()))) return null
        throw failure
      })
    let answer = await request()
    // The server has repeated its answer to an earlier request, whose run is over. What it left gets a run of its own.
    if (answer?.ok && answersRepeat(answer) && (await isRunGoing()) === false) {
      await liked.refresh()
      asked = asked.filter((id) => liked.items.some((like) => like.vacancy_id === id))
      if (asked.length > 0) answer = await request()
    }
    if (!answer) {
      // The next press has to start a run of its own.
      forgetOperations('liked-apply')
      showRun()
      return void (await liked.refresh())
    }
    const count = (answer.ok && answer.count) || 0
    const total = liked.items.length
    if (!answer.ok && answer.error !== 'no_liked') {
      const text = answer.message || operationErrorText(apiErrorCode(answer))
      // Another run still going on is no error: `showOutcome` removes the message when that run has ended.
      return line.say(text ? t(text) : t('Ошибка запуска'), answer.error !== 'already_active')
    }
    if (count > 0) showRun()
    else undo.forget(true)
    if (!answer.ok) line.say(t('Понравившихся вакансий не осталось — список обновлён'))
    else if (count === 0) line.say(t('Все выбранные вакансии уже обработаны'))
    else if (count < total)
      line.say(
        t('Отправлено откликов: {p0} из {p1}. Остальные ждут в списке «Понравившиеся».', {
          p0: count,
          p1: total,
        }),
      )
    // The user may have liked more vacancies meanwhile. A server may list the ones of the run until it has applied to them.
    await liked.refresh()
    if (count === 0 || count >= total) liked.drop(asked)
  }

  /** A run that was stopped has sent fewer applications than the message says. Its vacancies are in the list again. */
  function showOutcome(): void {
    if (!line.isError) line.clear()
    void liked.refresh()
  }

  return reactive({
    line,
    applying: readonly(applying),
    applied,
    /** The number of runs started here. It also increases while the progress of an earlier run is still visible. */
    startedRuns: readonly(startedRuns),
    removeLiked,
    applyAll,
    showOutcome,
  })
}
