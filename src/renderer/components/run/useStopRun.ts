import { useRunStore } from '@/stores/run'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'

/** Returns a function that stops the single run or the search for vacancies and shows the given messages. */
export function useStopRun() {
  const store = useRunStore()
  const toast = useToast()

  return async function cancel(
    message = t('Останавливаем отклики…'),
    failMessage = t('Не удалось остановить отклики.'),
  ): Promise<void> {
    try {
      if ((await store.cancel()) === 'sent') toast.info(message)
    } catch {
      toast.error(failMessage)
    }
  }
}
