import { computed, type MaybeRefOrGetter, ref, toValue, watch } from 'vue'
import { api } from '@shared/api'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { useLatest } from './useLatest'

/** Whether the user has linked or unlinked Telegram in this window, and in which session. */
const changed = ref<{ session: number; isLinked: boolean }>()

export function rememberTelegram(isLinked: boolean): void {
  changed.value = { session: sessionEpoch.value, isLinked }
}

/** Whether to suggest linking Telegram when the panel opens. Sends one request per session. */
export function useTelegramLinkSuggestion(isOpen: MaybeRefOrGetter<boolean>) {
  const linked = ref<boolean | null>(null)
  let fetched = false
  const latest = useLatest()

  watch(
    sessionEpoch,
    () => {
      latest.cancel()
      fetched = false
      linked.value = null
    },
    { flush: 'sync' },
  )

  watch(
    () => toValue(isOpen),
    async (open) => {
      if (!open || fetched) return
      fetched = true
      const isCurrent = latest.begin()
      try {
        const { telegram_id } = await api.authMe()
        if (isCurrent()) linked.value = Boolean(telegram_id)
      } catch {
        // Without an answer nothing is suggested.
      }
    },
  )

  return {
    shouldSuggestTelegramLink: computed(() => {
      const isChanged = changed.value?.session === sessionEpoch.value
      return (isChanged ? changed.value?.isLinked : linked.value) === false
    }),
  }
}
