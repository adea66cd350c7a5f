import { computed, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { api } from '@shared/api'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { useLatest } from './useLatest'

/** Whether to offer Telegram to somebody who opens the caller's panel. */
export function useTelegramLinkSuggestion(isOpen: MaybeRefOrGetter<boolean>) {
  const linked = ref<boolean | null>(null)
  /** Asked once in a session, and again as long as the answer may have changed by the user's own doing. */
  let settled = false
  const latest = useLatest()

  watch(
    sessionEpoch,
    () => {
      latest.cancel()
      settled = false
      linked.value = null
    },
    { flush: 'sync' },
  )

  watch(
    () => toValue(isOpen),
    async (open) => {
      if (!open || settled) return
      settled = true
      linked.value = null
      const isCurrent = latest.begin()
      try {
        const { telegram_id } = await api.authMe()
        if (isCurrent()) settled = linked.value = Boolean(telegram_id)
      } catch {
        // No suggestion then.
      }
    },
  )

  return { shouldSuggestTelegramLink: computed(() => linked.value === false) }
}
