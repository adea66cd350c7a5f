/*
 * Starts a link to the Telegram bot and polls the server until the link succeeds, fails or runs
 * out of time. startLink fetches the address and token and starts the poll; checkLinkStatus turns
 * each answer into a final status or lets the poll go on. The status, the problem text and the
 * confirmation flag are shared by these steps, and startLink resets them for each attempt.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import { api } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import { useSerialPoll } from '@shared/composables/useSerialPoll'
import { rememberTelegram } from '@shared/composables/useTelegramLinkSuggestion'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { announceHhSwitch } from '@shared/lib/activeHhAccount'
import { failureText } from '@shared/lib/failureText'
import { clearHhAccountTransferToken, readHhAccountTransferToken } from '@shared/lib/hhAccountTransfer'
import { openExternalUrl } from '@shared/utils/externalLinks'

const LINK_POLL_MS = 3000
/**
 * At one check every 3 seconds, 20 minutes leave room for about 400 checks.
 */
const LINK_POLL_DEADLINE_MS = 20 * 60_000
const LINK_POLL_ERRORS = 6

const transferNotFound = () =>
  t('Запрос на перенос не найден. Вернись к подключению {p0} и повтори вход.', { p0: HH_SITE })

/**
 * Links the user's Telegram through the service's bot. With `transfer`, the bot also merges the Telegram profile that
 * the HH sign-in reported into this account; the token for that was stored by the HH accounts page.
 */
export function useTelegramLink({ transfer }: { transfer: boolean }) {
  // Read once, at setup. Later attempts send this same value, even if the stored token has changed
  // since.
  const transferToken = transfer ? readHhAccountTransferToken() : ''
  /** Null until the account's data has loaded. */
  const alreadyLinked = ref<boolean | null>(transfer ? false : null)
  const status = ref<'idle' | 'loading' | 'waiting' | 'success' | 'error'>('idle')
  /** The bot has shown what a merge would move and waits for the user's confirmation. */
  const confirmRequired = ref(false)
  // Holds a function, so the text is put together when error is evaluated and not when the failure
  // happens.
  const problem = shallowRef<(() => string) | null>(null)
  const latest = useLatest()
  let linkUrl = ''
  let linkToken = ''

  const poll = useSerialPoll(checkLinkStatus, {
    intervalMs: LINK_POLL_MS,
    immediate: false,
    deadlineMs: LINK_POLL_DEADLINE_MS,
    errorThreshold: LINK_POLL_ERRORS,
    onStop(reason) {
      // When a check ends the poll itself, succeed or fail has already set the status, and that
      // result must not be overwritten.
      if (status.value !== 'waiting') return
      if (reason === 'deadline')
        fail(() => t('Мы перестали ждать подтверждение. Нажми «Привязать Telegram» ещё раз.'))
      if (reason === 'failed')
        fail(() => t('Связь с сервером потеряна. Проверь интернет и попробуй ещё раз.'))
    },
  })

  // Returns true, as succeed does, so that a check can set the outcome and stop the poll in one
  // return statement.
  function fail(text: () => string): true {
    problem.value = text
    status.value = 'error'
    return true
  }

  function succeed(): true {
    rememberTelegram(true)
    status.value = 'success'
    return true
  }

  async function open(): Promise<void> {
    if (transfer) {
      if (!transferToken) fail(transferNotFound)
      return
    }
    // After a failure the user can still try: the bot checks it again.
    const me = await api.authMe().catch(() => null)
    // A failed request gives null and so false, which ends the loading state the same way as an
    // account without Telegram.
    alreadyLinked.value = Boolean(me?.telegram_id)
  }

  async function startLink(): Promise<void> {
    // Marks this attempt as the newest. An earlier one that is still waiting for its link then
    // drops its answer instead of replacing the newer address and token.
    const isCurrent = latest.begin()
    poll.stop()
    status.value = 'loading'
    problem.value = null
    confirmRequired.value = false
    // Comes after the reset, so each try without a token ends in the same error state and sends no
    // request.
    if (transfer && !transferToken) return void fail(transferNotFound)
    try {
      const link = await api.telegramLinkStart(transferToken)
      if (!isCurrent()) return
      linkUrl = link.link_url
      linkToken = link.token
      status.value = 'waiting'
      poll.start()
    } catch (failure) {
      if (isCurrent()) fail(() => failureText(failure, t('Не удалось создать ссылку. Попробуй ещё раз.')))
    }
  }

  /** Returns true to stop the poll. */
  async function checkLinkStatus(signal: AbortSignal): Promise<boolean> {
    const answer = await api.telegramLinkStatus(linkToken, { signal })
    // The answer belongs to a poll that has been stopped, so it must not touch the status of a
    // newer attempt.
    if (signal.aborted) return true
    switch (answer.status) {
      case 'transferred':
        // Outside a transfer this answer settles nothing, and the poll goes on.
        if (!transfer) return false
        clearHhAccountTransferToken()
        announceHhSwitch()
        return succeed()
      case 'linked':
        if (transfer) {
          // The stored token is kept here, unlike after 'transferred', so the transfer can be
          // tried again.
          return fail(() =>
            t('Telegram привязан, но перенос HH-профиля не подтверждён. Повтори вход в {p0}.', {
              p0: HH_SITE,
            }),
          )
        }
        // The other account's data has moved here.
        if (confirmRequired.value) announceHhSwitch()
        return succeed()
      case 'error': {
        const { message } = answer
        return fail(() => (message ? t(message) : t('Не удалось перенести профиль. Попробуй ещё раз.')))
      }
      case 'expired':
        return fail(() => t('Ссылка истекла — попробуй снова'))
      case 'confirm_required':
        // Leaves the switch and reaches the return of false: the poll continues until the user has
        // confirmed. The flag stays set, so a later 'linked' is known to be a merge.
        confirmRequired.value = true
    }
    return false
  }

  return reactive({
    alreadyLinked,
    status,
    confirmRequired,
    error: computed(() => problem.value?.() ?? ''),
    open,
    startLink,
    openBot: () => openExternalUrl(linkUrl),
    // Clears only the message; the status stays 'error' until the next startLink.
    closeError: () => (problem.value = null),
  })
}
