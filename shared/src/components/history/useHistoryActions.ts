import { reactive, ref } from 'vue'
import { api } from '@shared/api'
import { t } from '@shared/i18n'
import { apiErrorCode } from '@shared/lib/apiErrors'
import { isRunGoing, recordApplyQueued, refreshApplyStatusNow } from '@shared/lib/applyStatusStore'
import { failureText } from '@shared/lib/failureText'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { requireHhAccount } from '@shared/lib/requireHhAccount'
import { pluralVacancies } from '@shared/utils/pluralVacancies'

/** Starts a run that repeats the failed applications, and downloads the whole history as a file. */
export function useHistoryActions() {
  const retrying = ref(false)
  /**
   * How many applications the started run repeats. Null if none was started, "unknown" if a run is going but the
   * server's answer was lost.
   */
  const retried = ref<number | 'unknown' | null>(null)
  const exporting = ref(false)
  const error = ref('')

  async function retryErrors(): Promise<void> {
    if (retrying.value) return
    retrying.value = true
    retried.value = null
    error.value = ''
    try {
      await requireHhAccount()
      const answer = await api.retryErrors().catch(async (failure) => {
        if (isAnswerLost(failure) && (await isRunGoing())) return null
        throw failure
      })
      if (!answer) {
        retried.value = 'unknown'
        return
      }
      if (answer.ok) {
        retried.value = answer.count ?? 0
        recordApplyQueued()
        void refreshApplyStatusNow()
        return
      }
      const code = apiErrorCode(answer)
      if (code === 'already_active') void refreshApplyStatusNow()
      error.value =
        code === 'no_errors' ? t('Нет ошибок для повтора') : t(answer.message || answer.error || 'Ошибка')
    } catch (failure) {
      error.value = failureText(failure, t('Ошибка повтора'))
    } finally {
      retrying.value = false
    }
  }

  async function exportCsv(): Promise<void> {
    if (exporting.value) return
    exporting.value = true
    error.value = ''
    try {
      await api.exportApplicationsCsv()
    } catch (failure) {
      error.value = failureText(failure, t('Ошибка экспорта'))
    } finally {
      exporting.value = false
    }
  }

  return reactive({
    retrying,
    retried,
    exporting,
    error,
    retryErrors,
    exportCsv,
    /** Tells the user that the run has started. */
    get retriedText() {
      if (retried.value === 'unknown') return t('Запуск принят в очередь')
      const count = retried.value ?? 0
      return t('Повтор запущен: {p0} {p1}', { p0: count, p1: pluralVacancies(count) })
    },
    /**
     * Removes the messages. Call it when the list changes and no longer shows the applications that they were about.
     */
    forgetMessages() {
      retried.value = null
      error.value = ''
    },
  })
}
