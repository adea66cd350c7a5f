import { computed, reactive, ref } from 'vue'
import { api, type FilterSubscription } from '@shared/api'
import { useKeptView } from '@shared/composables/useKeptView'
import { useLoad } from '@shared/composables/useLoad'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import {
  buildSubLabel,
  hasSubscribableFilters,
  subscriptionDeliveryNote,
  type SubscriptionFilters,
} from '@shared/lib/subscriptions'
import { vacancyFormats, vacancyLevels } from '@shared/lib/vacancyFormat'
import { roleLabels, sourceLabels } from './vacancyLabels'

/** The user's subscriptions to new vacancies, which arrive in Telegram. */
export function useFilterSubscriptions(current: () => SubscriptionFilters) {
  const list = useLoad(
    () => api.listSubscriptions(),
    () => '',
    { onDemand: true },
  )
  const account = useLoad(
    () => api.getAccount(),
    () => '',
    { onDemand: true },
  )
  const saving = ref(false)
  const isListOpen = ref(false)
  const toast = useToast()
  /** The ids of the subscriptions that were made on this page, by their filters. "Back" brings the same filters again. */
  const { made } = useKeptView('subscriptions', { made: ref(new Map<string, number | undefined>()) })
  /** The latest request of which nobody knows whether it arrived, and the subscriptions from before it. */
  let unsure: { text: string; before: readonly FilterSubscription[] | null } | undefined

  async function subscribe(): Promise<void> {
    const filters = current()
    if (saving.value) return
    if (!hasSubscribableFilters(filters)) {
      toast.error(t('Выбери хотя бы один фильтр — без них пришлём в Telegram все новые вакансии подряд'))
      return
    }
    const text = JSON.stringify(filters)
    if (list.data?.some(({ id }) => id === made.value.get(text))) {
      // The same again would bring every vacancy twice.
      toast.info(t('Такая подписка уже есть'))
      isListOpen.value = true
      return
    }
    const labels = {
      formats: vacancyFormats,
      levels: vacancyLevels,
      roles: roleLabels,
      sources: sourceLabels,
    }
    const label = buildSubLabel(filters, labels)
    const fallback = t('Не удалось создать подписку. Попробуй ещё раз')
    saving.value = true
    const repeated = unsure?.text === text ? unsure : undefined
    const isListKnown = repeated || !list.data ? await list.refresh() : true
    const before = repeated ? repeated.before : list.data
    // Different filters can have the same label, so a new subscription is recognised by its id.
    const isNew = ({ id }: FilterSubscription) => before?.every((one) => one.id !== id)
    const hasArrived = () => list.data?.some((one) => isNew(one) && one.label === label)
    try {
      if (repeated && !isListKnown) throw new Error()
      try {
        if (!repeated || !hasArrived()) await api.createSubscription({ label, filters: { ...filters } })
        await list.refresh()
      } catch (failure) {
        // When only the answer was lost, a second attempt would bring every vacancy twice.
        const isLost = isAnswerLost(failure)
        const isListed = isLost && (await list.refresh())
        if (isLost && !isListed) unsure = { text, before }
        if (!isListed || !list.data?.some(isNew)) throw failure
      }
      made.value.set(text, list.data?.find(isNew)?.id)
      isListOpen.value = true
    } catch (failure) {
      toast.error(failureText(failure, fallback))
    } finally {
      saving.value = false
    }
  }

  async function remove(id: number): Promise<void> {
    try {
      await api.deleteSubscription(id)
      list.update((all) => all.filter((one) => one.id !== id))
    } catch (failure) {
      // The answer was lost, or it had been deleted elsewhere.
      if ((await list.refresh()) && !list.data?.some((one) => one.id === id)) return
      const reason = failureText(failure, '')
      toast.error(
        reason
          ? t('Не удалось удалить подписку: {p0}', { p0: reason })
          : t('Не удалось удалить подписку. Попробуй ещё раз'),
      )
    }
  }

  return reactive({
    all: computed(() => list.data ?? []),
    isListOpen,
    toggleList: () => (isListOpen.value = !isListOpen.value),
    saving,
    canSubscribe: computed(() => hasSubscribableFilters(current())),
    deliveryNote: computed(() => subscriptionDeliveryNote({ telegramLinked: account.data?.telegram_linked })),
    load: () => Promise.all([list.refresh(), account.refresh()]),
    subscribe,
    remove,
  })
}
export type FilterSubscriptions = ReturnType<typeof useFilterSubscriptions>
