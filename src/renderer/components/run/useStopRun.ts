import { useRunStore } from '@/stores/run'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'

/** Stops the single run or the collection, and says so in the words for what was stopped. */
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
