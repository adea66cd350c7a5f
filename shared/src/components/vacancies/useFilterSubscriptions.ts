import { computed, reactive, ref } from 'vue'
import { api, type FilterSubscription } from '@shared/api'
import { useLoad } from '@shared/composables/useLoad'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { onServerStateEvent } from '@shared/lib/serverStateBus'
import {
  buildSubLabel,
  hasSubscribableFilters,
  subscriptionDeliveryNote,
  type SubscriptionFilters,
} from '@shared/lib/subscriptions'
import { vacancyFormats, vacancyLevels } from '@shared/lib/vacancyFormat'
import { waitAtMost } from '@shared/utils/waitAtMost'
import { roleLabels, sourceLabels } from './vacancyLabels'

/** How long a new subscription waits for the list of the others. */
const LIST_MS = 3000

interface Attempt {
  label: string
  /** The ids of the subscriptions from before. */
  before: ReadonlySet<number>
  /** The subscription that it has made, once that is known. */
  id?: number | undefined
  /** The server has accepted it. */
  isMade?: boolean
}

/** A subscription is on its way, perhaps from an earlier visit to the page. */
const saving = ref(false)
/** What has been subscribed to since the sign-in, by filters. */
const attempts = new Map<string, Attempt>()
onServerStateEvent((event) => {
  if (event !== 'session-reset') return
  saving.value = false
  attempts.clear()
})

/** The same text for equal filters, in whichever order they were chosen. */
const keyOf = (filters: SubscriptionFilters) =>
  JSON.stringify(filters, (_, value: unknown) => (Array.isArray(value) ? value.toSorted() : value))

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
  const isListOpen = ref(false)
  const toast = useToast()

  async function subscribe(): Promise<void> {
    const filters = current()
    if (saving.value) return
    if (!hasSubscribableFilters(filters)) {
      toast.error(t('Выбери хотя бы один фильтр — без них пришлём в Telegram все новые вакансии подряд'))
      return
    }
    saving.value = true
    try {
      // The same again would bring every vacancy twice.
      if (await isSubscribed(filters)) toast.info(t('Такая подписка уже есть'))
      else await create(filters)
      isListOpen.value = true
    } catch (failure) {
      toast.error(failureText(failure, t('Не удалось создать подписку. Попробуй ещё раз')))
    } finally {
      saving.value = false
    }
  }

  /** Rejects when that can't be found out. */
  async function isSubscribed(filters: SubscriptionFilters): Promise<boolean> {
    const attempt = attempts.get(keyOf(filters))
    if (!attempt) return false
    if (await list.refresh()) return idOf(attempt) !== undefined
    if (attempt.isMade) return true
    throw new Error()
  }

  /** Finds the subscription that an attempt has made. Different filters can have the same label. */
  function idOf(attempt: Attempt): number | undefined {
    const known = new Set([...attempts.values()].map(({ id }) => id))
    const isOurs = ({ id, label }: FilterSubscription) =>
      label === attempt.label && (attempt.id ? id === attempt.id : !attempt.before.has(id) && !known.has(id))
    return list.data?.find(isOurs)?.id
  }

  async function create(filters: SubscriptionFilters): Promise<void> {
    const labels = {
      formats: vacancyFormats,
      levels: vacancyLevels,
      roles: roleLabels,
      sources: sourceLabels,
    }
    const label = buildSubLabel(filters, labels)
    if (!list.data) await waitAtMost(LIST_MS, list.refresh())
    const isListKnown = list.data !== null
    const attempt: Attempt = { label, before: new Set(list.data?.map(({ id }) => id)) }
    const key = keyOf(filters)
    attempts.set(key, attempt)
    try {
      await api.createSubscription({ label, filters: { ...filters } })
      attempt.isMade = true
      // The list would show it.
      if (!(await list.refresh())) toast.success(t('Подписка создана'))
    } catch (failure) {
      const isLost = isListKnown && isAnswerLost(failure)
      const isListed = isLost && (await list.refresh())
      if (!isListed || idOf(attempt) === undefined) {
        const isUnknown = isLost && !isListed
        if (!isUnknown) attempts.delete(key)
        throw failure
      }
    }
    attempt.id = idOf(attempt)
  }

  async function remove(id: number): Promise<void> {
    try {
      await api.deleteSubscription(id)
      for (const [key, attempt] of attempts) if (attempt.id === id) attempts.delete(key)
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
